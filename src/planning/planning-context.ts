import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the planning screens need: the store, and a function to open pages. */
export interface PlanningContext extends Pick<ShellHooks, 'go'> {
  readonly store: PlanStore;
}
