import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';

export type PlannerTab = 'today' | 'tomorrow' | 'week' | 'month';

/** A tab of the planner in menus. */
export interface PlannerTabEntry {
  readonly tab: PlannerTab;
  readonly label: string;
  readonly icon: IconName;
}

export const plannerTabEntries: readonly PlannerTabEntry[] = [
  { tab: 'today', label: 'Plan today', icon: 'planToday' },
  { tab: 'tomorrow', label: 'Plan tomorrow', icon: 'planTomorrow' },
  { tab: 'week', label: 'Plan the week', icon: 'planWeek' },
  { tab: 'month', label: 'Plan the month', icon: 'planMonth' },
];

const chosen = new Signal<PlannerTab>('today');

/** The tab that was chosen last. */
export function currentPlannerTab(): PlannerTab {
  return chosen.value;
}

/** The day that a tab plans. Undefined for the week and the month. */
export function plannerDay(tab: PlannerTab = currentPlannerTab()): DayKey | undefined {
  if (tab === 'today') return todayKey();
  return tab === 'tomorrow' ? addDays(todayKey(), 1) : undefined;
}

/** Chooses the tab that the planner shows. */
export function setPlannerTab(tab: PlannerTab): void {
  chosen.value = tab;
}

/** Whether a text is the id of a planner tab. */
export function isPlannerTab(text: string): text is PlannerTab {
  return plannerTabEntries.some(({ tab }) => tab === text);
}

/** The icon of a planner tab. The icons for the week and the month consist of lines, which need visible ends. */
export function plannerTabIcon({ tab, icon }: PlannerTabEntry, size = 16): SVGSVGElement {
  const drawing = buildIcon(iconPaths[icon], size);
  if (tab === 'week' || tab === 'month') {
    drawing.setAttribute('stroke-width', '1.5');
    drawing.setAttribute('stroke-linecap', 'butt');
  }
  return drawing;
}
