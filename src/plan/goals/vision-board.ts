import { groupBy } from '#foundation/grouping.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { Goal, Pillar, PillarVision } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { VisionBoardColumn, VisionBoardSettings } from '#plan/document/settings-types.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';
import { type GoalCategory, goalCategory, goalCategoryOrder, sortedGoals } from './goal-categories.ts';
import { pillarById, sortedPillars, userPillars } from './pillars.ts';

/** What a row of the Vision board holds: visions, or the goals of a category. */
export type BoardStage = 'vision' | GoalCategory;

/** All rows that there can be, in order. */
export const boardStages: readonly BoardStage[] = ['vision', ...goalCategoryOrder];

/** The key among the hidden pillars that stands for the column of goals without a pillar. */
export const noPillarKey = '~none';

/** The placement of a goal that the person wants in none of their columns. */
export const unsortedKey = '~unsorted';

const usuallyHiddenStages: readonly string[] = ['dream', 'achieved'];

const boardSettings = ({ settings }: PlanDocument): VisionBoardSettings => settings.visionBoard ?? {};

/** The rows that are not shown, including ones that no longer exist. */
export function hiddenStages(plan: PlanDocument): readonly string[] {
  return boardSettings(plan).hiddenStages ?? usuallyHiddenStages;
}

/** The rows that are shown, in order. */
export function shownStages(plan: PlanDocument): BoardStage[] {
  const hidden = hiddenStages(plan);
  return boardStages.filter((stage) => !hidden.includes(stage));
}

/** Whether the visions are shown. Hidden ones still decide in which columns of the person's own their goals are. */
export function areVisionsShown(plan: PlanDocument): boolean {
  return !hiddenStages(plan).includes('vision');
}

/** The pillars that have a place on the board, shown or hidden, in the order of its columns. */
export function boardPillars(plan: PlanDocument): Pillar[] {
  const pillars = sortedPillars(plan).filter(({ system }) => system !== 'unassigned');
  return applySequence(pillars, boardSettings(plan).order, ({ id }) => id);
}

/** The goals of the current space on the board: active ones first, each category in its own order. */
export function boardGoals(plan: PlanDocument): Goal[] {
  const hidden = hiddenStages(plan);
  return sortedGoals(plan).filter(
    (goal) =>
      goal.showOnBoard !== false &&
      inCurrentSpace(plan, goal.spaceId) &&
      !hidden.includes(goalCategory(goal) ?? ''),
  );
}

/** The visions on the board, in order. */
export function boardVisions({ pillarVisions = [] }: PlanDocument): PillarVision[] {
  return pillarVisions
    .filter(({ showOnBoard }) => showOnBoard !== false)
    .sort((one, other) => one.order - other.order);
}

/** A column of the board by pillars; the one without a pillar holds what belongs to none of them. */
export interface PillarBoardColumn {
  pillar: Pillar | undefined;
  visions: readonly PillarVision[];
  goals: readonly Goal[];
}

/** What the board by pillars shows. */
export interface PillarBoard {
  columns: readonly PillarBoardColumn[];
  /** How many goals have none of the pillars. */
  looseGoals: number;
}

/**
 * Whether the column of goals without a pillar is shown: as the person has chosen, else whenever there are such goals.
 */
export function isNoPillarShown(plan: PlanDocument, looseGoals: number): boolean {
  const { hiddenPillars } = boardSettings(plan);
  return hiddenPillars ? !hiddenPillars.includes(noPillarKey) : looseGoals > 0;
}

/** The board with a column for each pillar. */
export function pillarBoard(plan: PlanDocument): PillarBoard {
  const pillars = boardPillars(plan);
  const known = new Set(pillars.map(({ id }) => id));
  const placeOf = ({ pillarId }: Goal | PillarVision) => (pillarId && known.has(pillarId) ? pillarId : '');
  const goals = groupBy(boardGoals(plan), placeOf);
  const visions = groupBy(boardVisions(plan), placeOf);
  const columnOf = (pillar?: Pillar): PillarBoardColumn => ({
    pillar,
    visions: visions.get(pillar?.id ?? '') ?? [],
    goals: goals.get(pillar?.id ?? '') ?? [],
  });
  const hidden = boardSettings(plan).hiddenPillars ?? [];
  const looseGoals = goals.get('')?.length ?? 0;
  return {
    columns: [
      ...pillars.filter(({ id }) => !hidden.includes(id)).map((pillar) => columnOf(pillar)),
      ...(isNoPillarShown(plan, looseGoals) ? [columnOf()] : []),
    ],
    looseGoals,
  };
}

/** A column of the person's own. The one without an id holds what they have put into none. */
export interface OwnColumn extends Partial<VisionBoardColumn> {
  visions: readonly PillarVision[];
  goals: readonly Goal[];
}

/** For each pillar, the column with most of its visions. If several have equally many, it is the first of them. */
function homesOfPillars(
  plan: PlanDocument,
  columns: readonly VisionBoardColumn[],
  visions: ReadonlyMap<string, readonly PillarVision[]>,
): Map<string | undefined, string> {
  const homes = new Map<string | undefined, string>();
  const most = new Map<string | undefined, number>();
  for (const { id } of columns) {
    const ofPillars = groupBy(visions.get(id) ?? [], ({ pillarId }) => pillarById(plan, pillarId)?.id);
    for (const [pillar, { length }] of ofPillars) {
      if (length <= (most.get(pillar) ?? 0)) continue;
      most.set(pillar, length);
      homes.set(pillar, id);
    }
  }
  return homes;
}

/**
 * The board with columns of the person's own. A goal is where they have put it, else with the visions of its pillar.
 */
export function ownBoard(plan: PlanDocument): OwnColumn[] {
  const { customColumns = [], customPlacements = {} } = boardSettings(plan);
  const known = new Set(customColumns.map(({ id }) => id));
  const placementOf = ({ id }: Goal | PillarVision) => {
    const column = customPlacements[id];
    return column && known.has(column) ? column : undefined;
  };
  const visions = groupBy(boardVisions(plan), (vision) => placementOf(vision) ?? '');
  const homes = homesOfPillars(plan, customColumns, visions);
  const goals = groupBy(boardGoals(plan), (goal) => {
    if (customPlacements[goal.id] === unsortedKey) return '';
    return placementOf(goal) ?? homes.get(pillarById(plan, goal.pillarId)?.id) ?? '';
  });
  const columns: OwnColumn[] = customColumns.map((column) => ({
    ...column,
    visions: visions.get(column.id) ?? [],
    goals: goals.get(column.id) ?? [],
  }));
  const unsorted = { visions: visions.get('') ?? [], goals: goals.get('') ?? [] };
  const hasVisions = areVisionsShown(plan) && unsorted.visions.length > 0;
  const hasUnsorted = hasVisions || unsorted.goals.length > 0 || columns.length === 0;
  return hasUnsorted ? [...columns, unsorted] : columns;
}

/** The pillar that a new goal beside some visions belongs to: that of most of them, else the person's first. */
export function pillarForGoal(plan: PlanDocument, visions: readonly PillarVision[]): string | undefined {
  const counts = groupBy(visions, ({ pillarId }) => pillarById(plan, pillarId)?.id ?? '');
  counts.delete('');
  const most = Math.max(...[...counts.values()].map(({ length }) => length));
  const pillar = [...counts.keys()].find((id) => counts.get(id)?.length === most);
  return pillar ?? userPillars(plan)[0]?.id;
}
