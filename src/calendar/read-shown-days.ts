import { lookAtDays } from '#cloud/google/looked-at-days.ts';
import { googleSync } from '#cloud/google/sync-engine.ts';
import { readLookedAtIcs } from '#cloud/ics-sources.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Syncs outside calendars for the days that a page shows, if the plan doesn't usually store them. Only the first and
 * the last of the days matter.
 */
export function readShownDays(store: PlanStore, days: readonly DayKey[]): void {
  const [from, to] = [days[0], days.at(-1)];
  if (!from || !to || !lookAtDays({ from, to })) return;
  queueMicrotask(() => {
    void googleSync()?.readLookedAt();
    void readLookedAtIcs(store);
  });
}

onLeavePage(
  () => void lookAtDays(),
  (from, to) => from.page !== to.page,
);
