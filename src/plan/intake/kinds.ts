import type { ClockTime, DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import { stableId } from '#plan/document/ids.ts';

/** What the values of a field have to be. */
export interface Kind<Value> {
  /** Gives a value as it has to be: nearly always the same. Gives undefined where nothing can be made of it. */
  readonly read: (value: unknown) => Value | undefined;
  /** Makes what a record has that lacks it and can't be without; absent where the upgrade makes that. */
  readonly make?: ((record: object) => Value) | undefined;
  /** A record that lacks it is of no use to anybody. */
  readonly isVital?: true;
  /** Never there; has the compiler take no kind for another that knows fewer values. */
  readonly takes?: (value: Value) => void;
}

/** How often something was put right since the page was opened. */
let mends = 0;

/** Does work that puts things right, and tells whether there was anything. */
export function mendsAny(work: () => void): boolean {
  const before = mends;
  work();
  return mends > before;
}

const kind = <Value>(read: Kind<Value>['read'], make: (record: object) => Value): Kind<Value> => ({
  read,
  make,
});

/** A field that the upgrade fills in where it is missing, in its own way. */
export const filledLater = <Value>({ read }: Kind<Value>): Kind<Value> => ({ read });

/** A field without which a record is of no use. */
export const vital = <Value>({ read }: Kind<Value>): Kind<Value> => ({ read, isVital: true });

/** A field that has a certain value when it is missing. */
export const or = <Value>(value: Value, { read }: Kind<Value>): Kind<Value> => kind(read, () => value);

/** What a program reads: ids, names of choices. */
export const text = kind<string>(
  (value) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined),
  () => '',
);

/** What a person reads: of whatever stands there, nothing is lost. */
export const words = kind<string>(
  (value) => {
    if (typeof value === 'string') return value;
    if (value === null || value === undefined) return undefined;
    if (typeof value !== 'object') return String(value);
    return shallow.read(value) === undefined ? '…' : JSON.stringify(value);
  },
  () => '',
);

/** The id of a record. One that lacks it gets the same on every device. */
export const id: Kind<string> = {
  read: (value) => (typeof value === 'string' && value !== '' ? value : undefined),
  make: (record) => stableId('r', JSON.stringify(record)),
};

/** A finite number; also one that was written as a text. */
export const number = kind<number>(
  (value) => {
    if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
    if (typeof value !== 'string' || !value.trim()) return undefined;
    const read = Number(value);
    return Number.isFinite(read) ? read : undefined;
  },
  () => 0,
);

/** A number of times, or of days between them: counting on by less would never end. */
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

/** A mark that is there or not. */
export const mark = kind<true>(
  (value) => (value === true ? true : undefined),
  () => true,
);

/** A mark whose presence says no. */
export const denial = kind<false>(
  (value) => (value === false ? false : undefined),
  () => false,
);

const dayForm = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])(?!\d)/;

/** A day; of a moment, its day. */
export const day = kind<DayKey>(
  (value) => {
    if (typeof value !== 'string' || !dayForm.test(value)) return undefined;
    return value.length === 10 ? value : value.slice(0, 10);
  },
  () => todayKey(),
);

/** A time of day; an empty text stands for none. */
export const clock = kind<ClockTime>(
  (value) => {
    if (typeof value !== 'string') return undefined;
    if (value === '' || /^(?:[01]\d|2[0-4]):[0-5]\d$/.test(value)) return value;
    return /^\d:[0-5]\d$/.test(value) ? `0${value}` : undefined;
  },
  () => '',
);

/** A minute on the plan's clock. */
export const minute = kind<MinuteStamp>(
  (value) =>
    typeof value === 'string' && dayForm.test(value) && clock.read(value.slice(11, 16)) ? value : undefined,
  () => `${todayKey()}T00:00`,
);

const stampForm =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/;
/** One commit writes the same moment to several fields. */
let lastMoment: IsoTime = '';

/** A moment; one that is missing is when the record was last changed, or now. */
export const moment: Kind<IsoTime> = kind<IsoTime>(
  (value) => {
    if (typeof value !== 'string' || value === '') return undefined;
    if (value !== lastMoment && !stampForm.test(value) && Number.isNaN(Date.parse(value))) return undefined;
    lastMoment = value;
    return value;
  },
  (record) => moment.read((record as { updatedAt?: unknown }).updatedAt) ?? new Date().toISOString(),
);

/** One of some texts; the first stands where none does. */
export function oneOf<const Choice extends string>(...choices: readonly [Choice, ...Choice[]]): Kind<Choice> {
  return kind<Choice>(
    (value) => (choices.includes(value as Choice) ? (value as Choice) : undefined),
    () => choices[0],
  );
}

/** A value that may be none. */
export const orNull = <Value>({ read }: Kind<Value>): Kind<Value | null> =>
  kind<Value | null>(
    (value) => (value === null ? null : read(value)),
    () => null,
  );

/** A value of one kind or of another; only one of them is an object. */
export const either = <One, Other>(one: Kind<One>, other: Kind<Other>): Kind<One | Other> =>
  kind<One | Other>((value) => one.read(value) ?? other.read(value), one.make as () => One);

/** Records of several forms, told apart by their `kind`. */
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

/** What of the items of a list is any good. */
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

/** Values by ids or other texts. */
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

/** Whatever a build may have written that knows more; nested so deep that it can't be written down, it is none. */
export const shallow = kind<unknown>(
  (value) => (isNestedDeeper(value, mostNested) ? undefined : value),
  () => null,
);

/** The fields of a record that have names of their own. */
type Named<Record> = { [Name in keyof Record as string extends Name ? never : Name]: Record[Name] };
type KindsOf<Record> = { readonly [Name in keyof Record]-?: Kind<Exclude<Record[Name], undefined>> };
type NamesAtTimes<Record> = {
  [Name in keyof Record]-?: undefined extends Record[Name] ? Name : never;
}[keyof Record];

/** What the fields of a record have to be that every one has. */
export type FieldsAlways<Record> = KindsOf<Omit<Named<Record>, NamesAtTimes<Named<Record>>>>;
/** What the fields have to be that a record may lack. */
export type FieldsAtTimes<Record> = KindsOf<Pick<Named<Record>, NamesAtTimes<Named<Record>>>>;

/** A kind, whatever its values are. */
type Reader = Omit<Kind<unknown>, 'takes'>;

interface Field extends Pick<Reader, 'read'> {
  readonly isNeeded: boolean;
}

const unknownField: Field = { read: shallow.read, isNeeded: false };

/** Several fields of one kind. */
export function all<Name extends string, Value>(
  kind: Kind<Value>,
  ...names: readonly Name[]
): { readonly [Each in Name]: Kind<Value> } {
  return Object.fromEntries(names.map((name) => [name, kind])) as { [Each in Name]: Kind<Value> };
}

/**
 * A record: what is wrong in it is put right in place, or taken out. Fields that are not known here stay as they are.
 * `always` are those that every one has, `atTimes` those that may be missing.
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
