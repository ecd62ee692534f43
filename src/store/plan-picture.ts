import { copyOf, sameContent } from '#foundation/plain-values.ts';
import { diffPlan, diffRecords, elementKeyOf } from '#plan/changes/change-lists.ts';
import { changedRange, changesOfList, keepsOrder } from '#plan/changes/record-changes.ts';
import type { ChangeEntry, ElementKey } from '#plan/document/change-types.ts';
import type { FoundChange } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { settleLater, settleRecords } from './own-records.ts';

// A picture holds the plan as it was at one moment. Records never change once they are in a picture: a change puts a
// copy into their place. So two pictures are compared by identity, and only what did change is looked at.

/** A collection as it was. */
interface ListPicture {
  readonly by: ElementKey;
  readonly records: readonly object[];
}

/** The value of one top-level key as it was. What is no collection is changed in place, so a copy of it is kept. */
export type ValuePicture = ListPicture | { readonly by?: undefined; readonly copy: unknown };

/** The whole plan as it was, by its top-level keys. */
export type PlanPicture = ReadonlyMap<string, ValuePicture>;

/** A collection without records. */
export const noList: ListPicture = { by: 'id', records: [] };

/** Takes a picture of a plan. What has not changed since the earlier picture `last` is taken over from it. */
export function takePicture(
  plan: PlanDocument,
  last: PlanPicture = new Map(),
  settle = settleRecords,
): PlanPicture {
  const values = Object.entries(plan).filter(([, value]) => value !== undefined);
  return new Map(values.map(([key, value]) => [key, pictureOfValue(key, value, last.get(key), settle)]));
}

/** Takes a picture of a plan that was just read, without a look at its records. */
export const pictureOfRead = (plan: PlanDocument): PlanPicture =>
  takePicture(plan, new Map(), (collection, records) => settleLater(plan, collection, records));

function pictureOfValue(
  key: string,
  value: unknown,
  last: ValuePicture | undefined,
  settle: typeof settleRecords,
): ValuePicture {
  if (last && isStill(last, value)) return last;
  if (Array.isArray(value)) {
    const { start, newEnd } = changedRange(last?.by ? last.records : [], value);
    const changed = value.slice(start, newEnd);
    const by = elementKeyOf(key, changed);
    if (by) {
      settle(key, changed);
      return { by, records: value.slice() };
    }
  }
  return { copy: copyOf(value) };
}

/** Whether a value is as it was, with the same records in the same places. */
function isStill(was: ValuePicture, value: unknown): boolean {
  if (!was.by) return sameContent(value, was.copy);
  if (!Array.isArray(value) || value.length !== was.records.length) return false;
  return changedRange(was.records, value).start === value.length;
}

/** A copy in the place of a record that it is still the same as. */
interface IdleCopy {
  collection: string;
  records: object[];
  place: number;
  was: object;
  is: object;
}

/** The copies that have not been changed since they took the places of records. */
export function idleCopies(plan: PlanDocument, last: PlanPicture): IdleCopy[] {
  return [...last].flatMap(([key, picture]) => {
    const records = plan[key as keyof PlanDocument] as unknown;
    if (!picture.by || !Array.isArray(records)) return [];
    return changesOfList(picture.by, picture.records, records).flatMap(({ was, is, place }) =>
      was && is && sameContent(was, is) ? { collection: key, records, place, was, is } : [],
    );
  });
}

/** Puts back the records whose copies have not been changed. */
export function dropIdleCopies(plan: PlanDocument, last: PlanPicture): void {
  for (const { collection, records, place, was, is } of idleCopies(plan, last)) {
    records[place] = was;
    // Whoever still holds the copy must not write into it for nothing.
    settleRecords(collection, [is]);
  }
}

/** Whether anything has changed in a plan since a picture was taken. */
export const haveChanged = (plan: PlanDocument, last: PlanPicture): boolean =>
  [...new Set([...last.keys(), ...Object.keys(plan)])].some((key) => {
    const { [key as keyof PlanDocument]: value = [] } = plan;
    return !isStill(last.get(key) ?? noList, value);
  });

/** The top-level keys whose values differ between two pictures. */
function changedKeys(before: PlanPicture, after: PlanPicture): string[] {
  return [...new Set([...before.keys(), ...after.keys()])].filter(
    (key) => before.get(key) !== after.get(key),
  );
}

/** What has changed in a plan since the picture `before`. The picture `now` was taken just now. */
export function foundChanges(
  plan: PlanDocument,
  before: PlanPicture,
  now: PlanPicture,
): ReadonlyMap<string, FoundChange> {
  return new Map(
    changedKeys(before, now).map((key) => {
      const [was, is] = [before.get(key) ?? noList, now.get(key) ?? noList];
      if (was.by && is.by && keepsOrder(is.by, was.records, is.records)) {
        const changes = changesOfList(is.by, was.records, is.records);
        const records = changes.flatMap(({ was, is }) => [was ?? [], is ?? []].flat());
        return [key, { records, isInPlace: changes.every(({ index, place }) => index === place) }];
      }
      // The records are in another order, or could not be told apart.
      const value: unknown = plan[key as keyof PlanDocument];
      const all = [...(was.by ? was.records : []), ...(Array.isArray(value) ? value : [])];
      return [key, { records: all.filter((each) => typeof each === 'object' && each), isInPlace: false }];
    }),
  );
}

/** The changes that lead from the later picture back to the earlier one. */
export const diffPictures = (before: PlanPicture, after: PlanPicture): ChangeEntry[] =>
  changedKeys(before, after).flatMap((key) => {
    const [was, is] = [before.get(key), after.get(key)];
    const by = was?.by ?? is?.by;
    const [old, now] = [was ?? noList, is ?? noList];
    // Only the changed records are looked at: those of a picture are known to have ids.
    if (by && old.by && now.by) return diffRecords(key, by, old.records, now.records);
    return diffPlan(planOf(key, was), planOf(key, is));
  });

/** The value of a picture. */
export const contentOf = (picture: ValuePicture): unknown =>
  picture.by ? picture.records : copyOf(picture.copy);

/** A plan that holds only one value of a picture. */
const planOf = (key: string, picture: ValuePicture | undefined): PlanDocument =>
  (picture ? { [key]: contentOf(picture) } : {}) as unknown as PlanDocument;

const texts = new WeakMap<object, string>();

/** A record as JSON, which is written only once. */
function textOf(record: object): string {
  const text = texts.get(record) ?? JSON.stringify(record);
  texts.set(record, text);
  return text;
}

/** The plan of a picture as JSON, the same text that `JSON.stringify` gives. */
export function planText(picture: PlanPicture): string {
  const values = [...picture].map(([key, value]) => {
    if (!value.by) return `${JSON.stringify(key)}:${JSON.stringify(value.copy)}`;
    // Adding to one text is faster than joining thousands.
    let text = '';
    for (const record of value.records) text += text ? `,${textOf(record)}` : textOf(record);
    return `${JSON.stringify(key)}:[${text}]`;
  });
  return `{${values.join()}}`;
}
