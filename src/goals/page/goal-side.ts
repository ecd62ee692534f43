import './goal-side.css';
import { addDays, daysBetween, monthDayOrYear, todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { isNarrowPage } from '#foundation/ui/screen-mode.ts';
import { renderGoalMeasure } from '#goals/controls/goal-measure.ts';
import { renderMilestoneEditor } from '#goals/controls/milestone-editor.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { goalCategory, goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { hasNumberMeasure } from '#plan/goals/goal-measures.ts';
import { goalPace, paceLabels, timeLeftText } from '#plan/goals/goal-pace.ts';
import { goalOpenTasks, goalTrackingHabits } from '#plan/goals/goal-queries.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillarId } from '#plan/goals/pillars.ts';
import { habitDayState, isDoneState } from '#plan/habits/habit-rules.ts';
import { defaultListOfGoal } from '#plan/links/record-links.ts';
import { isSecludedItem, ownListIds } from '#plan/lists/lists-on-pages.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { type NewItemOptions, openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { clearSelection, selectedGoalId } from './page-state.ts';

const mostTasks = 8;

/** The pillar and the stage of a goal. */
function kindText({ data }: PlanStore, goal: Goal): string {
  const pillar = pillarById(data, userPillarId(data, goal.pillarId));
  return `${pillar?.name ?? 'No pillar'} · ${goalCategoryLabels[goalCategory(goal) ?? 'goal']}`;
}

/** Whether a goal is on track. Undefined if that can't be told. */
export function paceLabel(goal: Goal): HTMLElement | undefined {
  const { state } = goalPace(goal);
  const isKnown = hasNumberMeasure(goal) && state !== 'none';
  return isKnown ? makeSpan(`goal-pace is-${state}`, paceLabels[state]) : undefined;
}

/** The target date of a goal and whether it is on track. Undefined if neither is known, or if the goal is achieved. */
function pace(goal: Goal): HTMLElement | undefined {
  const { targetDate } = goal;
  const label = paceLabel(goal);
  if (goalCategory(goal) === 'achieved' || !(targetDate || label)) return undefined;
  return makeDiv(
    'goal-side-pace',
    targetDate && `${monthDayOrYear(targetDate)} · ${timeLeftText(daysBetween(todayKey(), targetDate))}`,
    label,
  );
}

function head(store: PlanStore, goal: Goal): HTMLElement {
  const edit = makeButton('mini-btn', () => openScreen('openGoalPopover', store, goal.id, edit), 'Edit');
  const cross = makeButton('icon-btn', clearSelection, '×');
  cross.ariaLabel = 'Close';
  return makeDiv(
    'goal-side-head',
    makeDiv('', makeSpan('goal-side-eyebrow', kindText(store, goal)), buildElement('h2', null, goal.title)),
    edit,
    cross,
  );
}

function habitRow(store: PlanStore, habit: Habit): HTMLElement {
  const today = todayKey();
  const days = [6, 5, 4, 3, 2, 1, 0].map((ago) =>
    isDoneState(habitDayState(store.data, habit, addDays(today, -ago))),
  );
  const marks = buildElement(
    'span',
    {
      class: 'goal-week',
      role: 'img',
      'aria-label': `${days.filter(Boolean).length} of the last 7 days`,
    },
    days.map((isDone) => makeSpan(isDone ? 'is-done' : '')),
  );
  const open = () => openScreen('openHabitWindow', store, habit.id);
  return makeDiv('goal-side-row', makeButton('goal-side-name', open, makeSign('', '↻ '), habit.label), marks);
}

function tasks(store: PlanStore, goal: Goal): Child {
  const { data } = store;
  const open = goalOpenTasks(data, goal);
  if (open.length === 0) return makeDiv('goal-side-none', 'No open tasks for this goal.');
  const own = ownListIds(data, goal.id);
  const named = open.filter((task) => !isSecludedItem(data, { task }, own));
  if (named.length === 0)
    return makeDiv('goal-side-none', `${plural(open.length, 'task')} on a secluded list`);
  const rows = sortedBy(named, ({ scheduledFor }) => scheduledFor ?? '~', compareKeys)
    .slice(0, mostTasks)
    .map(({ id, title, scheduledFor }) =>
      makeDiv(
        'goal-side-row',
        makeButton('goal-side-name', () => openScreen('openTaskWindow', store, id), title),
        makeSpan('goal-side-day', scheduledFor ? monthDayOrYear(scheduledFor) : 'No date'),
      ),
    );
  const more = open.length - rows.length;
  return [rows, more > 0 && makeDiv('goal-side-none', `and ${more} more`)];
}

function section(name: string, ...content: Child[]): HTMLElement {
  return buildElement('section', null, buildElement('h3', null, name), content);
}

/** The progress of a goal, with its milestones, habits and tasks. */
function details(store: PlanStore, goal: Goal, { go }: Pick<ShellHooks, 'go'>): Child[] {
  const { data } = store;
  const { id, why, pillarId } = goal;
  const list = defaultListOfGoal(data, id);
  const own = ownListIds(data, id);
  const habits = goalTrackingHabits(data, goal).filter((habit) => !isSecludedItem(data, { habit }, own));
  const add = (label: string, options: Omit<NewItemOptions, 'toast'>) =>
    makeButton(
      'add-btn',
      () => openScreen('openNew', store, { ...options, toast: shellToast(store) }),
      label,
    );
  return [
    why && buildElement('p', { class: 'goal-side-why' }, `Why: ${why}`),
    renderGoalMeasure(goal, { store }),
    pace(goal),
    section('Milestones', renderMilestoneEditor(store, id)),
    section(
      'Habits',
      habits.length > 0
        ? habits.map((habit) => habitRow(store, habit))
        : makeDiv('goal-side-none', 'No habits serve this goal yet.'),
    ),
    section('Tasks', tasks(store, goal)),
    makeDiv(
      'goal-side-adds',
      list && add('+ Task', { kind: 'task', board: { kind: 'list', id: list.id }, goalId: id }),
      add('+ Habit', { kind: 'habit', order: ['habit'], goalId: id, ...(pillarId && { pillarId }) }),
    ),
    makeButton('goal-side-open', () => go('goal', id), 'Open full goal page →'),
  ];
}

/** The colour of a goal on this page, which is that of its pillar. */
export function goalColour({ data }: PlanStore, { pillarId }: Pick<Goal, 'pillarId'>): string {
  return pillarColor(data, pillarById(data, pillarId));
}

/** The details of a goal in a column beside the list. */
export function renderGoalSideColumn(
  store: PlanStore,
  goal: Goal,
  hooks: Pick<ShellHooks, 'go'>,
): HTMLElement {
  return buildElement(
    'aside',
    { class: 'goal-side', 'aria-label': goal.title, style: { '--dot': goalColour(store, goal) } },
    head(store, goal),
    details(store, goal, hooks),
  );
}

/** Shows the details of a goal in the side column. Where that stands below the list, the page scrolls to it. */
export function showGoalDetails(id: string): void {
  selectedGoalId.value = id;
  if (!isNarrowPage()) return;
  drawNow();
  // Rows that were drawn later would push the details out of sight again.
  drawWaiting((waiting) => waiting.matches('.goal-line'));
  // After the focus has been given back to the row, which scrolls to it.
  queueMicrotask(() => document.querySelector('.goal-side')?.scrollIntoView());
}
