import type { IsoTime } from '#foundation/basic-types.ts';
import { isClockKnown } from '#foundation/known-clock.ts';
import type { PlanDocument } from './plan-document.ts';

const tombLifeMs = 30 * 86_400_000;

/** Removes the tombs that are older than 30 days. */
export function pruneTombs(plan: PlanDocument): void {
  if (!isClockKnown()) return;
  const oldest = new Date(Date.now() - tombLifeMs).toISOString();
  const tombs = plan.tombs ?? {};
  for (const id in tombs) {
    if ((tombs[id] ?? '') < oldest) delete tombs[id];
  }
}

/** Remembers that a record was removed, so that a merge with another device does not bring it back. */
export function bury(
  plan: PlanDocument,
  id: string,
  at: IsoTime = new Date().toISOString(),
  prune = true,
): void {
  plan.tombs ??= {};
  plan.tombs[id] = at;
  if (prune) pruneTombs(plan);
}
