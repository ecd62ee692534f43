import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the screens of planning are drawn from, and what they reach back through. */
export interface PlanningContext extends Pick<ShellHooks, 'go'> {
  readonly store: PlanStore;
}
