import './week-days.css';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { bindCellKeys } from '#calendar/page/cell-keys.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, longDateLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GoalDateMark } from '#plan/goals/milestones.ts';
import {
  type DayItem,
  dayItemsByTime,
  dayMarks,
  eventDayItem,
  goalDayItem,
  goalMarksBetween,
  shownEventsOf,
  taskDayItem,
  tasksDueOn,
  untimedItems,
} from '#plan/planning/day-items.ts';
import { plannerCalendarIds } from '#plan/planning/planner-prefs.ts';
import { decideWithUndo } from '#planning/decisions/decide.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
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

/** Moves a task to a day, and keeps its time. */
function moveToDay({ store }: PlannedWeek, taskId: string, day: DayKey): void {
  decideWithUndo(store, taskId, 'date', { date: day });
}

// A day with more items than this would push the rest of the week out of sight, so only the first ones are shown.
const mostOfDay = 15;
const firstOfFullDay = 10;
const usualChipPx = 32;

/** The full day whose items are all shown. */
const unfoldedDay = new Signal<DayKey | undefined>(undefined);

const chipsOf =
  (store: PlanStore) =>
  (items: readonly DayItem[]): HTMLElement[] =>
    items.map((item) => dayChip(store, item));

/** The items of a day. On a full day, these are the first few, with a button that shows the others. */
function renderItems(store: PlanStore, day: DayKey, items: readonly DayItem[]): HTMLElement[] {
  const chips = chipsOf(store);
  if (items.length <= mostOfDay) return chips(items);
  if (computed(() => unfoldedDay.value === day)) return drawStretches('by time', items, chips, usualChipPx);
  const unfold = () => {
    unfoldedDay.value = day;
  };
  const more = makeButton('plan-day-add', unfold, `See ${items.length - firstOfFullDay} more`);
  return [...chips(items.slice(0, firstOfFullDay)), more];
}

function drawDayBox(week: PlannedWeek, day: DayKey): HTMLElement {
  const { store } = week;
  const { data } = store;
  const lasting = shownEventsOf(data, day)
    .map((event) => eventDayItem(data, event))
    .filter(({ allDay, pinned }) => allDay && !pinned);
  const marks = marksOf(week).filter((mark) => mark.day === day);
  const chips = chipsOf(store);
  const box = makeGroup(
    dayClass('plan-day', day),
    longDateLabel(day),
    makeDiv('plan-day-head', dayHead(day), addOnDay(week, day)),
    chips(lasting),
    chips(dayMarks(data, day, marks)),
    renderItems(store, day, dayItemsByTime(data, day)),
  );
  box.dataset.date = day;
  bindDropTarget(box, {
    kind: 'task',
    accepts: ({ id }) => recordById(store.data.tasks, id)?.scheduledFor !== day,
    drop: ({ id }) => moveToDay(week, id, day),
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
    renderItems(store, day, untimedItems(store.data, day)),
  );
  bindDropTarget(cell, { kind: 'task', drop: ({ id }) => planTask(store, id, day, null) });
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
  if (layout === 'column') {
    return makeDiv(
      'plan-hours',
      makeDiv(
        'plan-day-cells',
        makeDiv('plan-day-corner'),
        days.map((day) => part(`cell ${day}`, () => drawDayCell(week, day))),
      ),
      drawHours(week),
    );
  }
  const boxes = makeDiv(
    `plan-days is-${layout}`,
    days.map((day) => part(day, () => drawDayBox(week, day))),
    layout === 'grid' && part('dates', () => drawDatesBox(week)),
  );
  bindCellKeys(boxes, layout === 'grid' ? 4 : 1, ({ kind, id }, day) => {
    if (kind === 'task' && day) moveToDay(week, id, day);
  });
  return boxes;
}
