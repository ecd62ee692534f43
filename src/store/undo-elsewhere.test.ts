import fc from 'fast-check';
import { describe, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { namesOneOf, wordsOf } from '#kit/plan-words.ts';
import { makeTask } from '#kit/plans.ts';
import { callOperation, type OperationName, operationNames, planWithAll } from '#kit/random-operations.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { undoNewest } from '#shell/undo.ts';
import { PlanStore } from './plan-store.ts';

const numRuns = Number(process.env.ORVANE_RUNS) || 40;
const start = Date.parse('2026-03-04T10:00:00.000Z');
const hour = 3_600_000;

const usual: readonly OperationName[] = [
  'deleteTask',
  'deleteList',
  'skipOccurrence',
  'toggleTaskDone',
  'updateNote',
  'updateTask',
];
// Both devices use the same few operations, so that they often meet.
const edits = fc.subarray(operationNames, { minLength: 2, maxLength: 8 }).chain((some) => {
  const numbers = fc.array(fc.nat(5039), { minLength: 12, maxLength: 12 });
  const edit = fc.record({ name: fc.constantFrom(...some, ...usual), numbers });
  const ofOne = fc.array(edit, { maxLength: 8, size: 'max' });
  return fc.record({ here: ofOne, there: ofOne, isAfterSync: fc.boolean() });
});

/** What a plan says, without the times of its records. */
const saidIn = (plan: PlanDocument) =>
  new Map(
    [...wordsOf(upgradePlan(structuredClone(plan)))].map(([path, word]) => [path, word.replace(/^@.*/, '@')]),
  );

/** Texts are merged, the order depends on what is there, and undoing fills and empties the trash. */
const isLoose = (path: string) =>
  /#$|^\.(trash|reviewedAt)|\.(order|html|body|note|description|why|plan|goingWell|couldImprove)$/.test(path);

test('undoing everything leaves what another device has written', () => {
  setClock(new Date(start).toISOString());
  const plan = planWithAll();
  const storeAfter = (from: PlanDocument, some: { name: OperationName; numbers: number[] }[]) => {
    vi.setSystemTime(Date.now() + hour);
    const store = new PlanStore(structuredClone(from), { save: async () => {} });
    for (const { name, numbers } of some) callOperation(store, name, numbers);
    return store;
  };
  fc.assert(
    fc.property(edits, ({ here, there, isAfterSync }) => {
      vi.setSystemTime(start);
      const store = storeAfter(plan, here);
      const base = isAfterSync ? structuredClone(store.data) : plan;
      const other = storeAfter(base, there).data;
      const merged = upgradePlan(mergeFromBase(base, structuredClone(store.data), structuredClone(other)));
      const [old, own, theirs, both] = [base, store.data, other, merged].map(saidIn);
      store.takeOver(merged);
      while (store.canUndo) store.undo();

      const now = saidIn(store.data);
      const removed = [...(both?.keys() ?? [])].filter((path) => !now.has(path));
      const lost = [...(theirs ?? [])].filter(
        ([path, word]) =>
          both?.get(path) === word &&
          ![old?.get(path), own?.get(path), now.get(path)].includes(word) &&
          !isLoose(path) &&
          // What was in something that was added here has another place then.
          !namesOneOf(word, removed),
      );
      expect(lost.map(([path, word]) => `${path} is ${now.get(path)}, not ${word}`)).toEqual([]);
    }),
    { numRuns },
  );
}, 600_000);

describe('after a change from another device', () => {
  /** A store in which Ann is renamed and then planned, and then another device changes something. */
  const storeWithNews = (change: (store: PlanStore) => void) => {
    setClock(new Date(start).toISOString());
    const store = makeStore({ tasks: [makeTask('Ann'), makeTask('Bank')] });
    store.batch('Renamed', () => store.updateTask('t-ann', { title: 'Anna' }));
    store.batch('Planned', () => store.updateTask('t-ann', { scheduledFor: '2026-03-04' }));
    vi.setSystemTime(start + hour);
    const elsewhere = makeStore(structuredClone(store.data));
    change(elsewhere);
    store.takeOver(structuredClone(elsewhere.data));
    return store;
  };
  /** Presses Ctrl+Z, and returns what the page says. */
  const pressUndo = (store: PlanStore) => {
    const toast = vi.fn();
    undoNewest({ store, toast, current: 'today', query: '', go: vi.fn() });
    return toast.mock.calls[0]?.[0];
  };

  test('of something else, everything can still be undone', () => {
    const store = storeWithNews((elsewhere) => {
      elsewhere.toggleTaskDone('t-bank');
      elsewhere.addTask('Car');
    });
    expect([pressUndo(store), pressUndo(store)]).toEqual(['Undone — planned.', 'Undone — renamed.']);
    expect(store.data.tasks.map(({ title, status }) => [title, status])).toEqual([
      ['Car', 'open'],
      ['Ann', 'open'],
      ['Bank', 'done'],
    ]);
  });

  test('of what Google knows of the same record, everything can still be undone', () => {
    const store = storeWithNews((elsewhere) => {
      const sync = () =>
        Object.assign(elsewhere.edit('tasks', 't-ann') ?? {}, { gtaskId: 'g1', gtaskList: 'G' });
      elsewhere.applying(sync, true);
    });
    expect([pressUndo(store), pressUndo(store)]).toEqual(['Undone — planned.', 'Undone — renamed.']);
    expect(store.data.tasks[0]).toMatchObject({ title: 'Ann', scheduledFor: null, gtaskId: 'g1' });
  });

  test('of the same record, nothing is undone any more but what is done from then on', () => {
    const store = storeWithNews((elsewhere) => elsewhere.updateTask('t-ann', { note: 'Bring the card' }));
    store.batch('Added a task', () => store.addTask('Car'));
    const said = [pressUndo(store), pressUndo(store)];
    expect(said).toEqual(['Undone — added a task.', 'Nothing to undo.']);
    expect(store.data.tasks[0]).toMatchObject({ title: 'Anna', note: 'Bring the card' });
  });
});
