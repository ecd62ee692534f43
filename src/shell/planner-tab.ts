import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';

export type PlannerTab = 'today' | 'tomorrow' | 'week' | 'month';

/** A tab of the planner as menus list it. */
export interface PlannerTabEntry {
  readonly tab: PlannerTab;
  readonly label: string;
  readonly icon: IconName;
}

/** The tabs of the planner, in order. */
export const plannerTabEntries: readonly PlannerTabEntry[] = [
  { tab: 'today', label: 'Plan today', icon: 'planToday' },
  { tab: 'tomorrow', label: 'Plan tomorrow', icon: 'planTomorrow' },
  { tab: 'week', label: 'Plan the week', icon: 'planWeek' },
  { tab: 'month', label: 'Plan the month', icon: 'planMonth' },
];

/** The tab that was chosen last, and on which day. */
const chosen = new Remembered<{ readonly tab: PlannerTab; readonly on: DayKey }>({ tab: 'today', on: '' });

/** The tab that the planner shows. The day that was tomorrow last night is today in the morning. */
export function currentPlannerTab(): PlannerTab {
  const { tab, on } = chosen.value;
  return tab === 'tomorrow' && on !== todayKey() ? 'today' : tab;
}

/** The day that a tab plans; none when it is a week or a month. */
export function plannerDay(tab: PlannerTab = currentPlannerTab()): DayKey | undefined {
  if (tab === 'today') return todayKey();
  return tab === 'tomorrow' ? addDays(todayKey(), 1) : undefined;
}

/** Makes the planner show a tab from its next drawing on. */
export function setPlannerTab(tab: PlannerTab): void {
  if (tab !== currentPlannerTab()) chosen.value = { tab, on: todayKey() };
}

/** Whether a text names a tab of the planner. */
export function isPlannerTab(text: string): text is PlannerTab {
  return plannerTabEntries.some(({ tab }) => tab === text);
}

/** The icon of a planner tab. The week and the month are made of strokes, which need their ends. */
export function plannerTabIcon({ tab, icon }: PlannerTabEntry, size = 16): SVGSVGElement {
  const drawing = buildIcon(iconPaths[icon], size);
  if (tab === 'week' || tab === 'month') {
    drawing.setAttribute('stroke-width', '1.5');
    drawing.setAttribute('stroke-linecap', 'butt');
  }
  return drawing;
}
