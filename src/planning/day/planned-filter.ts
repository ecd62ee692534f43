import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import type { PlannerTab } from '#shell/planner-tab.ts';

/** Which planned tasks a planner lists: all of them, or only those with a Priority Pin. */
export type PlannedFilter = 'all' | 'pinned';

const storageKey = 'orvane.planner.planned.v1';

const stored = () => readStoredJson<Partial<Record<PlannerTab, unknown>>>(storageKey) ?? {};

/** The filter that was chosen for a planner on this device. At first, weeks and months list only pinned tasks. */
export function plannedFilter(view: PlannerTab): PlannedFilter {
  const choice = stored()[view];
  if (choice === 'all' || choice === 'pinned') return choice;
  return view === 'week' || view === 'month' ? 'pinned' : 'all';
}

const choices: readonly { readonly id: PlannedFilter; readonly label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'pinned', label: 'Priority Pinned' },
];

/** The switch between all planned tasks and the pinned ones. */
export function plannedFilterToggle(view: PlannerTab): HTMLElement {
  return buildSegments('Planned tasks', choices, plannedFilter(view), (choice) =>
    writeStoredJson(storageKey, { ...stored(), [view]: choice }),
  );
}
