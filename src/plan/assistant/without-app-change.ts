import type { IsoTime } from '#foundation/basic-types.ts';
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

/** The fields of a record that people have changed since a moment, according to its history. */
export function changedSince(record: object, since: IsoTime): Set<string> {
  const { history = [] } = record as { history?: HistoryEntry[] };
  const isLater = ({ at, by }: HistoryEntry) => Date.parse(at) > Date.parse(since) && !by?.ai;
  const fields = new Set(history.filter(isLater).flatMap(({ field = [] }) => field));
  for (const [field, lead] of Object.entries(followers)) if (fields.has(lead)) fields.add(field);
  return fields;
}

/**
 * A record without what an AI app has changed in it. `before` is the record before that change. What people have
 * changed since stays, and a text in which they have written has the words from before as well.
 */
export function withoutAppChange<Item extends object>(before: Item, now: Item, since: IsoTime): Item {
  const current = now as Copy;
  const old: Copy = { ...before, ...('html' in now && { html: noteHtml(before) }) };
  // The record as the app has left it, as far as that is known: a text without the words that are to stay.
  const left: Record<string, unknown> = { ...current };
  for (const field of [...changedSince(now, since), ...lasting]) {
    left[field] = old[field] && texts.has(field) ? '' : old[field];
  }
  const notes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  return mergeRecordFromBase(left, old, current, notes) as Item;
}
