import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekStart } from '#foundation/dates.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';

/** The dates that a page or view is about. */
export type ViewScope = 'today' | 'tomorrow' | 'thisWeek' | 'nextWeek' | 'thisMonth';

/** The date scopes offered for pages and views; the empty one is none. */
export const viewDateChoices: readonly { id: ViewScope | ''; label: string }[] = [
  { id: '', label: 'Any date' },
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
  { id: 'thisWeek', label: 'This week' },
  { id: 'nextWeek', label: 'Next week' },
  { id: 'thisMonth', label: 'This month' },
];

/** The scopes of pages for which the person chose none. */
export const defaultPageDates: ReadonlyMap<string, ViewScope> = new Map([
  ['today', 'today'],
  ['week', 'thisWeek'],
]);

/** Whether a stored value names a date scope. */
export function isViewDateChoice(value: unknown): value is ViewScope {
  return Boolean(value) && viewDateChoices.some(({ id }) => id === value);
}

/** The date scope of a built-in page; an empty entry says that the person wants none. */
export function pageDates(settings: Pick<PlanSettings, 'viewDates'>, pageId: string): ViewScope | null {
  const chosen = settings.viewDates?.[pageId];
  if (chosen === '') return null;
  return isViewDateChoice(chosen) ? chosen : (defaultPageDates.get(pageId) ?? null);
}

/** The date scope of a layout: that of the built-in page it lays out, else its own. */
export function pageDateScope(
  settings: Pick<PlanSettings, 'viewDates'>,
  dashboard: Pick<Dashboard, 'target' | 'dates'>,
): ViewScope | null {
  const { target, dates } = dashboard;
  if (target && target !== 'dashboard' && !target.includes(':')) return pageDates(settings, target);
  return isViewDateChoice(dates) ? dates : null;
}

// The scope of the page being drawn: rules and blocks deep inside it ask for "this view's dates".
let currentViewScope: ViewScope | null = null;

/** Runs some work, such as drawing a block, with a date scope. Calls can be nested. */
export function withViewScope<T>(scope: ViewScope | null, work: () => T): T {
  const outer = currentViewScope;
  currentViewScope = scope;
  try {
    return work();
  } finally {
    currentViewScope = outer;
  }
}

/** The date scope of the page being drawn, or none. */
export function viewScopeNow(): ViewScope | null {
  return currentViewScope;
}

/** How much a calendar shows at once in a scope. */
export function scopeUnit(scope: ViewScope | null = currentViewScope): 'day' | 'week' | 'month' {
  if (scope === 'today' || scope === 'tomorrow') return 'day';
  return scope === 'thisMonth' ? 'month' : 'week';
}

/** The day on which a calendar begins in a scope. */
export function scopeFirstDay(
  scope: ViewScope | null = currentViewScope,
  today: DayKey = todayKey(),
): DayKey {
  return scope === 'nextWeek' ? addDays(weekStart(today), 7) : scopeAnchorDay(scope, today);
}

/** The day that a page names in its title. */
export function scopeAnchorDay(scope: ViewScope | null, today: DayKey = todayKey()): DayKey {
  return scope === 'tomorrow' ? addDays(today, 1) : today;
}
