import { makeButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openPlannerSettings } from './planner-settings.ts';

/** Opens the settings of the planner. Whether they are open is in no plan: `redrawAll` draws it anew all the same. */
export function renderPlannerGear(store: PlanStore, redrawAll: () => void): HTMLButtonElement {
  const gear = makeButton(
    isSideWindowOpen('planner') ? 'icon-btn planner-gear on' : 'icon-btn planner-gear',
    () => {
      openPlannerSettings(store, redrawAll);
      redrawAll();
    },
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = 'Planner Settings';
  gear.ariaLabel = 'Planner Settings';
  return gear;
}
