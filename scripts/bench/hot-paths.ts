import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeDocuments, mergeOtherKeys } from '#plan/sync/merge-documents.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';

/** Something that a person waits for, however large their plan has become. */
export interface HotPath {
  name: string;
  /** The most that it may take, in times of what it is measured against. */
  atMost: number;
  /** What it is measured against, given the stored plan; one `JSON.stringify` of the plan unless told. */
  against?(text: string): unknown;
  /** Makes ready on a copy of the large plan, and gives what is measured. */
  prepare(plan: PlanDocument): () => unknown;
  /** What happens before each time, and is not measured. */
  before?(): unknown;
}

/** A store with a screen to tell and nowhere to save. */
function storeOf(plan: PlanDocument): PlanStore {
  const store = new PlanStore(plan, { save: async () => {} });
  store.subscribe(() => {});
  return store;
}

const openTaskId = 't-9000';

export const hotPaths: readonly HotPath[] = [
  {
    name: 'Reading and upgrading a stored plan, against one JSON.parse',
    atMost: 2,
    against: JSON.parse,
    prepare(plan) {
      const text = JSON.stringify(plan);
      return () => upgradePlan(JSON.parse(text));
    },
  },
  {
    name: 'Opening a store on a plan',
    atMost: 1,
    prepare(plan) {
      return () => storeOf(plan);
    },
  },
  {
    name: 'Ticking a task',
    atMost: 1,
    prepare(plan) {
      const store = storeOf(plan);
      return async () => store.toggleTaskDone(openTaskId);
    },
  },
  {
    name: 'Ticking a task and taking it back',
    atMost: 2.5,
    prepare(plan) {
      const store = storeOf(plan);
      return async () => {
        await Promise.resolve(store.toggleTaskDone(openTaskId));
        store.undo();
      };
    },
  },
  {
    name: 'Typing a letter into a task',
    atMost: 1,
    prepare(plan) {
      const store = storeOf(plan);
      let title = '';
      return () => {
        title += 'a';
        store.updateTask(openTaskId, { title });
      };
    },
  },
  {
    name: 'Having the text to save after a change',
    atMost: 1,
    prepare(plan) {
      const store = storeOf(plan);
      const task = plan.tasks[9_000];
      return async () => {
        if (task) task.title += 'a';
        await store.persist();
      };
    },
  },
  {
    name: 'Merging two plans with 100 changed tasks on each side',
    atMost: 4,
    prepare(plan) {
      const agreed = new Date().toISOString();
      const updatedAt = new Date(Date.now() + 1000).toISOString();
      const [mine, theirs] = [0, 1].map((side) => {
        const copy: PlanDocument = JSON.parse(JSON.stringify(plan));
        for (const [n, task] of copy.tasks.slice(0, 200).entries()) {
          if (n % 2 === side)
            Object.assign(task, { title: 'Changed', updatedAt, fieldAt: { title: updatedAt } });
        }
        return copy;
      });
      return () => mine && theirs && mergeOtherKeys(plan, mine, mergeDocuments(mine, theirs, agreed), theirs);
    },
  },
];
