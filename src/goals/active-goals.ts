import './active-goals.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, isToday, shortDateLabel, todayKey, yearIfFar } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { goalOpenTasks } from '#plan/goals/goal-queries.ts';
import { nextMilestone } from '#plan/goals/milestones.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { defaultListOfGoal } from '#plan/links/record-links.ts';
import { shownInPlaces } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';

const mostTasks = 5;

/** How a planner shows the active goals. */
export interface ActiveGoalsOptions {
  /** The day that is being planned. */
  day: DayKey;
  /** Draws an open task that has no date yet. */
  taskRow: (task: Task) => HTMLElement;
}

/** The next planned task of a goal, with its day. */
function nextScheduled(tasks: readonly Task[]): { task: Task; day: DayKey } | undefined {
  const today = todayKey();
  const ahead = tasks.flatMap((task) =>
    task.scheduledFor && task.scheduledFor >= today ? { task, day: task.scheduledFor } : [],
  );
  return sortedBy(ahead, ({ day }) => day, compareKeys)[0];
}

/** Today, Mon, or Jan 5 from a week from now on */
function dayText(day: DayKey): string {
  if (isToday(day)) return 'Today';
  return day < addDays(todayKey(), 7) ? dayNameShort(day) : shortDateLabel(day) + yearIfFar(day);
}

function renderGoal(store: PlanStore, goal: Goal, options: ActiveGoalsOptions): HTMLElement {
  const { data } = store;
  const { id, title } = goal;
  const { day, taskRow } = options;

  const name = makeButton('active-goal-name', () => openScreen('openGoalPopover', store, id, name), title);
  const open = goalOpenTasks(data, goal);
  const tasks = open.filter(shownInPlaces(data, 'today'));
  const waiting = tasks.filter(({ scheduledFor, reviewOff }) => !scheduledFor && !reviewOff);
  const milestone = nextMilestone(goal);
  const next = nextScheduled(tasks);
  const list = defaultListOfGoal(data, id);
  const addTask = () =>
    openScreen('openNew', store, {
      kind: 'task',
      order: ['task', 'event', 'note', 'habit'],
      board: list && { kind: 'list', id: list.id },
      goalId: id,
      day,
      toast: shellToast(store),
    });
  return buildElement(
    'section',
    { class: 'active-goal', 'aria-label': title, dataset: { record: `goal:${id}` } },
    makeDiv(
      'active-goal-head',
      buildElement('span', {
        class: 'pillar-dot',
        style: { '--dot': pillarColor(data, pillarById(data, goal.pillarId)) },
      }),
      name,
    ),
    milestone &&
      makeDiv(
        'active-goal-fact',
        makeSpan('', `Next milestone: ${milestone.title}`),
        priorityPinToggle(milestone.pinned, () =>
          store.setMilestonePinned(id, milestone.id, !milestone.pinned),
        ),
      ),
    next && makeDiv('active-goal-fact', `Next scheduled: ${next.task.title} · ${dayText(next.day)}`),
    open.length === 0 && makeDiv('active-goal-fact', 'No tasks yet'),
    waiting.slice(0, mostTasks).map(taskRow),
    waiting.length > mostTasks && makeDiv('active-goal-fact', `and ${waiting.length - mostTasks} more`),
    list && makeButton('active-goal-add', addTask, '+ Task for this goal'),
  );
}

/** The active goals, each with its next milestone, its next task, and tasks that could be planned. */
export function renderActiveGoalsList(store: PlanStore, options: ActiveGoalsOptions): HTMLElement {
  const goals = activeGoals(store.data);
  return makeDiv(
    'active-goals',
    goals.length > 0
      ? goals.map((goal) => renderGoal(store, goal, options))
      : makeDiv('active-goals-none', 'No active goals'),
  );
}
