import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { Picker } from './picker.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makeNote, makePlan, makeTask } from './plans.ts';
import { storeOperations } from './store-operations.ts';

export type OperationName = keyof typeof storeOperations;

/** Every operation that can be called at random. */
export const operationNames = Object.keys(storeOperations) as OperationName[];

/** Calls an operation with arguments that the numbers pick from the plan. */
export function callOperation(store: PlanStore, name: OperationName, numbers: readonly number[]): void {
  const args = storeOperations[name]?.(new Picker(store.data, numbers)) ?? [];
  (store[name] as (...given: unknown[]) => unknown)(...args);
}

/** A plan with some of everything. Half of it is made by the store itself. */
export function planWithAll(): PlanDocument {
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const criteria = [{ id: 'c-1', text: 'Roses', met: false }];
  const measure = { kind: 'criteria', question: '', criteria, feltMet: null, lastAskedAt: null } as const;
  const steps = [{ id: 'st-1', text: 'Go', done: false, order: 0 }];
  const plan = makePlan({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Shop', { order: 1, gtaskListId: 'google-list' }),
    ],
    goals: [makeGoal('Garden', { measure }), makeGoal('Travel', { status: 'dormant', order: 1 })],
    tasks: [
      makeTask('Milk', { listId: 'l-shop', tags: ['home/garden'], steps }),
      makeTask('Dig', { goalId: 'g-garden', scheduledFor: '2026-03-04', order: 1 }),
      makeTask('Water', { repeat, scheduledFor: '2026-03-03', order: 2 }),
      makeTask('Minutes', { eventId: 'ev-meeting', scheduledFor: '2026-03-05', gtaskId: 'g1', order: 3 }),
    ],
    habits: [makeHabit('Run')],
    notes: [makeNote('Ideas', { attachedToType: 'list', attachedToId: 'l-shop' }), makeNote('Books')],
    events: [makeEvent('Meeting', '2026-03-05')],
  });
  const store = new PlanStore(upgradePlan(plan), { save: async () => {} });
  for (const name of operationNames) if (/^(add|save|start|log)/.test(name)) callOperation(store, name, [1]);
  return store.data;
}
