type Fields = Record<string, unknown>;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Whether a value is a plain object: neither an instance of a class nor an array. */
export function isPlain(value: unknown): value is Fields {
  if (!isObject(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Makes sure that a plain value, with everything in it, never changes any more. */
export function freeze(value: object): void {
  if (Object.isFrozen(value)) return;
  const fields = value as Fields;
  for (const name in fields) if (isObject(fields[name])) freeze(fields[name]);
  Object.freeze(value);
}

/** Copies plain objects and arrays with everything in them, except the parts that `stays` names. */
function copied(value: unknown, stays: (part: object) => boolean): unknown {
  if (!isObject(value) || stays(value)) return value;
  if (Array.isArray(value)) return value.map((each) => copied(each, stays));
  if (!isPlain(value)) return value;
  const copy = { ...value };
  for (const name in copy) if (isObject(copy[name])) copy[name] = copied(copy[name], stays);
  return copy;
}

/** A copy of a plain value that can be changed, with everything in it. */
export const copyOf = <Value>(value: Value): Value => copied(value, () => false) as Value;

/** What a value is now, to compare it later. What can't change is not copied. */
export const snapshotOf = (value: unknown): unknown => copied(value, Object.isFrozen);

/** Whether two values have the same content, in the same order. Instances of classes are only equal to themselves. */
export function sameContent(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (!isObject(one) || !isObject(other)) return false;
  if (Array.isArray(one)) {
    return (
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((each, place) => sameContent(each, other[place]))
    );
  }
  if (!isPlain(one) || !isPlain(other)) return false;
  const names = Object.keys(other);
  let count = 0;
  for (const name in one) {
    if (name !== names[count++] || !sameContent(one[name], other[name])) return false;
  }
  return count === names.length;
}
