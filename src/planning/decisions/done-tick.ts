import { buildElement } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/task-marks.ts';
import { decideWithUndo } from './decide.ts';

/** Marks a task done, with the way back in a toast. */
export function doneTick(
  store: PlanStore,
  { id, title }: Pick<Task, 'id' | 'title'>,
  rerender: () => void,
): HTMLElement {
  return buildElement(
    'button',
    {
      class: 'tick',
      type: 'button',
      title: 'Mark done',
      'aria-label': `Mark ${title} done`,
      onClick: () => decideWithUndo(store, id, 'done', rerender),
    },
    makeTickMark(),
  );
}
