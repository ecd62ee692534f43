import type { Note } from './note-types.ts';
import { sampleIds, standingPages } from './plan-constants.ts';
import type { PlanDocument } from './plan-document.ts';

/** A plan with nothing in it. What a new account starts with is made by `newPlan`. */
export function emptyPlan(): PlanDocument {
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
    projects: [],
    lists: [],
    habitEntries: [],
    events: [],
    calendar: { connectedAs: null, sources: [], lastSyncedAt: null, lastError: null },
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
}

function isUntouchedPage(note: Note): boolean {
  return standingPages.some(
    (page) => page.id === note.id && page.title === note.title && page.body === note.body,
  );
}

/** Whether a plan holds nothing of its owner yet: no goals, notes or projects, and only sample tasks and habits. */
export function planIsEmpty(plan: PlanDocument): boolean {
  return (
    !plan.goals.length &&
    !plan.projects.length &&
    plan.notes.every(isUntouchedPage) &&
    plan.tasks.every((task) => sampleIds.has(task.id)) &&
    plan.habits.every((habit) => sampleIds.has(habit.id))
  );
}
