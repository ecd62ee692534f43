import { makeButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openPlannerSettings } from './planner-settings.ts';

/** The button that opens the settings of the planner. */
export function renderPlannerGear(store: PlanStore): HTMLButtonElement {
  const gear = makeButton(
    isSideWindowOpen('planner') ? 'icon-btn planner-gear on' : 'icon-btn planner-gear',
    () => openPlannerSettings(store),
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = 'Planner Settings';
  gear.ariaLabel = 'Planner Settings';
  return gear;
}
