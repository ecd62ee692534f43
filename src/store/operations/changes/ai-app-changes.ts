import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { changedByPeople, withoutAppChange } from '#plan/assistant/without-app-change.ts';
import { identityOf } from '#plan/changes/change-lists.ts';
import type { AgentChangeUndo } from '#plan/document/change-types.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import type { PlanStore } from '#store/plan-store.ts';

interface Restorable {
  id: string;
  updatedAt?: IsoTime;
}

const kinds = { task: 'tasks', note: 'notes', goal: 'goals', habit: 'habits' } as const;

const dayOfHabit = (entry: { habitId: string; date: string }): string => identityOf('mark', entry);

// Everything that is restored counts as changed now. If it were older than the server's copy, it would be overwritten
// again.
function putBack(records: Restorable[], before: readonly Restorable[], now: IsoTime): void {
  for (const record of before) {
    const position = records.findIndex(({ id }) => id === record.id);
    const current = records[position];
    const old = current ? withoutAppChange(record, current) : record;
    const restored = { ...structuredClone(old), updatedAt: now };
    if (current) records[position] = restored;
    else records.unshift(restored);
  }
}

function putBackHabitDays(
  store: PlanStore,
  { keys, before }: NonNullable<AgentChangeUndo['habitEntries']>,
  now: IsoTime,
): void {
  const changed = new Set(keys.map(dayOfHabit));
  const restored = before.map((entry) => ({ ...structuredClone(entry), markedAt: now }));
  const kept = store.data.habitEntries.filter((entry) => !changed.has(dayOfHabit(entry)));
  store.data.habitEntries = [...kept, ...restored];
  for (const entry of restored) changed.delete(dayOfHabit(entry));
  for (const day of changed) store.bury(day, now);
}

/** Taking back what outside AI apps did. */
export const aiAppChangeOperations = {
  /**
   * Puts back what an AI app's change replaced, except what people have changed in the same records, and moves what it
   * made to the trash. Returns whether people have changed anything there.
   */
  restoreAgentChange(this: PlanStore, undo: AgentChangeUndo): boolean {
    return this.batch('Undid an AI app’s change', () => {
      const now = new Date().toISOString();
      const created = undo.created ?? [];
      let isChanged = false;
      if (created.length) this.deletion('Undid an AI app’s change');
      for (const [kind, collection] of Object.entries(kinds)) {
        const made = new Set(created.filter((entry) => entry.kind === kind).map(({ id }) => id));
        if (kind === 'task') for (const id of made) this.deletedByHand.add(id);
        const records: Restorable[] = this.data[collection];
        const before = undo.before?.[collection] ?? [];
        isChanged ||= before.some((old) => changedByPeople(old, recordById(records, old.id) ?? old).size > 0);
        putBack(records, before, now);
        if (made.size) records.splice(0, records.length, ...records.filter(({ id }) => !made.has(id)));
      }
      if (undo.habitEntries?.keys.length) putBackHabitDays(this, undo.habitEntries, now);
      makeSound(this.data);
      findHomes(this.data);
      this.quietActivity = true;
      this.commitAll();
      return isChanged;
    });
  },
};
