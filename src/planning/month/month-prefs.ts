import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import type { MonthFilter } from '#plan/planning/month-items.ts';

const storageKey = 'orvane.planner.month.v2';

// The allowed values. The first one is the default.
const allowed: { readonly [Name in Exclude<keyof MonthFilter, 'deadlines'>]: readonly MonthFilter[Name][] } =
  {
    events: ['key', 'pinned', 'all', 'none'],
    tasks: ['key', 'pinned', 'all', 'none'],
    goals: ['both', 'pinned', 'none'],
    habits: ['none', 'pinned', 'all'],
  };

function oneOf<Value>(values: readonly Value[], stored: unknown): Value {
  return values.find((value) => value === stored) ?? (values[0] as Value);
}

/** The filter for the days of the month planner, as chosen on this device. */
export function readMonthPlannerPrefs(): MonthFilter {
  const read = readStoredJson<unknown>(storageKey);
  const stored = (typeof read === 'object' ? read : {}) as Readonly<Record<string, unknown>>;
  return {
    events: oneOf(allowed.events, stored.events),
    tasks: oneOf(allowed.tasks, stored.tasks),
    goals: oneOf(allowed.goals, stored.goals),
    habits: oneOf(allowed.habits, stored.habits),
    deadlines: stored.deadlines !== false,
  };
}

export function saveMonthPlannerPrefs(prefs: MonthFilter): void {
  writeStoredJson(storageKey, prefs);
}
