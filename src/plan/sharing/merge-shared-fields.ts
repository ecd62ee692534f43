import { mergeCommentLists } from '#plan/changes/comments.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import { htmlToPlainText, noteHtml } from '#plan/notes/markup.ts';
import { textFields } from '#plan/sync/merge-texts.ts';
import { sharedHistoryLimit } from './shared-data.ts';
import { stableHash } from './stable-hash.ts';

type Fields = Record<string, unknown>;

interface Talk {
  comments?: Comment[];
  history?: HistoryEntry[];
}

/** Whether two values say the same: what is off or empty can also be absent. */
const same = (one: unknown, other: unknown) => stableHash(one || null) === stableHash(other || null);

/** A text as both sides have it to merge. Notes of plain text have no markup yet. */
const textIn = (data: Fields, field: string): string =>
  field === 'html' ? noteHtml(data) : String(data[field] ?? '');

const valueIn = (data: Fields, field: string) => (field === 'html' ? textIn(data, field) : data[field]);

/** Both versions of a text that was changed on two sides; nothing for fields that hold one value or the other. */
function bothTexts(field: string, base: Fields, mine: Fields, theirs: Fields): string | undefined {
  if (field === 'body' && (mine.html || theirs.html))
    return htmlToPlainText(bothTexts('html', base, mine, theirs));
  return textFields[field]?.(textIn(base, field), textIn(mine, field), textIn(theirs, field));
}

/**
 * What a change of some fields makes of a record that others may have changed since; `over` is what the fields held
 * before. Nothing when others gave a field another value.
 */
export function changesSince(over: Fields, changes: Fields, current: Fields): Fields | undefined {
  const result: Fields = {};
  for (const [field, value] of Object.entries(changes)) {
    const now = valueIn(current, field);
    // The owner's plan has its own moment for a tick that it takes over.
    const isFree = field === 'doneAt' || same(now, valueIn(over, field)) || same(now, value);
    result[field] = isFree ? value : bothTexts(field, over, changes, current);
    if (!isFree && result[field] === undefined) return undefined;
  }
  return result;
}

/** Whether others have changed a field since the plan last took it in. */
export type IsNews = (field: string) => boolean;

/**
 * What becomes of something that was changed here and by somebody else, both going on from the same data. Where both
 * changed a text, both versions stay; where they changed another field, the other's value does; where nobody knows what
 * they went on from, all of theirs does.
 *
 * The data that this device knows can be older than what its plan goes on from: another device may have taken in more.
 * `isNews` then tells what others changed since.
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
    // Of a text that somebody has put back, the words that were added here stay.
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
