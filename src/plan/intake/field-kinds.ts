import type { ClockTime, DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import { stableId } from '#plan/document/ids.ts';

/** Describes which values a field can have, and mends any other. */
export interface Kind<Value> {
  /**
   * Returns a valid value for the given one, which is nearly always that value itself. Returns undefined when nothing
   * can be made of it.
   */
  readonly read: (value: unknown) => Value | undefined;
  /** Creates a value for a record that lacks the field and can't be without it. Absent when the upgrade creates it. */
  readonly make?: ((record: object) => Value) | undefined;
  /** Whether a record without this field is useless. */
  readonly isVital?: true;
  /** Never set. It makes the compiler refuse a kind that knows fewer values than the field's type. */
  readonly takes?: (value: Value) => void;
}

/** How many things were mended since the page was opened. */
let mends = 0;

/** Runs work that may mend things, and returns whether it did. */
export function mendsAny(work: () => void): boolean {
  const before = mends;
  work();
  return mends > before;
}

const kind = <Value>(read: Kind<Value>['read'], make: (record: object) => Value): Kind<Value> => ({
  read,
  make,
});

/** A field that the upgrade fills in in its own way when it is missing. */
export const filledLater = <Value>({ read }: Kind<Value>): Kind<Value> => ({ read });

/** A field without which a record is useless. */
export const vital = <Value>({ read }: Kind<Value>): Kind<Value> => ({ read, isVital: true });

/** A field that gets a certain value when it is missing. */
export const or = <Value>(value: Value, { read }: Kind<Value>): Kind<Value> => kind(read, () => value);

/** A text that the program reads, such as an id or the name of a choice. */
export const text = kind<string>(
  (value) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined),
  () => '',
);

/** A text that a person reads. Any other value is turned into text, so that nothing is lost. */
export const words = kind<string>(
  (value) => {
    if (typeof value === 'string') return value;
    if (value === null || value === undefined) return undefined;
    if (typeof value !== 'object') return String(value);
    return shallow.read(value) === undefined ? '…' : JSON.stringify(value);
  },
  () => '',
);

/** The id of a record. If it is missing, every device creates the same one. */
export const id: Kind<string> = {
  read: (value) => (typeof value === 'string' && value !== '' ? value : undefined),
  make: (record) => stableId('r', JSON.stringify(record)),
};

/** A finite number, which may also be written as text. */
export const number = kind<number>(
  (value) => {
    if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
    if (typeof value !== 'string' || !value.trim()) return undefined;
    const read = Number(value);
    return Number.isFinite(read) ? read : undefined;
  },
  () => 0,
);

/** A number of times, or the number of days between them. It is at least 1, because a smaller step would never end. */
export const count = kind<number>(
  (value) => {
    const read = number.read(value);
    return read === undefined ? undefined : Math.max(1, read);
  },
  () => 1,
);

export const flag = kind<boolean>(
  (value) => (typeof value === 'boolean' ? value : undefined),
  () => false,
);

/** A mark that is either true or absent. */
export const mark = kind<true>(
  (value) => (value === true ? true : undefined),
  () => true,
);

/** A mark that is either false or absent. */
export const denial = kind<false>(
  (value) => (value === false ? false : undefined),
  () => false,
);

const dayForm = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])(?!\d)/;

/** A day. A moment is cut down to its day. */
export const day = kind<DayKey>(
  (value) => {
    if (typeof value !== 'string' || !dayForm.test(value)) return undefined;
    return value.length === 10 ? value : value.slice(0, 10);
  },
  () => todayKey(),
);

/** A time of day; an empty text means that there is none. */
export const clock = kind<ClockTime>(
  (value) => {
    if (typeof value !== 'string') return undefined;
    if (value === '' || /^(?:[01]\d|2[0-4]):[0-5]\d$/.test(value)) return value;
    return /^\d:[0-5]\d$/.test(value) ? `0${value}` : undefined;
  },
  () => '',
);

/** A time that can be on a later day, in hours since a day began: "30:45" is 6:45 AM on the next one. */
export const lateClock = kind<ClockTime>(
  (value) => (typeof value === 'string' && /^\d{2,5}:[0-5]\d$/.test(value) ? value : undefined),
  () => '',
);

/** A minute on the plan's clock, such as "2026-03-04T10:30". */
export const minute = kind<MinuteStamp>(
  (value) =>
    typeof value === 'string' && dayForm.test(value) && clock.read(value.slice(11, 16)) ? value : undefined,
  () => `${todayKey()}T00:00`,
);

const stampForm =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/;
/** The moment read last. One commit writes the same moment into several fields, which then needs no second check. */
let lastMoment: IsoTime = '';

/** A moment. If it is missing, it is when the record was last changed, or now. */
export const moment: Kind<IsoTime> = kind<IsoTime>(
  (value) => {
    if (typeof value !== 'string' || value === '') return undefined;
    if (value !== lastMoment && !stampForm.test(value) && Number.isNaN(Date.parse(value))) return undefined;
    lastMoment = value;
    return value;
  },
  (record) => moment.read((record as { updatedAt?: unknown }).updatedAt) ?? new Date().toISOString(),
);

