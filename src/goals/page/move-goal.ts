import { placeOfId, recordById } from '#foundation/records.ts';
import { currentDragItem, type DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop, sortableMove } from '#foundation/ui/drop-targets.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { type GoalCategory, goalCategory, goalsInSpace } from '#plan/goals/goal-categories.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A list of goals on the page, with the values that its goals share. */
export interface GoalPlace {
  category: GoalCategory;
  goals: readonly Goal[];
  /** The changes for a goal that is dropped between others, and for one that is dropped at the end. */
  fields?: Changes<Goal> | undefined;
  fieldsAtEnd?: Changes<Goal> | undefined;
}

const news: Readonly<Record<GoalCategory, string>> = {
  goal: 'Now an active goal',
  dream: 'Now a someday goal',
  achieved: 'Marked achieved',
};

/** Puts a goal into a list, before the one at `index`. Shows a toast if this changes the goal's category. */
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
  if (category === 'achieved') playSound('complete', store.data.settings);
  undoToast(store, news[category]);
}

/** The place that each list stands for. The boxes around the lists are included. */
const places = new WeakMap<Element, GoalPlace>();

function dropInto(list: Element, store: PlanStore, goalId: string, index?: number): void {
  const place = places.get(list);
  if (place) placeGoal(store, goalId, place, index ?? place.goals.length);
}

/** The number of rows that are probably visible when the page opens. */
export const likelyInSight = 12;

/** A list of goals in which goals can be dropped. Rows far outside the window aren't drawn. */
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

/** Whether a goal is already where it would be added to a category. Achieved goals are in the order of their days. */
function isAtEnd({ data }: PlanStore, goalId: string, category: GoalCategory): boolean {
  const goals = goalsInSpace(data, category);
  return category === 'achieved' ? placeOfId(goals, goalId) >= 0 : goals.at(-1)?.id === goalId;
}

/** Makes a box accept goals that are dropped outside its lists. */
export function bindGoalBox(box: HTMLElement, store: PlanStore, category: GoalCategory): HTMLElement {
  box.classList.add('goal-list');
  places.set(box, { category, goals: [] });
  bindDropTarget(box, {
    kind: 'vision',
    accepts: ({ id }, event) => !event.defaultPrevented && !isAtEnd(store, id, category),
    drop: ({ id }) => dropInto(box, store, id),
  });
  return box;
}

const keys = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];

/** The keys that move a goal, for `aria-keyshortcuts`. */
export const goalMoveKeys = keys.map((key) => `Alt+${key}`).join(' ');

/** Moves the focused goal by keys: within its list, or into the previous or next list. */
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
