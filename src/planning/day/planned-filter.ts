import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import type { PlannerTab } from '#shell/planner-tab.ts';

/** Which planned tasks a planner lists: all, or those with a Priority Pin. */
export type PlannedFilter = 'all' | 'pinned';

const storageKey = 'orvane.planner.planned.v1';

const stored = () => readStoredJson<Partial<Record<PlannerTab, unknown>>>(storageKey) ?? {};

/** What the person chose for a planner on this device; of a week or a month only what is pinned unless they did. */
export function plannedFilter(view: PlannerTab): PlannedFilter {
  const choice = stored()[view];
  if (choice === 'all' || choice === 'pinned') return choice;
  return view === 'week' || view === 'month' ? 'pinned' : 'all';
}

const choices: readonly { readonly id: PlannedFilter; readonly label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'pinned', label: 'Priority Pinned' },
];

/** Chooses which planned tasks a planner lists. */
export function plannedFilterToggle(view: PlannerTab): HTMLElement {
  return buildSegments('Planned tasks', choices, plannedFilter(view), (choice) =>
    writeStoredJson(storageKey, { ...stored(), [view]: choice }),
  );
}
