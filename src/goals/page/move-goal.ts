import { recordById } from '#foundation/records.ts';
import { currentDragItem, type DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop, sortableMove } from '#foundation/ui/drop-targets.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { type GoalCategory, goalCategory } from '#plan/goals/goal-categories.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Where goals stand together on the page, and what they have in common there. */
export interface GoalPlace {
  category: GoalCategory;
  goals: readonly Goal[];
  /** What makes a goal one of them: put between others, or at the end. */
  fields?: Changes<Goal> | undefined;
  fieldsAtEnd?: Changes<Goal> | undefined;
}

const news: Readonly<Record<GoalCategory, string>> = {
  goal: 'Now an active goal',
  dream: 'Now a someday goal',
  achieved: 'Marked achieved',
};

/** Puts a goal among others, before the one at `index`, and tells when that made something else of it. */
export function placeGoal(
  store: PlanStore,
  goalId: string,
  { category, goals, fields, fieldsAtEnd = fields }: GoalPlace,
  index: number,
  redraw: () => void,
): void {
  const goal = recordById(store.data.goals, goalId);
  if (!goal) return;
  const before = goals[index];
  const changes = before ? fields : fieldsAtEnd;
  const wasCategory = goalCategory(goal);
  if (changes) {
    store.batch('Moved the goal', () => {
      store.moveGoal(goalId, category, before?.id);
      store.updateGoal(goalId, changes);
    });
  } else store.moveGoal(goalId, category, before?.id);
  redraw();
  if (wasCategory === category) return;
  if (category === 'achieved') playSound('complete', store.data.settings);
  undoToast(store, news[category], redraw);
}

/** The lists of goals on the page, with what puts a goal at the end of them. */
const lists = new WeakMap<Element, (goalId: string) => void>();

/** Lets goals be dropped between those of a list. */
export function bindGoalList(
  list: HTMLElement,
  store: PlanStore,
  place: GoalPlace,
  redraw: () => void,
): HTMLElement {
  const drop = (id: string, index: number) => placeGoal(store, id, place, index, redraw);
  list.classList.add('goal-list');
  lists.set(list, (id) => drop(id, place.goals.length));
  bindSortableDrop(list, '.goal-line', { kind: 'vision', drop: ({ id }, index) => drop(id, index) });
  return list;
}

/** Lets goals be dropped on something that has no order, or on what is around their lists. */
export function bindGoalBox(
  box: HTMLElement,
  store: PlanStore,
  category: GoalCategory,
  redraw: () => void,
): HTMLElement {
  const drop = (id: string) => placeGoal(store, id, { category, goals: [] }, 0, redraw);
  box.classList.add('goal-list');
  lists.set(box, drop);
  bindDropTarget(box, {
    kind: 'vision',
    // A list in it may have taken it.
    accepts: (_item, event) => !event.defaultPrevented,
    drop: ({ id }) => drop(id),
  });
  return box;
}

const keys = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];

/** The keys that move a goal, for those who are told of them. */
export const goalMoveKeys = keys.map((key) => `Alt+${key}`).join(' ');

/** Moves the goal that has the focus by keys: within its list, or on to the list before or after it. */
export function bindGoalKeys(page: HTMLElement): void {
  page.addEventListener('keydown', (event) => {
    const row = event.target instanceof Element && event.target.closest<HTMLElement>('.goal-line');
    if (!event.altKey || !keys.includes(event.key) || !row || currentDragItem()) return;
    event.preventDefault();
    const id = row.dataset.record?.slice('vision:'.length) ?? '';
    const item: DragItem = { kind: 'vision', id };
    if (event.key === 'ArrowUp') sortableMove(row, item, 'up')?.();
    else if (event.key === 'ArrowDown') sortableMove(row, item, 'down')?.();
    else {
      const all = [...page.querySelectorAll('.goal-list')].filter(
        (list) => !list.querySelector('.goal-list'),
      );
      const at = all.findIndex((list) => list.contains(row));
      const next = all[event.key === 'ArrowLeft' ? at - 1 : at + 1];
      if (next) lists.get(next)?.(id);
    }
  });
}
