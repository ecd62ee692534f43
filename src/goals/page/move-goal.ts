import { recordById } from '#foundation/records.ts';
import { currentDragItem, type DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop, sortableMove } from '#foundation/ui/drop-targets.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { celebrate } from '#goals/controls/reach-goal.ts';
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
  if (wasCategory === category) return;
  if (category === 'achieved') celebrate(store);
  undoToast(store, news[category]);
}

/** What goals have in common in each list of the page, and on what is around the lists. */
const places = new WeakMap<Element, GoalPlace>();

function dropInto(list: Element, store: PlanStore, goalId: string, index?: number): void {
  const place = places.get(list);
  if (place) placeGoal(store, goalId, place, index ?? place.goals.length);
}

/** So many lines may be seen as the page opens. */
export const likelyInSight = 12;

/** Goals in lines, between which others can be dropped. Those that nobody comes near are not drawn. */
export function renderGoalList(
  store: PlanStore,
  place: GoalPlace,
  renderLine: (store: PlanStore, goal: Goal) => HTMLElement,
  none: string,
  isInSight = true,
): HTMLElement {
  const lines = place.goals.map((goal, index) =>
    nearPart(
      goal.id,
      isInSight && index < likelyInSight,
      () => renderLine(store, goal),
      () => makeDiv('goal-line'),
    ),
  );
  const list = standingDiv('goal-list', lines.length > 0 ? lines : [makeDiv('goals-none', none)], (element) =>
    bindSortableDrop(element, '.goal-line', {
      kind: 'vision',
      drop: ({ id }, index) => dropInto(element, store, id, index),
    }),
  );
  places.set(list, place);
  return list;
}

/** Lets goals be dropped on a box, wherever no list in it takes them. */
export function bindGoalBox(box: HTMLElement, store: PlanStore, category: GoalCategory): HTMLElement {
  box.classList.add('goal-list');
  places.set(box, { category, goals: [] });
  bindDropTarget(box, {
    kind: 'vision',
    accepts: (_item, event) => !event.defaultPrevented,
    drop: ({ id }) => dropInto(box, store, id),
  });
  return box;
}

const keys = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];

/** The keys that move a goal, for those who are told of them. */
export const goalMoveKeys = keys.map((key) => `Alt+${key}`).join(' ');

/** Moves the goal that has the focus by keys: within its list, or on to the list before or after it. */
export function bindGoalKeys(page: HTMLElement, store: PlanStore): void {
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
      if (!next) return;
      dropInto(next, store, id);
      sayAloud(() => document.activeElement?.closest('.goal-line')?.closest('section')?.ariaLabel);
    }
  });
}
