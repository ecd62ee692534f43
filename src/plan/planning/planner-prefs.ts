import { isEventVisible } from '#plan/calendar/calendar-events.ts';
import { calendarSources, sourceShownIn } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ComingUpKind, PlannerPrefs, PlanViewConfig } from '#plan/document/settings-types.ts';

/** A tab with tasks and habits that are suggested beside the plan of a day. */
export type DayPlanTab = 'left' | 'overdue' | 'goals' | 'suggested' | 'cleanup' | 'habits';

export const dayPlanTabs: readonly { readonly id: DayPlanTab; readonly label: string }[] = [
  { id: 'left', label: 'Left over' },
  { id: 'overdue', label: 'Overdue' },
  { id: 'goals', label: 'Goals' },
  { id: 'suggested', label: 'Suggested' },
  { id: 'cleanup', label: 'Clean up' },
  { id: 'habits', label: 'Habits' },
];

/** The name of a tab. */
export function dayPlanTabLabel(id: DayPlanTab): string {
  return dayPlanTabs.find((tab) => tab.id === id)?.label ?? '';
}

export const comingUpKinds: readonly { readonly id: ComingUpKind; readonly label: string }[] = [
  { id: 'task', label: 'Priority Pin tasks' },
  { id: 'event', label: 'Priority Pin events' },
  { id: 'goal', label: 'Goals' },
  { id: 'milestone', label: 'Milestones' },
];

/** The settings of the planner, with defaults for those that the person has not set. */
export function plannerSettings(plan: PlanDocument): PlannerPrefs {
  return {
    calendarsOff: [],
    tabsOff: [],
    comingOn: true,
    comingKinds: comingUpKinds.map(({ id }) => id),
    comingDays: 7,
    ...plan.settings.planner,
  };
}

/** The settings by which a planner chooses its tasks, with defaults for those that the person has not set. */
export function planViewConfig(plan: PlanDocument, view: string): PlanViewConfig {
  return {
    on: false,
    span: view === 'week' ? 'week' : 'day',
    overdue: true,
    noDate: true,
    suggested: true,
    someday: false,
    boards: 'all',
    todayShows: 'all',
    ...plan.settings.planViews?.[view],
  };
}

export function plannerTabShown(plan: PlanDocument, tab: DayPlanTab): boolean {
  return !plannerSettings(plan).tabsOff.includes(tab);
}

/** The ids of the calendars whose events the planner shows, or null for all. */
export function plannerCalendarIds(plan: PlanDocument): string[] | null {
  const { calendarsOff } = plannerSettings(plan);
  if (!calendarsOff.length) return null;
  return calendarSources(plan)
    .filter((source) => sourceShownIn(source) && !calendarsOff.includes(source.id))
    .map(({ id }) => id);
}

/**
 * Returns a function that tells whether the planner shows an event: it must be visible, and in one of the planner's
 * calendars.
 */
export function shownInPlanner(plan: PlanDocument): (event: CalendarEvent) => boolean {
  const sources = plannerCalendarIds(plan);
  return (event) => isEventVisible(plan, event) && (sources === null || sources.includes(event.sourceId));
}
