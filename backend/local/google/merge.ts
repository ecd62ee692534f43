/** An object as it was sent. */
export type Sent = Record<string, unknown>;

function isObject(value: unknown): value is Sent {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * A stored object after a change: objects are merged, lists and other values are replaced, and null removes a field.
 */
export function merge<Kept extends object>(kept: Kept, change: object): Kept {
  const merged = { ...kept } as Sent;
  for (const [name, value] of Object.entries(change)) {
    const before = merged[name];
    if (value === null) delete merged[name];
    else merged[name] = isObject(value) ? merge(isObject(before) ? before : {}, value) : value;
  }
  return merged as Kept;
}
