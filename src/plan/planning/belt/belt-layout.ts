import type { DayKey } from '#foundation/basic-types.ts';
import { groupBy } from '#foundation/grouping.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarById, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { listBoards, rootOfTask } from '#plan/lists/board-reads.ts';
import { beltLength, dayToBeltPosition } from './belt-days.ts';
import {
  type BeltBasis,
  type BeltImpact,
  type BeltMode,
  type BeltSettings,
  beltImpactRows,
  shownBeltRows,
} from './belt-settings.ts';
import { beltDateOf, beltDaysUntil, beltImpactOf, beltTasks } from './belt-tasks.ts';

/** A row of a belt, with the tasks of one impact. */
export interface BeltRow {
  readonly impact: BeltImpact;
  /** How many tasks fit side by side in the row. */
  readonly lanes: 1 | 2;
  /** The position of the row's first lane among all lanes of the belt, counted from the back. */
  readonly firstLane: number;
}

/** A block on a belt: a task, or several tasks that would crowd their stretch of time. */
export interface BeltItem {
  /** If there are several tasks, the first one represents them all. */
  readonly tasks: readonly [Task, ...Task[]];
  readonly row: BeltRow;
  /** Its lane among all lanes of the belt, counted from the back. */
  readonly lane: number;
  /** How many days away its date is; null without a date. */
  readonly days: number | null;
  /** The place of its far edge along the belt. */
  readonly place: number;
}

/** One of the conveyors. */
export interface Belt {
  readonly key: string;
  /** What is written beside it; empty for a single belt. */
  readonly name: string;
  /** The pillar that it is for. */
  readonly pillarId: string | null;
  /** From the back to the front. */
  readonly rows: readonly BeltRow[];
  readonly items: readonly BeltItem[];
}

/** How long a block is. */
export const beltBlockLength = 0.74;

// Distances along the belt. Two blocks in the same lane are at least this far apart, and a block that is pushed back
// moves a little farther.
const leastDistance = beltBlockLength + 0.08;
const pushedDistance = beltBlockLength + 0.1;
const leastPlace = 0.05;
const greatestPlace = beltLength - beltBlockLength;

const twoLanesFrom = 6;
const mostPerLane = 3;

/** How many lanes a belt has. */
export function beltDepth({ rows }: Pick<Belt, 'rows'>): number {
  return rows.reduce((lanes, row) => lanes + row.lanes, 0);
}

type Group = Pick<Belt, 'key' | 'name' | 'pillarId'>;

const group = (key: string, name: string, pillarId: string | null = null): Group => ({ key, name, pillarId });

function impactGroup(impact: BeltImpact): Group {
  const label = beltImpactRows.find(({ id }) => id === impact)?.label;
  return group(impact, impact === 'none' ? 'No impact set' : `${label} impact`);
}

const pinnedGroup = group('pinned', 'Priority Pin');
const restGroup = group('rest', 'Everything else');

/** Returns a function that tells on which belt a task is. */
function grouping(plan: PlanDocument, mode: Exclude<BeltMode, 'one'>): (task: Task) => Group {
  switch (mode) {
    case 'impact':
      return (task) => impactGroup(beltImpactOf(task));
    case 'pinned':
      return ({ starred }) => (starred ? pinnedGroup : restGroup);
    case 'pillar':
      return (task) => {
        const pillar = pillarById(plan, resolveTaskPillar(plan, task));
        return pillar ? group(pillar.id, pillar.name, pillar.id) : group('none', 'No pillar');
      };
    case 'list': {
      const names = new Map(listBoards(plan, { includeHidden: true }).map(({ id, name }) => [id, name]));
      return (task) => {
        const root = rootOfTask(plan, task);
        return group(root?.id ?? 'none', (root && names.get(root.id)) ?? 'No list');
      };
    }
  }
}

type GroupedTasks = readonly [Group, readonly Task[]];

/** The belts, from the back to the front, each with its tasks. */
function beltGroups(plan: PlanDocument, settings: BeltSettings): GroupedTasks[] {
  const { mode, hide } = settings;
  const all = beltTasks(plan);
  const shown = hide.length ? all.filter((task) => !hide.includes(beltImpactOf(task))) : all;
  if (mode === 'one') return [[group('all', ''), shown]];
  const groupOf = grouping(plan, mode);
  const byKey = groupBy(shown, (task) => groupOf(task).key);
  const withTasks = (known: Group): GroupedTasks => [known, byKey.get(known.key) ?? []];
  if (mode === 'impact') return shownBeltRows(settings).map(impactGroup).map(withTasks);
  const isFilled = ([, tasks]: GroupedTasks) => tasks.length > 0;
  if (mode === 'pinned') return [restGroup, pinnedGroup].map(withTasks).filter(isFilled);
  return [...byKey.values()]
    .flatMap((tasks): GroupedTasks[] => (tasks[0] ? [[groupOf(tasks[0]), tasks]] : []))
    .sort(([a, some], [b, others]) => others.length - some.length || compareNames(a.name, b.name));
}

