import './goal-side.css';
import { addDays, daysBetween, monthDayOrYear, todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGoalMeasure } from '#goals/controls/goal-measure.ts';
import { renderMilestoneEditor } from '#goals/controls/milestone-editor.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { goalCategory, goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { hasNumberMeasure } from '#plan/goals/goal-measures.ts';
import { goalPace, paceLabels, timeLeftText } from '#plan/goals/goal-pace.ts';
import { goalOpenTasks, goalTrackingHabits } from '#plan/goals/goal-queries.ts';
import { pillarById, userPillarId } from '#plan/goals/pillars.ts';
import { habitDayState, isDoneState } from '#plan/habits/habit-rules.ts';
import { defaultListOfGoal } from '#plan/links/record-links.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { type NewItemOptions, openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { goalColour } from './goal-lines.ts';
import { clearSelection } from './page-state.ts';

const mostTasks = 8;

function head(store: PlanStore, goal: Goal): HTMLElement {
  const { data } = store;
  const { id, title, pillarId } = goal;
  const pillar = pillarById(data, userPillarId(data, pillarId));
  const edit = makeButton('mini-btn', () => openScreen('openGoalPopover', store, id, edit), 'Edit');
  const cross = makeButton('icon-btn', () => clearSelection(), '×');
  cross.ariaLabel = 'Close';
  return makeDiv(
    'goal-side-head',
    makeDiv(
      '',
      makeSpan(
        'goal-side-eyebrow',
        `${pillar?.name ?? 'No pillar'} · ${goalCategoryLabels[goalCategory(goal) ?? 'goal']}`,
      ),
      buildElement('h2', null, title),
    ),
    edit,
    cross,
  );
}

/** The target date and how the goal keeps up with it; nothing where neither can be told, or nothing is left to do. */
function pace(goal: Goal): HTMLElement | undefined {
  if (goalCategory(goal) === 'achieved') return undefined;
  const { targetDate } = goal;
  const { state } = goalPace(goal);
  const label = hasNumberMeasure(goal) && state !== 'none' && paceLabels[state];
  if (!targetDate && !label) return undefined;
  return makeDiv(
    'goal-side-pace',
    targetDate && `${monthDayOrYear(targetDate)} · ${timeLeftText(daysBetween(todayKey(), targetDate))}`,
    label && makeSpan(`goal-pace is-${state}`, label),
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
  return makeDiv('goal-side-row', makeButton('goal-side-name', open, `↻ ${habit.label}`), marks);
}

function tasks(store: PlanStore, goal: Goal): Child {
  const open = goalOpenTasks(store.data, goal);
  if (open.length === 0) return makeDiv('goal-side-none', 'No open tasks for this goal.');
  return sortedBy(open, ({ scheduledFor }) => scheduledFor ?? '~', compareKeys)
    .slice(0, mostTasks)
    .map(({ id, title, scheduledFor }) =>
      makeDiv(
        'goal-side-row',
        makeButton('goal-side-name', () => openScreen('openTaskWindow', store, id), title),
        makeSpan('goal-side-day', scheduledFor ? monthDayOrYear(scheduledFor) : 'No date'),
      ),
    );
}

function section(name: string, ...content: Child[]): HTMLElement {
  return buildElement('section', null, buildElement('h3', null, name), content);
}

/** The details of a goal: how far it has come, and what works towards it. */
export function renderGoalSideColumn(
  store: PlanStore,
  goal: Goal,
  { go }: Pick<ShellHooks, 'go'>,
): HTMLElement {
  const { data } = store;
  const { id, title, why, pillarId } = goal;
  const list = defaultListOfGoal(data, id);
  const habits = goalTrackingHabits(data, goal);
  const add = (label: string, options: Omit<NewItemOptions, 'toast'>) =>
    makeButton(
      'goal-add',
      () => openScreen('openNew', store, { ...options, toast: shellToast(store) }),
      label,
    );
  return buildElement(
    'aside',
    { class: 'goal-side', 'aria-label': title, style: { '--dot': goalColour(store, goal) } },
    head(store, goal),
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
  );
}
