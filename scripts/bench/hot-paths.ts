import type { PlanDocument } from '#store/model/plan-document.ts';

/** Something that a person waits for, however large their plan has become. */
export interface HotPath {
  name: string;
  /** The most that it may take, in times of one `JSON.stringify` of the large plan. */
  atMost: number;
  /** Makes ready on a copy of the large plan, and gives what is measured. */
  prepare(plan: PlanDocument): () => unknown;
}

export const hotPaths: readonly HotPath[] = [
  {
    name: 'Reading the text of a stored plan',
    atMost: 2,
    prepare(plan) {
      const text = JSON.stringify(plan);
      return () => JSON.parse(text);
    },
  },
];
