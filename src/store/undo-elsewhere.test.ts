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
  const days = { scheduledFor: '2026-03-05' };
  /** A store in which Ann is planned, then two other tasks lose their days, and then another device changes something. */
  const storeWithNews = (change: (store: PlanStore) => void, here = (_store: PlanStore) => {}) => {
    setClock(new Date(start).toISOString());
    const tasks = [makeTask('Ann'), makeTask('Bank', days), makeTask('Car', days)];
    const store = makeStore({ tasks });
    store.batch('Planned', () => store.updateTask('t-ann', { scheduledFor: '2026-03-04' }));
    store.batch('No date', () => {
      for (const id of ['t-bank', 't-car']) store.updateTask(id, { scheduledFor: null });
    });
    here(store);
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
  const daysIn = ({ data }: PlanStore) => data.tasks.map(({ scheduledFor }) => scheduledFor);

  test('everything can still be undone, and what was changed there stays', () => {
    const store = storeWithNews((elsewhere) => elsewhere.toggleTaskDone('t-ann'));
    expect([store.undo(), daysIn(store)]).toEqual(['No date', ['2026-03-04', '2026-03-05', '2026-03-05']]);
    expect([store.undo(), daysIn(store)[0], store.data.tasks[0]?.status]).toEqual(['Planned', null, 'done']);
  });

  test('only what was changed again there is no longer undone', () => {
    const store = storeWithNews((elsewhere) => {
      elsewhere.updateTask('t-ann', { scheduledFor: '2026-03-09' });
      elsewhere.updateTask('t-car', { scheduledFor: '2026-03-10' });
    });
    expect([store.undo(), daysIn(store)]).toEqual(['No date', ['2026-03-09', '2026-03-05', '2026-03-10']]);
    expect([store.canUndo, store.undoForgottenAt]).toEqual([false, Number.NEGATIVE_INFINITY]);
  });

  test('a new task that was changed there stays, and Ctrl+Z takes back nothing older', () => {
    const add = (store: PlanStore) => void store.addTask('Dentist', { id: 't-new' });
    const store = storeWithNews(
      (elsewhere) => elsewhere.updateTask('t-new', { note: 'Bring the card' }),
      add,
    );
    expect([pressUndo(store), daysIn(store)]).toEqual(['Nothing to undo.', [null, '2026-03-04', null, null]]);
    expect(store.data.tasks[0]?.note).toBe('Bring the card');
  });

  test('a removed step comes back beside one that was ticked there, and without one that was removed there', () => {
    const steps = ['boil', 'peel', 'salt', 'stir'].map((id, order) => ({ id, text: id, done: false, order }));
    const store = storeWithNews(
      (elsewhere) => {
        elsewhere.toggleStep('t-ann', 'peel');
        elsewhere.removeStep('t-ann', 'salt');
      },
      (here) => {
        here.updateTask('t-ann', { steps });
        here.removeStep('t-ann', 'boil');
      },
    );
    expect(store.undo()).toBe('Removed a step');
    const left = store.data.tasks[0]?.steps?.toSorted((one, other) => one.order - other.order);
    expect(left?.map(({ text, done }) => [text, done])).toEqual([
      ['boil', false],
      ['peel', true],
      ['stir', false],
    ]);
  });

  test('a text that was written on there stays, and nothing is said to be undone', () => {
    const write = (note: string) => (store: PlanStore) =>
      void store.batch('Wrote', () => store.updateTask('t-ann', { note }));
    const store = storeWithNews(write('call at nine. Ask for Eva'), write('call at nine'));
    expect(pressUndo(store)).toBe('Nothing to undo.');
    expect(store.data.tasks[0]?.note).toBe('call at nine. Ask for Eva');
  });
});
