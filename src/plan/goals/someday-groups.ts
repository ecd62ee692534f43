import { recordById } from '#foundation/records.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { SomedaySetup } from '#plan/document/settings-types.ts';
import { impactEnabled, impactLevels, impactRank } from '#plan/tasks/impact.ts';
import { compareHorizons, horizonBandOf, horizonBands, horizonMonths, noHorizonBand } from './horizons.ts';
import { pillarById, userPillarId } from './pillars.ts';

/** How the goals for someday can be grouped. */
export const somedayGroupings = [
  { id: 'columns', label: 'Custom' },
  { id: 'horizon', label: 'Horizon' },
  { id: 'impact', label: 'Impact' },
  { id: 'pillar', label: 'Pillar' },
  { id: 'none', label: 'None' },
] as const;

/** How the goals for someday can be sorted. */
export const somedaySorts = [
  { id: 'custom', label: 'Custom' },
  { id: 'impact', label: 'Impact' },
  { id: 'horizon', label: 'Horizon' },
  { id: 'az', label: 'A–Z' },
] as const;

export type SomedayGrouping = (typeof somedayGroupings)[number]['id'];
export type SomedaySort = (typeof somedaySorts)[number]['id'];

/** A group of goals. */
export interface GoalGroup {
  id: string;
  /** Empty when all goals are in one list. */
  name: string;
  goals: Goal[];
  /** The changes that make a goal part of the group; absent if no change can. */
  fields?: Changes<Goal>;
}

/** How the goals for someday are laid out, with valid choices only. */
export interface SomedayLayout {
  group: SomedayGrouping;
  show: 'columns' | 'list';
  split: SomedayGrouping;
  sort: SomedaySort;
}

const nameOrder = new Intl.Collator(undefined, { sensitivity: 'base' });

/** The groupings or orders that are offered: impact only while the person uses it. */
export function offeredChoices<Choice extends { readonly id: string }>(
  plan: PlanDocument,
  choices: readonly Choice[],
): Choice[] {
  return choices.filter(({ id }) => id !== 'impact' || impactEnabled(plan));
}

/** The chosen layout, with defaults for everything that is not chosen. */
export function somedayLayout(plan: PlanDocument): SomedayLayout {
  const { goalsSomeday = {}, goalsSomedaySort } = plan.settings;
  const group = recordById(somedayGroupings, goalsSomeday.group)?.id ?? 'columns';
  const split = recordById(somedayGroupings, goalsSomeday.split)?.id ?? 'none';
  const usualShow = group === 'columns' ? 'columns' : 'list';
  return {
    group,
    show: goalsSomeday.show ? (goalsSomeday.show === 'list' ? 'list' : 'columns') : usualShow,
    split: split === group || split === 'columns' ? 'none' : split,
    sort: recordById(somedaySorts, goalsSomedaySort)?.id ?? 'custom',
  };
}

const orders: Readonly<Record<SomedaySort, (one: Goal, other: Goal) => number>> = {
  custom: () => 0,
  impact: (one, other) => impactRank(one) - impactRank(other),
  horizon: compareHorizons,
  az: (one, other) => nameOrder.compare(one.title, other.title),
};

/** Sorted goals. Equal ones are in the person's own order. */
export function sortSomeday(goals: readonly Goal[], sort: SomedaySort): Goal[] {
  return [...goals].sort((one, other) => orders[sort](one, other) || (one.order ?? 0) - (other.order ?? 0));
}

/** The groups that a grouping has even without goals. There are none for pillars: these groups come from the goals. */
function standingGroups(plan: PlanDocument, grouping: SomedayGrouping): GoalGroup[] {
  if (grouping === 'horizon') {
    return [...horizonBands, noHorizonBand].map(({ id, name }) => ({ id, name, goals: [] }));
  }
  if (grouping === 'impact') {
    return impactLevels.map(({ id, label }, rank) => ({
      id: `i-${rank}`,
      name: label,
      goals: [],
      fields: { impact: id },
    }));
  }
  if (grouping !== 'columns') return [];
  const { columns = [] } = plan.settings.goalsSomeday ?? {};
  return columns.map(({ id, name }) => ({ id, name, goals: [], fields: { somedayCol: id } }));
}

function groupIdOf(plan: PlanDocument, grouping: SomedayGrouping, goal: Goal): string {
  if (grouping === 'horizon') return horizonBandOf(horizonMonths(goal.horizon)).id;
  if (grouping === 'impact') return `i-${Math.min(impactRank(goal), impactLevels.length - 1)}`;
  if (grouping === 'pillar') return userPillarId(plan, goal.pillarId) ?? 'none';
  return goal.somedayCol ?? '';
}

/**
 * Goals in groups. Groups without goals are left out unless `keepsEmpty` is set, as it is for the person's own columns.
 */
export function groupGoals(
  plan: PlanDocument,
  goals: readonly Goal[],
  grouping: SomedayGrouping,
  keepsEmpty = grouping === 'columns',
): GoalGroup[] {
  const groups = standingGroups(plan, grouping);
  if (groups.length === 0 && grouping !== 'pillar') return [{ id: 'all', name: '', goals: [...goals] }];
  const byId = new Map(groups.map((group) => [group.id, group]));
  for (const goal of goals) {
    const id = groupIdOf(plan, grouping, goal);
    let group = byId.get(id) ?? groups[0];
    if (grouping === 'pillar' && group?.id !== id) {
      const pillar = pillarById(plan, id);
      group = {
        id,
        name: pillar?.name ?? 'No pillar',
        goals: [],
        ...(pillar && { fields: { pillarId: id } }),
      };
      byId.set(id, group);
      groups.push(group);
    }
    group?.goals.push(goal);
  }
  return keepsEmpty ? groups : groups.filter((group) => group.goals.length > 0);
}

/** The groups of goals for someday, in the person's own order. */
export function orderedGoalGroups(
  plan: PlanDocument,
  goals: readonly Goal[],
  grouping: SomedayGrouping,
): GoalGroup[] {
  const groups = groupGoals(plan, goals, grouping);
  const { seqs }: SomedaySetup = plan.settings.goalsSomeday ?? {};
  return grouping === 'columns' ? groups : applySequence(groups, seqs?.[grouping], ({ id }) => id);
}
