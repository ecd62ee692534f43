import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { withoutAppChange } from '#plan/assistant/without-app-change.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { AgentChangeUndo } from '#plan/document/change-types.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import type { PlanStore } from '#store/plan-store.ts';

interface Restorable {
  id: string;
  updatedAt?: IsoTime;
}

/** A change by an AI app, and whether it has been undone. */
export interface KnownAppChange {
  readonly undo: AgentChangeUndo;
  readonly isUndone: boolean;
}

const kinds = { task: 'tasks', note: 'notes', goal: 'goals', habit: 'habits' } as const;

const dayOfHabit = (entry: { habitId: string; date: string }): string => identityOf('mark', entry);

/** How much later than an app's change its own stamps may be, because two clocks are involved. */
const stampToleranceMs = 10_000;

/** Whether a stamp is from after an app's change; false if it is not known when that was made. */
const isSince = (stamp: IsoTime | undefined, madeAt: IsoTime | undefined): boolean =>
  Date.parse(stamp ?? '') > Date.parse(madeAt ?? '') + stampToleranceMs;

/** Puts records back as they were before a change. Returns whether that was possible completely. */
function putBack(
  records: Restorable[],
  before: readonly Restorable[],
  changes: readonly KnownAppChange[],
  collection: (typeof kinds)[keyof typeof kinds],
  isInTrash: (id: string) => boolean,
): boolean {
  let isWhole = true;
  // Everything that is restored counts as changed now. If it were older than the server's copy, it would be overwritten
  // again.
  const updatedAt = new Date().toISOString();
  for (const record of before) {
    const { id } = record;
    const edits = changes.flatMap(({ undo, isUndone }) => {
      const old: Restorable | undefined = recordById<Restorable>(undo.before?.[collection], id);
      return old ? { before: old, isUndone } : [];
    });
    const position = records.findIndex((each) => each.id === id);
    const current = records[position];
    if (!current) {
      // What people have deleted since stays in the trash, and so does what an app had made once that is undone.
      const isUnmade = changes.some(
        ({ undo, isUndone }) => isUndone && undo.created?.some((made) => made.id === id),
      );
      if (isUnmade) continue;
      if (isInTrash(id)) isWhole = false;
      else records.unshift({ ...structuredClone(record), updatedAt });
      continue;
    }
    const at = edits.findIndex((edit) => edit.before === record);
    const back = withoutAppChange(edits, at, current);
    records[position] = { ...structuredClone(back.record), updatedAt };
    isWhole &&= back.isWhole;
  }
  return isWhole;
}

/** Puts habit marks back as they were, except for days that were marked anew since. Returns whether there were none. */
function putBackHabitDays(
  store: PlanStore,
  { keys, before }: NonNullable<AgentChangeUndo['habitEntries']>,
  now: IsoTime,
  madeAt: IsoTime | undefined,
): boolean {
  const { habitEntries, tombs = {} } = store.data;
  const stamps = new Map(habitEntries.map((entry) => [dayOfHabit(entry), entry.markedAt]));
  const days = keys.map(dayOfHabit);
  const changed = new Set(days.filter((day) => !isSince(stamps.get(day) ?? tombs[day], madeAt)));
  const isWhole = days.every((day) => changed.has(day));
  const restored = before.flatMap((entry) =>
    changed.has(dayOfHabit(entry)) ? { ...structuredClone(entry), markedAt: now } : [],
  );
  const kept = habitEntries.filter((entry) => !changed.has(dayOfHabit(entry)));
  store.data.habitEntries = [...kept, ...restored];
  for (const entry of restored) changed.delete(dayOfHabit(entry));
  for (const day of changed) store.bury(day, now);
  return isWhole;
}

/** Taking back what outside AI apps did. */
export const aiAppChangeOperations = {
  /**
   * Puts back what an AI app's change replaced, and moves what it made to the trash. What people and later changes have
   * changed in the same records stays; returns whether there was nothing of that. `changes` are all known changes by AI
   * apps, the oldest first, and `madeAt` is when this one was made.
   */
  restoreAgentChange(
    this: PlanStore,
    undo: AgentChangeUndo,
    changes: readonly KnownAppChange[] = [{ undo, isUndone: false }],
    madeAt?: IsoTime,
  ): boolean {
    return this.batch('Undid an AI app’s change', () => {
      const now = new Date().toISOString();
      const created = undo.created ?? [];
      const deletedSince = this.trash.filter(({ deletedAt }) => isSince(deletedAt, madeAt));
      const isInTrash = (id: string) =>
        deletedSince.some(({ changes: removed }) =>
          removed.some((change) => isRemoval(change) && change.id === id),
        );
      let isWhole = true;
      if (created.length) this.deletion('Undid an AI app’s change');
      for (const [kind, collection] of Object.entries(kinds)) {
        const made = new Set(created.filter((entry) => entry.kind === kind).map(({ id }) => id));
        if (kind === 'task') for (const id of made) this.deletedByHand.add(id);
        const records: Restorable[] = this.data[collection];
        const before = undo.before?.[collection] ?? [];
        if (!putBack(records, before, changes, collection, isInTrash)) isWhole = false;
        if (made.size) records.splice(0, records.length, ...records.filter(({ id }) => !made.has(id)));
      }
      const { habitEntries: marks } = undo;
      if (marks?.keys.length && !putBackHabitDays(this, marks, now, madeAt)) isWhole = false;
      this.editAll();
      makeSound(this.data);
      findHomes(this.data);
      this.quietActivity = true;
      return isWhole;
    });
  },
};
