import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf } from '#foundation/dates.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isTaskHiddenInView } from '#plan/lists/lists-on-pages.ts';
import { type PlayGrouping, playGroupFilter, playGroupName, playGroupOverrides } from './play-groups.ts';
import {
  daysOfWindow,
  finishedItems,
  type PlayItem,
  type PlayPeriod,
  periodWindow,
  plannedDay,
  plannedItems,
  playBoardNames,
  playItemOfTask,
} from './play-items.ts';

/** The result of an earlier period. */
export interface PastWindow {
  from: DayKey;
  /** How many items each group finished, for the four busiest groups. */
  groups: { n: number; hue: number }[];
  /** The tasks that were left over. */
  left: PlayItem[];
}

/** All that a building site shows of the plan. */
export interface SiteContents {
  /** Identifies the site. When it changes, the site starts afresh. */
  siteKey: string;
  by: PlayGrouping;
  period: PlayPeriod;
  /** The bricks, in the order in which they were finished. */
  finished: PlayItem[];
  /** What waits in the yard. */
  planned: PlayItem[];
  /** The three earlier periods, the oldest first. */
  past: PastWindow[];
}

type ItemFilter = (items: readonly PlayItem[]) => PlayItem[];

const mostPastGroups = 4;

const tasksByPlannedDay = derivedGroups('tasks', () => (task) => {
  const day = plannedDay(task);
  return day && task.status !== 'released' ? [day] : [];
});

/** The result of an earlier period: what was finished in it, and what was left over. */
export function pastWindow(
  plan: PlanDocument,
  period: PlayPeriod,
  back: number,
  by: PlayGrouping,
  filter: ItemFilter,
): PastWindow {
  const { from, to } = periodWindow(period, back);
  const groups = new Map<string, { n: number; hue: number }>();
  for (const item of filter(finishedItems(plan, from, to))) {
    const group = groups.get(playGroupName(item, by)) ?? { n: 0, hue: item.hue };
    group.n += 1;
    groups.set(playGroupName(item, by), group);
  }
  const planned = tasksByPlannedDay(plan);
  const left = daysOfWindow(from, to)
    .flatMap((day) => planned.get(day) ?? [])
    .filter(({ status, doneAt }) => status === 'open' || (doneAt && dateKeyOf(doneAt) > to))
    .filter((task) => !isTaskHiddenInView(plan, task, 'tasks'))
    .map((task) => playItemOfTask(plan, task, playBoardNames(plan)));
  return {
    from,
    groups: [...groups.values()].sort((a, b) => b.n - a.n).slice(0, mostPastGroups),
    left: filter(left),
  };
}

/** What the building site of a block shows. */
export function siteContents(plan: PlanDocument, block: Pick<Block, 'config'>): SiteContents {
  const by = block.config.by === 'pillar' ? 'pillar' : 'board';
  const period = block.config.period === 'day' ? 'day' : 'week';
  const { from, to } = periodWindow(period);
  const filter = playGroupFilter(plan, by, playGroupOverrides(block));
  const earlier = block.config.past === false ? [] : [3, 2, 1];
  return {
    siteKey: `${period}:${from}`,
    by,
    period,
    finished: filter(finishedItems(plan, from, to)),
    planned: filter(plannedItems(plan, from, to)),
    past: earlier.map((back) => pastWindow(plan, period, back, by, filter)),
  };
}
