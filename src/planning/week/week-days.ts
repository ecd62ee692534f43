import './week-days.css';
import { bindUntimedDrop } from '#calendar/grid/drop-on-day.ts';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { bindCellKeys } from '#calendar/page/cell-keys.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, longDateLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GoalDateMark } from '#plan/goals/milestones.ts';
import {
  type DayItem,
  eventDayItem,
  goalDayItem,
  goalMarksBetween,
  plannedTasksOf,
  shownEventsOf,
  taskDayItem,
  tasksDueOn,
  untimedItems,
} from '#plan/planning/day-items.ts';
import { plannerCalendarIds } from '#plan/planning/planner-prefs.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { dayChip, renderDayMarks } from './day-chips.ts';
import type { WeekLayout } from './week-layout.ts';

/** The days of a planned week. */
interface PlannedWeek {
  readonly store: PlanStore;
  readonly days: readonly DayKey[];
  readonly hooks: ShellHooks;
}

const marksOf = ({ store, days }: PlannedWeek): readonly GoalDateMark[] =>
  goalMarksBetween(store.data, days[0] ?? '', days.at(-1) ?? '');

function dayClass(name: string, day: DayKey): string {
  const today = todayKey();
  return `${name}${day === today ? ' is-today' : ''}${day < today ? ' is-past' : ''}`;
}

const dayHead = (day: DayKey) => [
  makeSpan('plan-day-name', dayNameShort(day)),
  makeSpan('plan-day-number', dayNumber(day)),
];

function addOnDay({ store, hooks }: PlannedWeek, day: DayKey): HTMLElement {
  const button = makeButton(
    'plan-day-add',
    () =>
      openScreen('openNew', store, {
        kind: 'task',
        order: ['task', 'event', 'note', 'habit'],
        day,
        toast: hooks.toast,
      }),
    '+ Add',
  );
  button.setAttribute('aria-label', `Add on ${longDateLabel(day)}`);
  return button;
}

const usualChipPx = 32;

/** The items of a day as chips. There may be hundreds, so only those in sight are drawn. */
const dayChips = (store: PlanStore, name: string, items: readonly DayItem[]) =>
  drawStretches(name, items, (some) => some.map((item) => dayChip(store, item)), usualChipPx);

function drawDayBox(week: PlannedWeek, day: DayKey): HTMLElement {
  const { store } = week;
  const { data } = store;
  const events = shownEventsOf(data, day).map((event) => eventDayItem(data, event));
  const marks = marksOf(week).filter((mark) => mark.day === day);
  const box = makeGroup(
    dayClass('plan-day', day),
    longDateLabel(day),
    makeDiv('plan-day-head', dayHead(day), addOnDay(week, day)),
    events.filter(({ allDay }) => allDay).map((item) => dayChip(store, item)),
    renderDayMarks(store, day, marks),
    dayChips(store, 'tasks', plannedTasksOf(data, day).map(taskDayItem)),
    events.filter(({ allDay }) => !allDay).map((item) => dayChip(store, item)),
  );
  box.dataset.date = day;
  bindDropTarget(box, {
    kind: 'task',
    accepts: ({ id }) => {
      const task = recordById(store.data.tasks, id);
      return task?.status === 'open' && task.scheduledFor !== day;
    },
    drop: ({ id }) => store.moveToDay([id], day),
  });
  return box;
}

const onWeekday = (day: DayKey, item: DayItem, says = '') => ({
  ...item,
  text: `${dayNameShort(day)} · ${says}${item.text}`,
});

/** The goal dates and deadlines of a week. */
function datesOfWeek(plan: PlanDocument, week: PlannedWeek): DayItem[] {
  return [
    ...marksOf(week).map((mark) => onWeekday(mark.day, goalDayItem(mark))),
    ...week.days.flatMap((day) =>
      tasksDueOn(plan, day).map((task) => onWeekday(day, { ...taskDayItem(task), kind: 'due' }, 'Due: ')),
    ),
  ];
}

function drawDatesBox(week: PlannedWeek): HTMLElement {
  const { store } = week;
  const dates = datesOfWeek(store.data, week);
  return makeGroup(
    'plan-day is-dates',
    'Goals and deadlines',
    makeDiv('plan-day-head', makeSpan('plan-day-name', 'Goals and deadlines')),
    dates.length > 0
      ? dates.map((item) => dayChip(store, item))
      : buildElement('p', { class: 'plan-day-none' }, 'None this week'),
  );
}

function drawDayCell(week: PlannedWeek, day: DayKey): HTMLElement {
  const { store } = week;
  const cell = buildElement(
    'div',
    {
      class: dayClass('plan-day-cell', day),
      title: 'Drop a task here for this day, no time',
      role: 'group',
      'aria-label': longDateLabel(day),
    },
    makeDiv('plan-day-head', dayHead(day)),
    renderDayMarks(
      store,
      day,
      marksOf(week).filter((mark) => mark.day === day),
    ),
    // Items without a time, which the hours below can't show.
    dayChips(store, 'untimed', untimedItems(store.data, day)),
  );
  cell.dataset.date = day;
  bindUntimedDrop(store, cell, day);
  return cell;
}

function drawHours({ store, days }: PlannedWeek): HTMLElement {
  const habits = store.data.settings.weekPlanHabits;
  const sources = plannerCalendarIds(store.data);
  return renderTimeGrid(store, days[0] ?? todayKey(), {
    days,
    heads: false,
    foot: false,
    withTasks: true,
    habits: habits === 'pinned' || habits === 'all' ? habits : 'none',
    place: 'week',
    row: 34,
    startHour: 6,
    endHour: 22,
    ...(sources && { sources }),
  });
}

/** The days of a week, in the chosen layout. Tasks are planned by dropping them on a day. */
export function renderWeekDays(
  layout: WeekLayout,
  store: PlanStore,
  days: readonly DayKey[],
  hooks: ShellHooks,
): HTMLElement {
  const week = { store, days, hooks };
  const bindKeys = (cells: HTMLElement, columns: number) =>
    bindCellKeys(cells, columns, ({ kind, id }, day) => {
      if (kind === 'task' && day) store.moveToDay([id], day);
    });
  if (layout === 'column') {
    const cells = makeDiv(
      'plan-day-cells',
      makeDiv('plan-day-corner'),
      days.map((day) => part(`cell ${day}`, () => drawDayCell(week, day))),
    );
    bindKeys(cells, days.length + 1);
    return makeDiv('plan-hours', cells, drawHours(week));
  }
  const boxes = makeDiv(
    `plan-days is-${layout}`,
    days.map((day) => part(day, () => drawDayBox(week, day))),
    layout === 'grid' && part('dates', () => drawDatesBox(week)),
  );
  bindKeys(boxes, layout === 'grid' ? 4 : 1);
  return boxes;
}
