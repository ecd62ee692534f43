import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { eachEventOnce, eventsOnDate, isEventPinned } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { milestonesOf } from '#plan/goals/milestones.ts';
import { isHiddenForPlace } from '#plan/tasks/task-queries.ts';
import { shownInPlanner } from './planner-prefs.ts';

/** Something important that is not far off. */
export type ComingUpItem = {
  /** Identifies it among all others. */
  readonly key: string;
  readonly title: string;
  readonly date: DayKey;
} & (
  | { readonly kind: 'task'; readonly task: Task; readonly isDeadline: boolean }
  | { readonly kind: 'event'; readonly event: CalendarEvent }
  | { readonly kind: 'goal' | 'milestone'; readonly goal: Goal }
);

type Window = (day: DayKey | null | undefined) => day is DayKey;

const pinnedTasks = derivedGroups('tasks', () => ({ status, starred }): boolean[] => [
  status === 'open' && starred === true,
]);

/**
 * A task is listed once: on the day for which it is planned, or else on the day of its deadline. One that is planned
 * for a day before the window, but not before `first`, isn't listed.
 */
function taskItems(plan: PlanDocument, first: DayKey, after: DayKey, isInWindow: Window): ComingUpItem[] {
  return (pinnedTasks(plan).get(true) ?? []).flatMap((task) => {
    const { id, title, scheduledFor, deadline } = task;
    if (scheduledFor && scheduledFor >= first && scheduledFor <= after) return [];
    const isPlanned = isInWindow(scheduledFor);
    const date = isPlanned ? scheduledFor : deadline;
    if (!isInWindow(date) || isHiddenForPlace(plan, task)) return [];
    return { kind: 'task', key: `task:${id}`, title, date, task, isDeadline: !isPlanned };
  });
}

function eventItems(plan: PlanDocument, after: DayKey, until: DayKey): ComingUpItem[] {
  if (!plan.settings.pinnedEvents?.length) return [];
  const events: CalendarEvent[] = [];
  const isShown = shownInPlanner(plan);
  for (let day = addDays(after, 1); day <= until; day = addDays(day, 1)) {
    events.push(...eventsOnDate(plan, day).filter((event) => isEventPinned(plan, event) && isShown(event)));
  }
  return eachEventOnce(events).map((event) => {
    const { id, title, date } = event;
    return { kind: 'event', key: `event:${id}`, title, date, event };
  });
}

function goalItems(plan: PlanDocument, isInWindow: Window): ComingUpItem[] {
  return plan.goals.flatMap((goal): ComingUpItem[] => {
    const { id, title, status, archivedAt, targetDate } = goal;
    if (archivedAt || status === 'released' || status === 'achieved') return [];
    const milestones = milestonesOf(goal).flatMap((milestone): ComingUpItem[] => {
      const { date, pinned, reached } = milestone;
      if (!pinned || reached || !isInWindow(date)) return [];
      return [{ kind: 'milestone', key: `ms:${id}:${milestone.id}`, title: milestone.title, date, goal }];
    });
    if (status !== 'active' || !isInWindow(targetDate)) return milestones;
    return [{ kind: 'goal', key: `goal:${id}`, title, date: targetDate, goal }, ...milestones];
  });
}

const itemsBetween = derived((plan, first: DayKey, after: DayKey, until: DayKey): readonly ComingUpItem[] => {
  const isInWindow: Window = (day): day is DayKey => !!day && day > after && day <= until;
  return [
    ...taskItems(plan, first, after, isInWindow),
    ...eventItems(plan, after, until),
    ...goalItems(plan, isInWindow),
  ].sort((a, b) => compareKeys(a.date, b.date) || a.title.localeCompare(b.title));
});

/**
 * Everything with a Priority Pin and the dates of goals, after one day and up to another, the next first. The days from
 * `first` to `after` are being planned, so their tasks are left out.
 */
export function comingUpItems(
  plan: PlanDocument,
  after: DayKey,
  until: DayKey,
  first: DayKey = after,
): readonly ComingUpItem[] {
  return itemsBetween(plan, first, after, until);
}
