import type { DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { eventsOnDate, isEventPinned } from '#plan/calendar/calendar-events.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import { startText } from '#plan/calendar/event-hours.ts';
import { eventColor } from '#plan/calendar/google-event-fields.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { type GoalDateMark, goalDatesInRange } from '#plan/goals/milestones.ts';
import { isHiddenForPlace, tasksByDay, tasksByDeadline } from '#plan/tasks/task-queries.ts';
import { shownInPlanner } from './planner-prefs.ts';

/** Something that a planner shows on a day of a week or month, as plain values. */
export interface DayItem {
  readonly kind: 'goal' | 'milestone' | 'event' | 'task' | 'due' | 'habit';
  /** The id of the record that it opens: for a milestone, that of its goal. */
  readonly id: string;
  readonly text: string;
  readonly tip: string;
  readonly pinned: boolean;
  readonly reached?: boolean;
  readonly allDay?: boolean;
  readonly colour?: string;
}

const unknownHue = 210;

const isWholeDay = ({ allDay, start }: CalendarEvent) => allDay || !start;

const atTime = (start: string | null | undefined, title: string) =>
  start ? `${clockText(start)} ${title}` : title;

export function eventDayItem(plan: PlanDocument, event: CalendarEvent): DayItem {
  const { id, sourceId } = event;
  const title = event.title || '(no title)';
  return {
    kind: 'event',
    id,
    text: `${startText(event)} ${title}`.trim(),
    tip: title,
    pinned: isEventPinned(plan, event),
    allDay: isWholeDay(event),
    colour: eventColor(event) ?? hueColor(sourceById(plan, sourceId)?.hue ?? unknownHue),
  };
}

export function taskDayItem({ id, title, starred }: Task): DayItem {
  return { kind: 'task', id, text: title, tip: title, pinned: starred === true };
}

/** The same with the time in front, for a day that is read like an agenda. */
function timedTaskItem(task: Task): DayItem {
  return { ...taskDayItem(task), text: atTime(task.scheduledStart, task.title) };
}

export function goalDayItem({ kind, goal, title, reached, pinned }: GoalDateMark): DayItem {
  const tip = kind === 'goal' ? `Goal: ${title}` : `Milestone: ${title} (${goal.title})`;
  return { kind, id: goal.id, text: title, tip, pinned, reached };
}

/** The target dates and milestones of active goals between two days, including both. */
export const goalMarksBetween = derived((plan, first: DayKey, last: DayKey): GoalDateMark[] =>
  goalDatesInRange(activeGoals(plan), first, last),
);

/** The events of a day that the planner shows, in the order of the day. */
export function shownEventsOf(plan: PlanDocument, day: DayKey): CalendarEvent[] {
  return eventsOnDate(plan, day).filter(shownInPlanner(plan));
}

const isOffered = (plan: PlanDocument, task: Task) =>
  task.status === 'open' && !isHiddenForPlace(plan, task, 'week');

/**
 * The open tasks planned for a day. Those with a Priority Pin come first, then those without a start, then the others
 * by their start.
 */
export const plannedTasksOf = derived((plan, day: DayKey): readonly Task[] =>
  (tasksByDay(plan).get(day) ?? [])
    .filter((task) => isOffered(plan, task))
    .sort(
      (a, b) =>
        Number(b.starred ?? false) - Number(a.starred ?? false) ||
        compareKeys(a.scheduledStart ?? '', b.scheduledStart ?? ''),
    ),
);

/** The open tasks whose deadline is on a day. */
export function tasksDueOn(plan: PlanDocument, day: DayKey): Task[] {
  return (tasksByDeadline(plan).get(day) ?? []).filter((task) => isOffered(plan, task));
}

/** Puts pinned items first; all others keep their order. */
export function pinnedFirst<Item extends { readonly pinned: boolean }>(items: readonly Item[]): Item[] {
  return [...items.filter(({ pinned }) => pinned), ...items.filter(({ pinned }) => !pinned)];
}

/** The most important things on a day: dates of goals, and events and tasks with a Priority Pin. */
export function dayMarks(plan: PlanDocument, day: DayKey, marks: readonly GoalDateMark[]): DayItem[] {
  const events = shownEventsOf(plan, day).map((event) => eventDayItem(plan, event));
  const tasks = plannedTasksOf(plan, day);
  return pinnedFirst([
    ...marks.map(goalDayItem),
    ...[...events, ...tasks.map(timedTaskItem)]
      .filter(({ pinned }) => pinned)
      .map((item) => ({ ...item, tip: `Priority Pin: ${item.tip}` })),
  ]);
}

/** The tasks of a day that have neither a time nor a Priority Pin. */
export function untimedItems(plan: PlanDocument, day: DayKey): DayItem[] {
  return plannedTasksOf(plan, day)
    .filter(({ scheduledStart, starred }) => !scheduledStart && !starred)
    .map(taskDayItem);
}
