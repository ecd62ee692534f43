import './tasks-step.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { ownSignal, part } from '#foundation/ui/parts.ts';
import { tabStrip } from '#foundation/ui/tab-strip.ts';
import { renderActiveGoalsList } from '#goals/active-goals.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { cleanupCandidates } from '#plan/planning/clean-up.ts';
import { longDayWord } from '#plan/planning/day-words.ts';
import { type DayPlanTab, dayPlanTabLabel, plannerTabShown } from '#plan/planning/planner-prefs.ts';
import { dayPlanOf } from '#plan/planning/suggestions.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { dayAddBar } from '#planning/day/day-add-bar.ts';
import { dayHabitPlanForView, renderHabitRows, renderSuggestedHabits } from '#planning/day/day-habits.ts';
import { changePlanningSteps, planningSteps } from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { renderPlannedRow, renderSourceRow } from './step-task.ts';

const mostRows = 20;

/** A source of tasks for the day, which is shown as a tab. */
interface Source {
  readonly id: DayPlanTab;
  readonly count: number;
  readonly draw: () => Child;
}

/** The planned day. `days` are all days of the plan, if several are planned one by one. */
interface PlannedDays {
  readonly day: DayKey;
  readonly config: PlanViewConfig;
  readonly days?: readonly DayKey[];
}

/** All sources, in the order of their tabs. */
function sourcesFor(
  store: PlanStore,
  hooks: ShellHooks,
  { day, config, days = [day] }: PlannedDays,
): Source[] {
  const { data } = store;
  const { go } = hooks;
  const { notNow } = planningSteps.value;
  const isOffered = ({ id }: Task) => !notNow.has(id);

  const left = isToday(day)
    ? []
    : tasksOfDay(data, todayKey()).filter((task) => task.status === 'open' && isOffered(task));
  const leftOnes = new Set(left);
  const isPlanned = ({ scheduledFor }: Task) => !!scheduledFor && days.includes(scheduledFor);
  const isNew = ({ task }: { task: Task }) => isOffered(task) && !leftOnes.has(task) && !isPlanned(task);
  const plan = dayPlanOf(data, config, day);
  const suggested = plan.suggested.filter(isNew);
  const overdue = plan.overdue.filter(isNew);
  const cleanup = cleanupCandidates(data).filter(isNew);
  const habits = dayHabitPlanForView(data, config, day);

  const row = (task: Task, more: { why?: string; mayWait?: boolean } = {}) =>
    renderSourceRow(store, task, day, more);
  const list = <Item>(items: readonly Item[], draw: (item: Item) => HTMLElement) =>
    makeDiv('steps-tasks', items.slice(0, mostRows).map(draw));
  return [
    {
      id: 'left',
      count: left.length,
      draw: () => list(left, (task) => row(task, { mayWait: true })),
    },
    {
      id: 'suggested',
      count: suggested.length,
      draw: () => list(suggested, ({ task }) => row(task, { mayWait: true })),
    },
    {
      id: 'overdue',
      count: overdue.length,
      draw: () => list(overdue, ({ task, why }) => row(task, { why })),
    },
    {
      id: 'cleanup',
      count: cleanup.length,
      draw: () => [
        list(cleanup, ({ task }) => row(task)),
        makeButton('mini-btn', () => go('reviewnow'), 'Clean up tasks'),
      ],
    },
    {
      id: 'goals',
      count: activeGoals(data).length,
      draw: () => renderActiveGoalsList(store, { day, taskRow: (task) => row(task) }),
    },
    {
      id: 'habits',
      count: habits.day.length + habits.suggested.length,
      draw: () => [
        renderHabitRows(store, habits.day, day),
        habits.suggested.length > 0 && [
          buildElement('h3', null, 'Suggested'),
          renderSuggestedHabits(store, habits.suggested, day),
        ],
      ],
    },
  ];
}

/** The tabs with tasks, goals and habits that could be planned for the day. */
function renderSources(store: PlanStore, hooks: ShellHooks, planned: PlannedDays): HTMLElement | undefined {
  const all = sourcesFor(store, hooks, planned).filter(({ id }) => plannerTabShown(store.data, id));
  const first = ownSignal('first', all.find(({ count }) => count > 0)?.id).value;
  const chosen = planningSteps.value.tab ?? first;
  // The open tab stays when its last task was taken. Another one would put its own tasks under the finger.
  const sources = all.filter(({ id, count }) => count > 0 || id === chosen);
  const open = sources.find(({ id }) => id === chosen) ?? sources[0];
  if (!open) return undefined;
  const tabs = sources.map(({ id, count }) => ({
    name: dayPlanTabLabel(id),
    count,
    isOn: id === open.id,
    choose() {
      changePlanningSteps({ tab: id, whenFor: undefined });
    },
  }));
  const panel = makeDiv(
    'steps-panel',
    open.count > 0 ? open.draw() : makeDiv('steps-none', 'Nothing left here'),
  );
  panel.role = 'tabpanel';
  panel.ariaLabel = dayPlanTabLabel(open.id);
  return makeDiv('steps-sources', tabStrip(tabs), panel);
}

/** Pinned tasks come first, then tasks with a time, in order of time. */
function inOrderOfPlan(a: Task, b: Task): number {
  const time = ({ scheduledStart }: Task) => scheduledStart || '~';
  return Number(b.starred ?? false) - Number(a.starred ?? false) || compareKeys(time(a), time(b));
}

function renderPlan(store: PlanStore, day: DayKey, config: PlanViewConfig): HTMLElement {
  const tasks = dayPlanOf(store.data, config, day).day.filter(({ status }) => status === 'open');
  const title = `Planned for ${longDayWord(day)}`;
  return buildElement(
    'section',
    { class: 'steps-plan', 'aria-label': title },
    buildElement('h2', null, title),
    dayAddBar(store, day),
    makeDiv(
      'steps-tasks',
      drawStretches('planned', tasks.sort(inOrderOfPlan), (some) =>
        some.map((task) => renderPlannedRow(store, task, day)),
      ),
    ),
  );
}

/** The step that chooses the tasks of a day. */
export function renderTasksStep(store: PlanStore, hooks: ShellHooks, planned: PlannedDays): HTMLElement {
  const { day, config } = planned;
  return makeDiv(
    'steps-body',
    part(`sources ${day}`, () => renderSources(store, hooks, planned)),
    part(`plan ${day}`, () => renderPlan(store, day, config)),
  );
}
