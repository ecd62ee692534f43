import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isUntouchedNext } from '#plan/tasks/task-series.ts';

/**
 * Prepares a side for its merge that has unticked a repeating task. That has removed the next occurrence, too, and left a
 * tomb. But if the other side has ticked the task as well, or has used the next one, this one stays: the series would
 * end without it.
 */
export function withoutUntickedTombs(
  base: PlanDocument,
  side: PlanDocument,
  other: PlanDocument,
): PlanDocument {
  const tombs = { ...side.tombs };
  const staying = other.tasks.filter((next) => {
    // Most tasks have no tomb, whereas one that is missing costs a search through all.
    if (!next.spawnedFrom || !Object.hasOwn(tombs, next.id) || recordById(side.tasks, next.id)) return false;
    const unticked = recordById(side.tasks, next.spawnedFrom);
    if (unticked?.status !== 'open') return false;
    const ticked = recordById(other.tasks, unticked.id);
    const isTickedSince = recordById(base.tasks, unticked.id)?.status === 'open';
    return isTickedSince || !ticked || !isUntouchedNext(next, ticked);
  });
  for (const { id } of staying) delete tombs[id];
  return staying.length > 0 ? { ...side, tombs } : side;
}
