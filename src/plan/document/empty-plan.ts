import type { CalendarState } from './calendar-types.ts';
import type { Note } from './note-types.ts';
import { sampleIds, standingPages } from './plan-constants.ts';
import type { IncomingPlan, PlanDocument } from './plan-document.ts';

/** A plan with nothing in it, to be upgraded before it is used. What a new account starts with is made by `newPlan`. */
export function emptyPlan(): IncomingPlan {
  return {
    version: 1,
    settings: {
      ownerId: 'local',
      displayName: '',
      weekdayHours: 3,
      weekendHours: 6,
      workStart: '09:00',
      workEnd: '17:00',
      workDays: [1, 2, 3, 4, 5],
      shortlistSize: 3,
    },
    pillars: [],
    goals: [],
    tasks: [],
    habits: [],
    habitMarks: [],
    notes: [],
    weekPlans: [],
  };
}

/** The calendars of a plan that has none. */
export const noCalendars = (): CalendarState => ({
  connectedAs: null,
  sources: [],
  lastSyncedAt: null,
  lastError: null,
});

/** Gives a plan the collections that it lacks. They are empty, which means the same. */
export function withAllCollections(plan: IncomingPlan): PlanDocument {
  const empty = {
    projects: [],
    lists: [],
    habitEntries: [],
    events: [],
    calendar: noCalendars(),
    dashboards: [],
    filters: [],
    reviewedAt: {},
    recaps: [],
    recapRuns: [],
    shortcuts: [],
    shortcutFolders: [],
    checkIns: [],
    notepads: [],
    pillarVisions: [],
    spaces: [],
    localSeries: [],
    notified: {},
  };
  return Object.assign(plan, { ...empty, ...plan });
}

/** For tasks that belong to the plan of somebody else, of which nothing more is known. */
export const noPlan = withAllCollections(emptyPlan());

function isUntouchedPage(note: Note): boolean {
  return standingPages.some(
    (page) => page.id === note.id && page.title === note.title && page.body === note.body,
  );
}

/** Whether a plan holds nothing of its owner yet: no goals, notes or projects, and only sample tasks and habits. */
export function planIsEmpty(plan: IncomingPlan): boolean {
  return (
    !plan.goals.length &&
    !plan.projects?.length &&
    plan.notes.every(isUntouchedPage) &&
    plan.tasks.every((task) => sampleIds.has(task.id)) &&
    plan.habits.every((habit) => sampleIds.has(habit.id))
  );
}
