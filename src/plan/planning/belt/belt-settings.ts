import type { DayKey, Impact } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { impactLevels } from '#plan/tasks/impact.ts';

/** A row of the belt: an impact, or none. */
export type BeltImpact = Impact | 'none';

/** Which date of a task determines its place on the belt: its planned day, or its deadline. */
export type BeltBasis = 'scheduled' | 'due';

/** How the tasks are split into belts. */
export type BeltMode = 'one' | 'impact' | 'pinned' | 'pillar' | 'list';

/** What can be chosen about the Priority Belt. */
export interface BeltSettings {
  readonly basis: BeltBasis;
  readonly mode: BeltMode;
  /** The rows that are switched off. */
  readonly hide: readonly BeltImpact[];
  /** The last day on which the belt was looked at. */
  readonly seen?: DayKey | undefined;
}

/** The rows of a belt, from its back to its front. */
export const beltImpactRows: readonly { readonly id: BeltImpact; readonly label: string }[] = [
  ...impactLevels,
  { id: 'none', label: 'None' },
];

export const beltBases: readonly { readonly id: BeltBasis; readonly label: string }[] = [
  { id: 'scheduled', label: 'Planned' },
  { id: 'due', label: 'Due' },
];

export const beltModes: readonly { readonly id: BeltMode; readonly label: string }[] = [
  { id: 'one', label: 'One' },
  { id: 'impact', label: 'Impact' },
  { id: 'pinned', label: 'Priority Pin' },
  { id: 'pillar', label: 'Pillar' },
  { id: 'list', label: 'List' },
];

/** The stored settings of the belt, with defaults in place of missing and invalid ones. */
export function beltSettingsOf(plan: PlanDocument): BeltSettings {
  const { basis, mode, hide, seen } = plan.settings.priorityBelt ?? {};
  const hidden: readonly unknown[] = Array.isArray(hide) ? hide : [];
  return {
    basis: basis === 'due' ? 'due' : 'scheduled',
    mode: beltModes.find(({ id }) => id === mode)?.id ?? 'one',
    hide: hidden.flatMap((id) => beltImpactRows.find((row) => row.id === id)?.id ?? []),
    seen,
  };
}

/** The rows that are switched on. */
export function shownBeltRows({ hide }: Pick<BeltSettings, 'hide'>): BeltImpact[] {
  return beltImpactRows.map(({ id }) => id).filter((id) => !hide.includes(id));
}