/** The rows of a belt. A row that holds more than its share of the tasks has two lanes. */
function beltRows(
  { mode, ...settings }: BeltSettings,
  key: string,
  byImpact: ReadonlyMap<BeltImpact, readonly Task[]>,
): BeltRow[] {
  const impacts = shownBeltRows(settings).filter((impact) => {
    if (mode === 'impact') return impact === key;
    return mode === 'one' || byImpact.has(impact);
  });
  const countOf = (impact: BeltImpact) => byImpact.get(impact)?.length ?? 0;
  const average = impacts.reduce((sum, impact) => sum + countOf(impact), 0) / Math.max(1, impacts.length);
  let firstLane = 0;
  return impacts.map((impact) => {
    const count = countOf(impact);
    const isWide = count >= twoLanesFrom && (impacts.length === 1 || count > average);
    const row: BeltRow = { impact, lanes: isWide ? 2 : 1, firstLane };
    firstLane += row.lanes;
    return row;
  });
}

/**
 * The stretch of time to which a number of days belongs, given by its last day. The tasks of a stretch are combined
 * when there are too many of them.
 */
function stretchOf(days: number | null): number | null {
  if (days === null) return null;
  return [0, 3, 7, 30, 60].find((last) => days <= last) ?? Number.POSITIVE_INFINITY;
}

type Together = BeltItem['tasks'];

/** The blocks for the tasks of a stretch. A task with a Priority Pin always has a block of its own. */
function blocksOf(tasks: readonly Task[], lanes: number, basis: BeltBasis): Together[] {
  // Sorts after every date.
  const dateOf = (task: Task) => beltDateOf(task, basis) ?? '9999';
  const byDate = (some: readonly Task[]) => [...some].sort((a, b) => compareKeys(dateOf(a), dateOf(b)));
  const pinned = byDate(tasks.filter(({ starred }) => starred));
  const others = byDate(tasks.filter(({ starred }) => !starred));
  const alone = tasks.length > mostPerLane * lanes ? pinned : [...pinned, ...others];
  const together = alone === pinned && others.length > 0 ? [others as unknown as Together] : [];
  return [...alone.map((task): Together => [task]), ...together];
}

/** A place in the haze for a task without a date. The tasks look scattered, but each is always at the same place. */
function hazePlace(id: string): number {
  let hash = 0;
  for (const letter of id) hash = (Math.imul(hash, 31) + letter.charCodeAt(0)) >>> 0;
  return 0.25 + ((hash % 1000) / 1000) * 1.96;
}

/** Finds room for a block in its row: at the place of its date or, if that is taken, behind the blocks there. */
function findRoom(wanted: number, lanes: readonly (readonly number[])[]): { lane: number; place: number } {
  const blocking = (lane: readonly number[], place: number) =>
    lane.find((other) => Math.abs(other - place) < leastDistance);
  const free = lanes.findIndex((lane) => blocking(lane, wanted) === undefined);
  if (free >= 0) return { lane: free, place: wanted };
  const [first = []] = lanes;
  let place = wanted;
  while (place > leastPlace) {
    const other = blocking(first, place);
    if (other === undefined) break;
    place = other - pushedDistance;
  }
  return { lane: 0, place };
}

function placeItems(
  rows: readonly BeltRow[],
  byImpact: ReadonlyMap<BeltImpact, readonly Task[]>,
  basis: BeltBasis,
  today: DayKey,
): BeltItem[] {
  // Many tasks have the same date.
  const daysUntil = new Map<DayKey | null, number | null>();
  const daysOf = (task: Task): number | null => {
    const date = beltDateOf(task, basis);
    const known = daysUntil.get(date);
    if (known !== undefined) return known;
    const days = beltDaysUntil(date, today);
    daysUntil.set(date, days);
    return days;
  };
  return rows.flatMap((row) => {
    const byStretch = groupBy(byImpact.get(row.impact) ?? [], (task) => stretchOf(daysOf(task)));
    const blocks = [...byStretch.values()]
      .flatMap((tasks) => blocksOf(tasks, row.lanes, basis))
      .map((tasks) => ({ tasks, days: daysOf(tasks[0]) }))
      .sort((a, b) => dayToBeltPosition(b.days) - dayToBeltPosition(a.days));
    const taken: number[][] = Array.from({ length: row.lanes }, () => []);
    return blocks.map(({ tasks, days }): BeltItem => {
      const wanted = days === null ? hazePlace(tasks[0].id) : dayToBeltPosition(days) - beltBlockLength / 2;
      const room = findRoom(wanted, taken);
      const place = Math.min(greatestPlace, Math.max(leastPlace, room.place));
      taken[room.lane]?.push(place);
      return { tasks, row, lane: row.firstLane + room.lane, days, place };
    });
  });
}

const laidOut = derived(
  (plan, basis: BeltBasis, mode: BeltMode, hidden: string, today: DayKey): readonly Belt[] => {
    const hide = beltImpactRows.map(({ id }) => id).filter((id) => hidden.split(' ').includes(id));
    const settings = { basis, mode, hide };
    return beltGroups(plan, settings)
      .map(([known, tasks]): Belt => {
        const byImpact = groupBy(tasks, beltImpactOf);
        const rows = beltRows(settings, known.key, byImpact);
        return { ...known, rows, items: placeItems(rows, byImpact, basis, today) };
      })
      .filter(({ rows }) => rows.length > 0);
  },
);

/** The belts with their blocks, from the back to the front. A belt without rows is left out. */
export function layoutBelts(
  plan: PlanDocument,
  { basis, mode, hide }: BeltSettings,
  today: DayKey,
): readonly Belt[] {
  return laidOut(plan, basis, mode, hide.join(' '), today);
}
