import './task-panel.css';
import { calendarState } from '#calendar/calendar-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/late-rows.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

const mostUndated = 15;

interface PanelSection {
  name: string;
  tasks: readonly Task[];
  /** Its rows tell their day. */
  showDay: boolean;
}

/** The tasks that wait to be put on the days that the calendar shows. */
function panelSections(store: PlanStore, days: readonly DayKey[]): PanelSection[] {
  const today = todayKey();
  const tasks = openTasks(store.data, 'calendar');
  const byDay = (a: Task, b: Task) => compareKeys(a.scheduledFor ?? '', b.scheduledFor ?? '');
  const on = (test: (day: DayKey, task: Task) => boolean) =>
    tasks.filter((task) => task.scheduledFor && test(task.scheduledFor, task));
  const coming = new Set(days.filter((day) => day > today));
  const isUntimed = ({ scheduledStart }: Task) => !scheduledStart;
  return [
    { name: 'Today', tasks: on((day, task) => day === today && isUntimed(task)), showDay: false },
    { name: 'Overdue', tasks: on((day) => day < today).sort((a, b) => byDay(b, a)), showDay: true },
    {
      name: calendarState().view === 'week' ? 'This week' : 'Next days',
      tasks: on((day, task) => coming.has(day) && isUntimed(task)).sort(byDay),
      showDay: true,
    },
    {
      name: 'No date',
      tasks: tasks.filter((task) => !task.scheduledFor).slice(0, mostUndated),
      showDay: true,
    },
  ];
}

/** The tasks beside the calendar, to be dragged onto it. An event that is dropped here becomes a task. */
export function renderTaskPanel(
  store: PlanStore,
  rerender: () => void,
  days: readonly DayKey[],
): HTMLElement {
  const add = makeButton(
    'mini-btn',
    () =>
      openScreen('openNew', store, { kind: 'task', order: ['task', 'event', 'zone'], rerender, toast() {} }),
    '+ Task',
  );
  add.title = 'Add a task';
  const hide = makeButton(
    'mini-btn',
    () => {
      store.updateSettings({ calendarTaskPanel: false });
      rerender();
    },
    'Hide',
  );
  const row = (showWhen: boolean) => (task: Task) =>
    renderTaskRow(store, task, { onChange: rerender, showWhere: true, showWhen });
  return buildElement(
    'aside',
    { class: 'cal-tasks', 'aria-label': 'Tasks', dataset: { eventDrop: `list:${store.taskHome().id}` } },
    makeDiv('cal-tasks-head', buildElement('h2', null, 'Tasks'), add, hide),
    panelSections(store, days).map(
      ({ name, tasks, showDay }) =>
        (tasks.length > 0 || name === 'Today') &&
        buildElement(
          'section',
          { class: 'cal-tasks-part', 'aria-label': name },
          buildElement('h3', null, name, tasks.length > 0 && makeSpan('cal-tasks-count', tasks.length)),
          tasks.length === 0 && makeDiv('cal-tasks-none', 'None'),
          makeDiv(
            'task-rows',
            drawStretches(name, tasks, (some) => some.map(row(showDay))),
          ),
        ),
    ),
  );
}
