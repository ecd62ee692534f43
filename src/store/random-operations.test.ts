import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { MemoryRepository } from '#kit/memory-repository.ts';
import { contentsAfterUndo, planContents, withoutEmpty } from '#kit/plan-contents.ts';
import { callOperation, type OperationName, operationNames, planWithAll } from '#kit/random-operations.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections } from '#plan/document/stamped-collections.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { pictureOfRead, takePicture } from './plan-picture.ts';
import { PlanStore } from './plan-store.ts';
import type { PlanSave, SaveOutcome } from './stored-plan.ts';

// ORVANE_RUNS=1000 searches longer. A failure is printed with its seed and the fewest operations that cause it.
const numRuns = Number(process.env.ORVANE_RUNS) || 40;

const start = '2026-03-04T10:00:00.000Z';
/** The ids of everything that leaves a tomb or goes to the trash when it is deleted. */
function remembered(plan: PlanDocument): string[] {
  const own = plan.events.filter(({ sourceId }) => sourceId === 'orvane-local') ?? [];
  const records = stampedCollections.flatMap(({ key }) => (plan[key] ?? []) as { id: string }[]);
  return [
    ...[...records, ...own, ...(plan.settings.assignees ?? [])].map(({ id }) => id),
    ...plan.habitEntries.map((entry) => identityOf('mark', entry)),
  ];
}

/** Keeps a plan until the next visit, but sometimes has no room. */
class FullRepository extends MemoryRepository {
  full = false;
  override saveSync(save: PlanSave, whole: () => string): SaveOutcome {
    if (this.full) throw new Error('No room');
    return super.saveSync(save, whole);
  }
}

// With few operations and many deletions among them, operations affect each other more often than if all were used.
const usual: readonly OperationName[] = [
  'deleteList',
  'deleteNote',
  'deleteNotepad',
  'deleteTask',
  'restoreFromTrash',
];
const visits = fc.subarray(operationNames, { minLength: 3, maxLength: 12 }).chain((some) =>
  fc.array(
    fc.record({
      name: fc.constantFrom(...some, ...usual),
      numbers: fc.array(fc.nat(5039), { minLength: 12, maxLength: 12 }),
      inBatch: fc.boolean(),
      next: fc.constantFrom('go on', 'take it back', 'undo', 'reload', 'run out of room', 'make room'),
    }),
    { maxLength: 30, size: 'max' },
  ),
);

test(
  'whatever is done can be undone, nothing is lost, and the device holds what was on screen',
  async () => {
    setClock(start);
    const plan = planWithAll();
    await fc.assert(
      fc.asyncProperty(visits, async (actions) => {
        vi.setSystemTime(start);
        const repository = new FullRepository();
        const shown: PlanDocument[] = [];
        let store = new PlanStore(structuredClone(plan), repository);
        for (const { name, numbers, inBatch, next } of actions) {
          vi.setSystemTime(Date.now() + 60_000);
          const known = remembered(store.data);
          const before = structuredClone(store.data);
          const { lastUndo } = store;
          if (inBatch) store.batch('Deleted', () => callOperation(store, name, numbers));
          else callOperation(store, name, numbers);

          if (next === 'undo') store.undo();
          if (next === 'take it back' && store.canUndo && store.lastUndo !== lastUndo) {
            while (store.lastUndo !== lastUndo) store.undo();
            expect(contentsAfterUndo(store.data, before)).toEqual(planContents(before));
          }
          if (next === 'run out of room') repository.full = true;
          if (next === 'make room') repository.full = false;
          // The running code has ended now, and deletions have gone to the trash.
          await Promise.resolve();
          expectNothingLost(known, store.data);
          shown.push(withoutEmpty(store.data));
          await store.flush();
          expect(store.saveError).toBe(repository.full ? 'No room' : undefined);

          if (next !== 'reload') continue;
          const found = await repository.load();
          if (found.kind === 'empty') continue;
          if (found.kind !== 'data') throw new Error(found.reason);
          expect(shown).toContainEqual(withoutEmpty(found.data));
          // On most starts, the stored plan is already known to need no upgrade.
          const mended = JSON.stringify(upgradePlan(structuredClone(found.data)));
          const isCurrent = mended === found.text && numbers[0] !== 0;
          const picture = isCurrent ? pictureOfRead(found.data) : takePicture(found.data);
          const plan = isCurrent ? found.data : upgradePlan(found.data);
          store = new PlanStore(plan, repository, { picture, mark: found.state.mark, isCurrent });
        }
      }),
      { numRuns },
    );
  },
  60_000 + numRuns * 500,
);

function expectNothingLost(known: readonly string[], plan: PlanDocument): void {
  const present = new Set(remembered(plan));
  const trash = JSON.stringify(plan.trash ?? []);
  expect(known.filter((id) => !present.has(id) && !plan.tombs?.[id] && !trash.includes(id))).toEqual([]);
  const places = new Set([...plan.lists, ...plan.notepads].map(({ id }) => id));
  expect(plan.tasks.filter(({ listId }) => !places.has(listId))).toEqual([]);
  expect(plan.notes.filter(({ notebookId }) => notebookId && !places.has(notebookId))).toEqual([]);
}