/** One of several texts. If it is missing, it is the first of them. */
export function oneOf<const Choice extends string>(...choices: readonly [Choice, ...Choice[]]): Kind<Choice> {
  return kind<Choice>(
    (value) => (choices.includes(value as Choice) ? (value as Choice) : undefined),
    () => choices[0],
  );
}

/** A value that may be null. */
export const orNull = <Value>({ read }: Kind<Value>): Kind<Value | null> =>
  kind<Value | null>(
    (value) => (value === null ? null : read(value)),
    () => null,
  );

/** A value of either of two kinds; only one of them may be an object. */
export const either = <One, Other>(one: Kind<One>, other: Kind<Other>): Kind<One | Other> =>
  kind<One | Other>((value) => one.read(value) ?? other.read(value), one.make as () => One);

/** Records of several forms, which differ in their `kind`. */
export const byKind = <Form extends { kind: string }>(
  forms: {
    readonly [Name in Form['kind']]: Pick<Kind<Extract<Form, { kind: Name }>>, 'read'>;
  },
): Kind<Form> => {
  const known = new Map<unknown, Pick<Kind<Form>, 'read'>>(Object.entries(forms));
  return {
    read: (value) => (isPlainObject(value) ? known.get(value.kind)?.read(value) : undefined),
  };
};

/** A list, without the items of which nothing can be made. */
export const listOf = <Item>({ read }: Kind<Item>): Kind<Item[]> =>
  kind<Item[]>(
    (value) => {
      if (!Array.isArray(value)) return undefined;
      let kept = 0;
      for (let place = 0; place < value.length; place++) {
        const item = read(value[place]);
        if (item !== value[place]) mends++;
        if (item !== undefined) value[kept++] = item;
      }
      if (kept < value.length) value.length = kept;
      return value;
    },
    () => [],
  );

/** Values by id or by another text. */
export const mapOf = <Value>({ read }: Kind<Value>): Kind<Record<string, Value>> =>
  kind<Record<string, Value>>(
    (value) => {
      if (!isPlainObject(value)) return undefined;
      for (const name in value) put(value, name, read(value[name]));
      return value as Record<string, Value>;
    },
    () => ({}),
  );

function put(record: Record<string, unknown>, name: string, value: unknown): void {
  if (value === record[name]) return;
  mends++;
  if (value === undefined) delete record[name];
  else record[name] = value;
}

const mostNested = 60;

function isNestedDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inside) => isNestedDeeper(inside, levels - 1));
}

/**
 * Any value, as a newer build may have written it. A value that is nested too deeply to be written as JSON is refused.
 */
export const shallow = kind<unknown>(
  (value) => (isNestedDeeper(value, mostNested) ? undefined : value),
  () => null,
);

/** The fields of a record that are named in its type, without an index signature. */
type Named<Record> = { [Name in keyof Record as string extends Name ? never : Name]: Record[Name] };
type KindsOf<Record> = { readonly [Name in keyof Record]-?: Kind<Exclude<Record[Name], undefined>> };
type NamesAtTimes<Record> = {
  [Name in keyof Record]-?: undefined extends Record[Name] ? Name : never;
}[keyof Record];

/** The kinds of the fields that every record has. */
export type FieldsAlways<Record> = KindsOf<Omit<Named<Record>, NamesAtTimes<Named<Record>>>>;
/** The kinds of the fields that a record may lack. */
export type FieldsAtTimes<Record> = KindsOf<Pick<Named<Record>, NamesAtTimes<Named<Record>>>>;

/** A kind of any values. */
type Reader = Omit<Kind<unknown>, 'takes'>;

interface Field extends Pick<Reader, 'read'> {
  readonly isNeeded: boolean;
}

const unknownField: Field = { read: shallow.read, isNeeded: false };

/** Several fields of the same kind. */
export function all<Name extends string, Value>(
  kind: Kind<Value>,
  ...names: readonly Name[]
): { readonly [Each in Name]: Kind<Value> } {
  return Object.fromEntries(names.map((name) => [name, kind])) as { [Each in Name]: Kind<Value> };
}

/**
 * A record. Invalid fields are mended in place or removed, and fields that are not known here are kept. `always` are
 * the fields that every record has, `atTimes` those that may be missing.
 */
export function record<Type extends object>(
  always: FieldsAlways<Type>,
  atTimes: FieldsAtTimes<Type>,
): Kind<Type> {
  const needed = Object.entries<Reader>(always);
  const fields = new Map<string, Field>(
    Object.entries<Reader>({ ...atTimes, ...always }).map(([name, { read }]) => [
      name,
      { read, isNeeded: name in always },
    ]),
  );

  const fillIn = (value: Record<string, unknown>): Type | undefined => {
    for (const [name, { make, isVital }] of needed) {
      if (value[name] !== undefined) continue;
      if (isVital) return undefined;
      mends++;
      if (make) value[name] = make(value);
    }
    return value as Type;
  };

  const read = (value: unknown): Type | undefined => {
    if (!isPlainObject(value)) return undefined;
    let found = 0;
    for (const name in value) {
      const field = fields.get(name) ?? unknownField;
      const was = value[name];
      if (was === undefined) continue;
      const is = field.read(was);
      if (is !== was) put(value, name, is);
      if (is !== undefined && field.isNeeded) found++;
    }
    return found >= needed.length ? (value as Type) : fillIn(value);
  };
  return kind<Type>(read, () => read({}) as Type);
}
