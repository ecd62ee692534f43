import { sameJson } from '#plan/changes/change-lists.ts';
import { toldFields } from '#plan/changes/history.ts';
import type { HistoryEntry } from '#plan/document/history-types.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import { leadingFields, mergeRecordFromBase } from '#plan/sync/merge-record-from-base.ts';

type Copy = Readonly<Record<string, unknown>>;

/** Fields that change together with another one, which is the one that the history names. */
const followers: Readonly<Record<string, string>> = {
  ...leadingFields,
  ...{ html: 'body', sketches: 'body', measureLog: 'measure', pillarIds: 'pillarId', starredAt: 'starred' },
  ...{ deadlineTime: 'deadline', remindRule: 'remindAt', remindOffset: 'remindAt', horizon: 'targetDate' },
  ...{ achievedAt: 'status', graduatedAt: 'status' },
};

/** Fields with texts of any length. */
const texts: ReadonlySet<string> = new Set(['note', 'body', 'html', 'description', 'why']);

/** Fields that go on whatever is undone. */
const lasting: ReadonlySet<string> = new Set([
  ...googleTaskFields,
  'sharedSeen',
  'sharedTexts',
  'comments',
  'history',
]);

const historyOf = (record: object) => (record as { history?: HistoryEntry[] }).history ?? [];

/**
 * The fields that people have changed between two versions of a record. This follows from what its history tells only
 * in the later one, so it also holds for what they had changed before on a device without a connection.
 */
function changedByPeople(before: object, now: object): Set<string> {
  // Quick changes of the same field become one entry, which keeps its id.
  const known = new Set(historyOf(before).map(({ id, at }) => `${id} ${at}`));
  const news = historyOf(now).filter(({ id, at, by }) => !by?.ai && !known.has(`${id} ${at}`));
  const fields = new Set(news.flatMap(({ field = [] }) => field));
  for (const [field, lead] of Object.entries(followers)) if (fields.has(lead)) fields.add(field);
  return fields;
}

/** An AI app's change of a record. */
export interface AppEdit<Item> {
  /** The record before the change. */
  readonly before: Item;
  readonly isUndone: boolean;
}

/**
 * A record without what an AI app has changed between two earlier versions of it. A text in which people have written
 * between these versions has the words from before as well.
 */
function withoutChange<Item extends object>(before: Item, after: Item, now: Item): Item {
  const old: Copy = { ...before, ...('html' in now && { html: noteHtml(before) }) };
  const left: Record<string, unknown> = { ...after, ...('html' in now && { html: noteHtml(after) }) };
  const byPeople = changedByPeople(before, after);
  for (const field of Object.keys({ ...old, ...left, ...now })) {
    const isAppsOwn = !lasting.has(field) && (toldFields.has(field) || Object.hasOwn(followers, field));
    if (isAppsOwn && !byPeople.has(field)) continue;
    // Without the words that are to stay.
    left[field] = isAppsOwn && old[field] && texts.has(field) ? '' : old[field];
  }
  const notes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  return mergeRecordFromBase(left, old, now as Copy, notes) as Item;
}

/** The record before one of the edits, as it would have been without the earlier ones that are undone. */
function versionBefore<Item extends object>(edits: readonly AppEdit<Item>[], at: number): Item | undefined {
  let version = edits[at]?.before;
  for (let index = at - 1; version && index >= 0; index--) {
    const [edit, next] = [edits[index], edits[index + 1]];
    if (edit?.isUndone && next) version = withoutChange(edit.before, next.before, version);
  }
  return version;
}

/**
 * A record without what an AI app has changed in it, and whether it is the same as before then. `edits` are all known
 * changes of the record by such apps, the oldest first, and `at` is the index of the one to undo. What people and later
 * edits have changed stays.
 */
export function withoutAppChange<Item extends object>(
  edits: readonly AppEdit<Item>[],
  at: number,
  now: Item,
): { record: Item; isWhole: boolean } {
  const before = versionBefore(edits, at);
  if (!before) return { record: now, isWhole: true };
  // The record as the app has left it: the next edit tells, or else the record as it is now.
  const record = withoutChange(before, versionBefore(edits, at + 1) ?? now, now);
  const isBack = (field: string) =>
    lasting.has(field) || sameJson((before as Copy)[field] ?? null, (record as Copy)[field] ?? null);
  return { record, isWhole: [...toldFields].every(isBack) };
}
