import type { HistoryEntry } from '#plan/document/history-types.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import { leadingFields, mergeRecordFromBase } from '#plan/sync/merge-record-from-base.ts';

type Copy = Readonly<Record<string, unknown>>;

/** Fields that change together with another one, which is the one that the history names. */
const followers: Readonly<Record<string, string>> = {
  ...leadingFields,
  ...{ html: 'body', sketches: 'body', measureLog: 'measure', pillarIds: 'pillarId' },
};

/** Fields with texts of any length. */
const texts: ReadonlySet<string> = new Set(['note', 'body', 'html', 'description', 'why']);

/** Fields that go on whatever is undone. */
const lasting = [...googleTaskFields, 'sharedSeen', 'comments', 'history'] as const;

const historyOf = (record: object) => (record as { history?: HistoryEntry[] }).history ?? [];

/**
 * The fields that people have changed between two versions of a record. This follows from what its history tells only
 * in the later one, so it also holds for what they had changed before on a device without a connection.
 */
export function changedByPeople(before: object, now: object): Set<string> {
  // Quick changes of the same field become one entry, which keeps its id.
  const known = new Set(historyOf(before).map(({ id, at }) => `${id} ${at}`));
  const news = historyOf(now).filter(({ id, at, by }) => !by?.ai && !known.has(`${id} ${at}`));
  const fields = new Set(news.flatMap(({ field = [] }) => field));
  for (const [field, lead] of Object.entries(followers)) if (fields.has(lead)) fields.add(field);
  return fields;
}

/**
 * A record without what an AI app has changed in it. `before` is the record before that change. What people have
 * changed besides stays, and a text in which they have written has the words from before as well.
 */
export function withoutAppChange<Item extends object>(before: Item, now: Item): Item {
  const current = now as Copy;
  const old: Copy = { ...before, ...('html' in now && { html: noteHtml(before) }) };
  // The record as the app has left it, as far as that is known: a text without the words that are to stay.
  const left: Record<string, unknown> = { ...current };
  for (const field of [...changedByPeople(before, now), ...lasting]) {
    left[field] = old[field] && texts.has(field) ? '' : old[field];
  }
  const notes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  return mergeRecordFromBase(left, old, current, notes) as Item;
}
