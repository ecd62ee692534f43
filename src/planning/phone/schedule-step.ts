import './schedule-step.css';
import { autoScheduleDay } from '#calendar/auto-schedule-day.ts';
import { zoneHintRibbon } from '#calendar/zones/zone-hint-ribbon.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { needsTime } from '#plan/calendar/auto-schedule.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isHabitSkipped } from '#plan/habits/habit-marks.ts';
import { dayPlanOf } from '#plan/planning/suggestions.ts';
import { dayHabitPlanForView } from '#planning/day/day-habits.ts';
import { hasOwnTime, takeOffCalendar } from '#planning/day/day-times.ts';
import { keepScrolled } from '#planning/keep-scrolled.ts';
import { planningSteps } from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderDaySlots } from './day-slots.ts';
import { type Placeable, placeableChip, placeableHabit, placeableTask } from './placeable.ts';

/** The row of waiting items. It stays where it is scrolled to while items are picked and placed. */
function waitingRow(waiting: readonly Placeable[]): HTMLElement | undefined {
  if (waiting.length === 0) return undefined;
  const row = makeDiv(
    'schedule-waiting',
    waiting.map((item) => placeableChip(item)),
  );
  keepScrolled('waiting', row);
  return row;
}

/** The items without a time, and the buttons for scheduling them. */
function renderTray(
  store: PlanStore,
  day: DayKey,
  tasks: readonly Task[],
  waiting: readonly Placeable[],
  { toast }: ShellHooks,
): HTMLElement {
  const count = waiting.length;
  const autoSchedule = buildElement(
    'button',
    {
      class: 'mini-btn',
      type: 'button',
      disabled: !tasks.some((task) => needsTime(store.data, task)),
      onClick: () => autoScheduleDay(store, day, tasks, toast),
    },
    '✦ Auto-schedule',
  );
  return makeDiv(
    'schedule-tray',
    makeDiv(
      'schedule-head',
      buildElement('h3', null, count > 0 ? `Not scheduled yet · ${count}` : 'Everything has a time'),
      count > 0 && autoSchedule,
    ),
    waitingRow(waiting),
    makeDiv(
      'schedule-tip',
      planningSteps.value.pick ? 'Now tap a time.' : 'Tap an item, then a time. Or drag it.',
    ),
  );
}

/** The step that gives times to a day's tasks and habits. */
export function renderScheduleStep(
  store: PlanStore,
  hooks: ShellHooks,
  day: DayKey,
  config: PlanViewConfig,
): HTMLElement {
  const { data } = store;
  const tasks = dayPlanOf(data, config, day).day.filter(({ status }) => status === 'open');
  const habits = dayHabitPlanForView(data, config, day).day.filter(
    (habit) => !isHabitSkipped(data, habit.id, day),
  );
  const items = [...tasks.map(placeableTask), ...habits.map((habit) => placeableHabit(data, habit, day))];
  const waiting = items.filter(({ time }) => !time);
  const placed = items.filter(({ time }) => time);
  return makeDiv(
    'steps-body',
    buildElement('h2', null, 'Schedule your day'),
    renderTray(store, day, tasks, waiting, hooks),
    part('zone hint', () => zoneHintRibbon(store, day)),
    makeDiv(
      'schedule-head',
      buildElement('h3', null, 'Your day'),
      tasks.some((task) => hasOwnTime(data, task)) &&
        makeButton('mini-btn', () => takeOffCalendar(store, day, tasks), 'Remove from calendar'),
    ),
    renderDaySlots(store, day, placed),
  );
}
