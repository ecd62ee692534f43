// A trace is a flat copy of a value: everything in it, in the order of its keys, with a marker where an object or an
// array starts. Comparing a value with its trace only reads one short list in order instead of a second tree of
// objects. That is much faster than comparing the value as text.

/** A flat copy of a value. */
export type Trace = readonly unknown[];

/** Marks the start of an object. Contains the names of the fields that follow. */
class Shape {
  readonly keys: readonly string[];
  constructor(keys: readonly string[]) {
    this.keys = keys;
  }
}

/** Marks the start of an array. */
class Row {
  readonly length: number;
  constructor(length: number) {
    this.length = length;
  }
}

// Fields whose values are never changed in place, only replaced. Comparing them by identity is enough, so a long
// history costs nothing.
const replacedWhole: ReadonlySet<string> = new Set(['history', 'fieldAt', 'changes']);

const rows: Row[] = [];

function rowOf(length: number): Row {
  rows[length] ??= new Row(length);
  return rows[length];
}

const shapeLimit = 40;
const widestShape = 100;
const shapesByLastKey = new Map<string, Shape[]>();

/** The marker for an object. Objects with the same keys share one. */
function shapeOf(value: object): Shape {
  const keys = Object.keys(value);
  if (keys.length > widestShape) return new Shape(keys);
  const lastKey = keys.at(-1) ?? '';
  const known = shapesByLastKey.get(lastKey) ?? [];
  const shape = known.find(
    (each) => each.keys.length === keys.length && each.keys.every((key, index) => key === keys[index]),
  );
  if (shape) return shape;
  const made = new Shape(keys);
  if (known.length < shapeLimit) shapesByLastKey.set(lastKey, [...known, made]);
  return made;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Whether a value is a plain object: neither an instance of a class nor an array. */
export function isPlain(value: unknown): value is Record<string, unknown> {
  if (!isObject(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

// Traces are built in this reused array and then copied, because an array that grows is several times as expensive as
// one that is created with its final length.
const scratch: unknown[] = [];
let written = 0;

/** The last shape of an object by its first field. Most records have the same fields as the previous one. */
const lastShapes = new Map<string, Shape>();
const noShape = new Shape([]);

function write(value: unknown): void {
  if (!isObject(value)) {
    scratch[written++] = value;
  } else if (Array.isArray(value)) {
    scratch[written++] = rowOf(value.length);
    for (let index = 0; index < value.length; index++) write(value[index]);
  } else if (!isPlain(value)) {
    scratch[written++] = value;
  } else {
    writeFields(value as Record<string, unknown>);
  }
}

function writeFields(fields: Record<string, unknown>): void {
  const place = written++;
  let shape: Shape | undefined;
  let count = 0;
  for (const key in fields) {
    if (count === 0) shape = lastShapes.get(key) ?? noShape;
    if (shape?.keys[count] !== key) shape = undefined;
    count++;
    const field = fields[key];
    if (isObject(field) && !replacedWhole.has(key)) write(field);
    else scratch[written++] = field;
  }
  if (shape?.keys.length !== count) {
    shape = shapeOf(fields);
    const [first] = shape.keys;
    if (first !== undefined) lastShapes.set(first, shape);
  }
  scratch[place] = shape;
}

/** Creates the trace of a plain value. */
export function traceOf(value: unknown): Trace {
  written = 0;
  write(value);
  return scratch.slice(0, written);
}

let reading: Trace = [];
let at = 0;

function matches(value: unknown): boolean {
  const mark = reading[at++];
  if (!isObject(value) || mark === value) return mark === value;
  if (Array.isArray(value)) {
    if (!(mark instanceof Row) || mark.length !== value.length) return false;
    for (let index = 0; index < value.length; index++) if (!matches(value[index])) return false;
    return true;
  }
  if (!(mark instanceof Shape)) return false;
  const { keys } = mark;
  const fields = value as Record<string, unknown>;
  let count = 0;
  for (const key in fields) {
    if (keys[count++] !== key) return false;
    const field = fields[key];
    if (isObject(field) && !replacedWhole.has(key)) {
      if (!matches(field)) return false;
    } else if (reading[at++] !== field) return false;
  }
  return count === keys.length;
}

/** Whether a value is still equal to its trace, including the order of its keys. */
export function matchesTrace(value: unknown, trace: Trace): boolean {
  reading = trace;
  at = 0;
  return matches(value);
}

function read(): unknown {
  const mark = reading[at++];
  if (mark instanceof Row) return Array.from({ length: mark.length }, read);
  if (!(mark instanceof Shape)) return mark;
  const value: Record<string, unknown> = {};
  for (const key of mark.keys) value[key] = read();
  return value;
}

/** Creates a new copy of the value that a trace was made from. */
export function valueOfTrace(trace: Trace): unknown {
  reading = trace;
  at = 0;
  return read();
}
