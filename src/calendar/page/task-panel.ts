import './task-panel.css';
import { calendarCursorDay, calendarState } from '#calendar/calendar-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { nearPart, part, standingDiv } from '#foundation/ui/parts.ts';
import { derived, derivedOfEach } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isHiddenForPlace, tasksByDay } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

import { columnsOf } from './shown-days.ts';

const mostUndated = 15;

// How many rows fit into the window, and the height of a row before it is drawn, in pixels.
const rowsInSight = 12;
const usualRowPx = 56;

type Rows = readonly Task[];

const isUntimed = ({ scheduledStart }: Task) => !scheduledStart;

// A day's tasks are in another list once one of them has changed. So only that day is looked through again.
const openOfDays = derivedOfEach(
  (tasks: Rows) => tasks,
  (plan) => (tasks) =>
    tasks.filter((task) => task.status === 'open' && !isHiddenForPlace(plan, task, 'calendar')),
);

/** The open tasks of some days, or of no day, that are visible on the calendar. */
function openOn(plan: PlanDocument, ...days: readonly (DayKey | null)[]): Task[] {
  const byDay = tasksByDay(plan);
  const tasks = days.map((day) => byDay.get(day) ?? []);
  return openOfDays(plan, tasks).flat();
}

const overdueTasks = derived((plan, today: DayKey): Rows => {
  const past = [...tasksByDay(plan).keys()].filter((day) => day !== null && day < today);
  return openOn(plan, ...past.sort((a, b) => compareKeys(b ?? '', a ?? '')));
});

const undatedTasks = derived((plan): Rows => openOn(plan, null));

/** The untimed tasks of the shown days after today. */
function comingTasks(plan: PlanDocument): Task[] {
  const today = todayKey();
  const days = columnsOf(plan, calendarState().view, calendarCursorDay());
  return days.filter((day) => day > today).flatMap((day) => openOn(plan, day).filter(isUntimed));
}

/** Tasks below a heading. Their rows are only drawn when they come into view. */
interface Section {
  name: string;
  all: Rows;
  isInSight: boolean;
  /** Shown even without tasks, and its tasks don't mention their day. */
  isToday?: true;
  /** The maximum number of shown tasks. Without it, all are shown. */
  most?: number;
}

function renderSection(
  store: PlanStore,
  { name, all, isInSight, isToday, most }: Section,
): HTMLElement | undefined {
  const tasks = all.slice(0, most);
  if (tasks.length === 0 && !isToday) return undefined;
  const row = (task: Task) => renderTaskRow(store, task, { showWhere: true, showWhen: !isToday });
  const rows = nearPart(
    'rows',
    isInSight,
    () =>
      standingDiv(
        'task-rows',
        drawStretches(name, tasks, (some) => some.map(row)),
      ),
    () => buildElement('div', { style: { height: `${tasks.length * usualRowPx}px` } }),
  );
  const heading = buildElement('h3', null, name);
  // The rows stay in the same element when one of them goes. Otherwise the browser would have to lay out all of them
  // again.
  const section = standingDiv(
    'cal-tasks-part',
    tasks.length > 0 ? [heading, rows] : [heading, makeDiv('cal-tasks-none', 'None'), rows],
  );
  section.role = 'region';
  section.ariaLabel = name;
  return section;
}

/** The tasks beside the calendar, which can be dragged onto it. An event that is dropped here becomes a task. */
export function renderTaskPanel(store: PlanStore): HTMLElement {
  const { data } = store;
  const add = makeButton(
    'mini-btn',
    () =>
      openScreen('openNew', store, {
        kind: 'task',
        order: ['task', 'event', 'zone'],
        toast: shellToast(store),
      }),
    '+ Task',
  );
  add.title = 'Add a task';
  const hide = makeButton('mini-btn', () => store.updateSettings({ calendarTaskPanel: false }), 'Hide');
  const today = () => openOn(data, todayKey()).filter(isUntimed);
  const overdue = () => overdueTasks(data, todayKey());
  const isSecondInSight = () => computed(() => today().length < rowsInSight);
  const isRestInSight = () => computed(() => today().length + overdue().length < rowsInSight);
  return buildElement(
    'aside',
    {
      class: 'cal-tasks',
      'aria-label': 'Tasks',
      dataset: { eventDrop: computed(() => `list:${store.taskHome().id}`) },
    },
    makeDiv(
      'cal-tasks-in',
      makeDiv('cal-tasks-head wrap-row', buildElement('h2', null, 'Tasks'), add, hide),
      part('today', () =>
        renderSection(store, { name: 'Today', all: today(), isInSight: true, isToday: true }),
      ),
      part('overdue', () =>
        renderSection(store, { name: 'Overdue', all: overdue(), isInSight: isSecondInSight() }),
      ),
      part('coming', () => {
        const name = calendarState().view === 'week' ? 'This week' : 'Next days';
        return renderSection(store, { name, all: comingTasks(data), isInSight: isRestInSight() });
      }),
      part('undated', () =>
        renderSection(store, {
          name: 'No date',
          all: undatedTasks(data),
          isInSight: isRestInSight(),
          most: mostUndated,
        }),
      ),
    ),
  );
}
