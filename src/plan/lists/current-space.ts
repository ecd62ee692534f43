import { recordById } from '#foundation/records.ts';
import { Trigger, track } from '#foundation/signals.ts';
import type { Space } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';

// It belongs to the device, not to the plan.
let current = 'all';
const changes = new Trigger();

function lookAt(space: string): void {
  if (space !== current) changes.note();
  current = space;
}

/** The space that the person is looking at: "all", "personal" or the id of a space. */
export function currentSpace(): string {
  track(changes);
  return current;
}

/** The space that the person looks at, if it is one of their own. */
export function currentSpaceId(): string | undefined {
  const space = currentSpace();
  return space === 'all' || space === 'personal' ? undefined : space;
}

/** Switches to a space, or to "all" if there is no such space, and returns the one that is now current. */
export function setCurrentSpace(plan: PlanDocument, value: string | null | undefined): string {
  const known = value === 'personal' || recordById(plan.spaces, value) !== undefined;
  lookAt(value && known && experimentalOn(plan) ? value : 'all');
  return current;
}

/** Runs something as if the person looked at another space. */
export function withSpace<T>(space: string, action: () => T): T {
  const before = current;
  lookAt(space);
  try {
    return action();
  } finally {
    lookAt(before);
  }
}

/** The spaces in the person's order. */
export function sortedSpaces(plan: PlanDocument): Space[] {
  return [...plan.spaces].sort((a, b) => a.order - b.order || a.name.localeCompare(b.name));
}

/** What a space is called. */
export function spaceLabel(plan: PlanDocument, value: string): string {
  if (value === 'personal') return 'Personal';
  return recordById(plan.spaces, value)?.name ?? 'All';
}

/**
 * Whether a record filed in `spaceId` is visible in a space.
 *
 * Records in no space, or in a deleted one, are personal. Without a plan, every id counts as an existing space.
 */
export function spaceMatches(
  plan: PlanDocument | undefined,
  spaceId: string | null | undefined,
  space: string,
): boolean {
  if (space === 'all') return true;
  const real = Boolean(spaceId) && (!plan || recordById(plan.spaces, spaceId) !== undefined);
  return space === 'personal' ? !real : real && spaceId === space;
}

/** Whether a record filed in `spaceId` is visible in the current space. */
export function inCurrentSpace(plan: PlanDocument | undefined, spaceId: string | null | undefined): boolean {
  return spaceMatches(plan, spaceId, currentSpace());
}
