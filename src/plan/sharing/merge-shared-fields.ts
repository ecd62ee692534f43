import { mergeCommentLists } from '#plan/changes/comments.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import { htmlToPlainText } from '#plan/notes/markup.ts';
import { leadingFields } from '#plan/sync/merge-record-from-base.ts';
import { textFields, textIn } from '#plan/sync/merge-texts.ts';
import { sharedHistoryLimit } from './shared-data.ts';
import { stableHash } from './stable-hash.ts';

type Fields = Record<string, unknown>;

interface Talk {
  comments?: Comment[];
  history?: HistoryEntry[];
}

/** Whether two values mean the same. A value that is off or empty may also be absent. */
const same = (one: unknown, other: unknown) => stableHash(one || null) === stableHash(other || null);

const valueIn = (data: Fields, field: string) => (field === 'html' ? textIn(data, field) : data[field]);

/** Merges a text that was changed on two sides; undefined for other fields, and for titles, which are taken whole. */
function bothTexts(field: string, base: Fields, mine: Fields, theirs: Fields): string | undefined {
  if (field === 'body' && (mine.html || theirs.html))
    return htmlToPlainText(bothTexts('html', base, mine, theirs));
  const [before = '', own = '', other = ''] = [base, mine, theirs].map((data) => textIn(data, field));
  return textFields[field]?.(before, own, other, Boolean(base.isOlder));
}

/**
 * Applies a change of some fields to a record that others may have changed since. `over` holds the fields before the
 * change. Undefined when others have given one of the fields another value, unless it follows from a field that only
 * this change concerns.
 */
export function changesSince(over: Fields, changes: Fields, current: Fields): Fields | undefined {
  const result: Fields = {};
  const isOnlyHere = (field = '') =>
    field in changes && !same(changes[field], over[field]) && same(current[field], over[field]);
  for (const [field, value] of Object.entries(changes)) {
    const now = valueIn(current, field);
    // When the owner's plan takes over a tick, it can store another time for it.
    const isLed = field === 'doneAt' || isOnlyHere(leadingFields[field]);
    const isFree = isLed || same(now, valueIn(over, field)) || same(now, value);
    result[field] = isFree ? value : bothTexts(field, over, changes, current);
    if (!isFree && result[field] === undefined) return undefined;
  }
  return result;
}

/** Whether others have changed a field since the plan last took it in. */
export type IsNews = (field: string) => boolean;

/**
 * Merges something that was changed here and by somebody else, both starting from the same data. If both have written
 * in a note, the words of both are kept. If both have changed another field, the other person's value is kept. If it is
 * not known what they started from, everything is taken from the other person.
 *
 * The data in `base` can be older than what this device's plan started from, because another device may have taken in
 * more. `isNews` then tells which fields others have changed since.
 */
export function mergeSharedFields<Data extends object>(
  base: object | undefined,
  mine: Data,
  incoming: Data,
  isNews?: IsNews,
): Data {
  if (!base && !isNews) return incoming;
  const merged = { ...mine } as Fields;
  const [before, own, theirs] = [base ?? mine, mine, incoming] as [Fields, Fields, Fields];
  for (const key of Object.keys({ ...mine, ...incoming })) {
    const isAsBefore = JSON.stringify(theirs[key]) === JSON.stringify(before[key]);
    // If somebody has restored an earlier text, the words that were added here are kept.
    if (isNews ? !isNews(key) || (isAsBefore && textFields[key]) : isAsBefore) continue;
    const isBoth = [before, theirs].every((other) => !same(valueIn(own, key), valueIn(other, key)));
    const text = isBoth ? bothTexts(key, before, own, theirs) : undefined;
    if (text !== undefined) merged[key] = text;
    else if (theirs[key] === undefined) delete merged[key];
    else merged[key] = theirs[key];
  }
  const [one, other] = [mine, incoming] as [Talk, Talk];
  const comments = mergeCommentLists(one.comments, other.comments);
  const history = mergeCommentLists(one.history, other.history, sharedHistoryLimit);
  return {
    ...(merged as Data),
    ...(comments?.length && { comments }),
    ...(history?.length && { history }),
  };
}
