/** A value whose objects have sorted keys, without keys that have no value. */
function canonicalValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonicalValue);
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).filter(([, each]) => each !== undefined);
  // Every key occurs only once, so two are never equal.
  const sorted = entries.sort(([one], [other]) => (one < other ? -1 : 1));
  return Object.fromEntries(sorted.map(([key, each]) => [key, canonicalValue(each)]));
}

/** A fingerprint of plain data, which does not depend on the order of its keys. */
export function stableHash(value: unknown): string {
  const text = JSON.stringify(canonicalValue(value));
  let hash = 5381;
  for (let at = 0; at < text.length; at += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(at)) | 0;
  return String(hash >>> 0);
}
