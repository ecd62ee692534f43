import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import { listActivity } from '#plan/changes/activity.ts';
import type { BoardEntry, PlanList } from '#plan/document/board-types.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { ActivityEntry, ActivityKind } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { doneMinutesByPillar } from './pillar-time.ts';
import {
  isListOffBalance,
  isNotUserPillar,
  isOffBalanceTask,
  isSourceOffBalance,
  pillarWeeklyTarget,
  resolveTaskPillar,
  userPillars,
} from './pillars.ts';

/** A list with the name and icon that it has in the sidebar. */
export interface BalanceList {
  list: PlanList;
  board: BoardEntry;
}

/** What counts for no pillar, either because none was chosen or because the person has left it out of the balance. */
export interface PillarAudit {
  calendars: CalendarSource[];
  lists: BalanceList[];
  /** Those with a day first, in its order. Tasks of secluded lists are never named. */
  tasks: Task[];
  leftOut: { calendars: CalendarSource[]; lists: BalanceList[] };
}

const afterEveryDay = '~';

/** Collects what counts for no pillar of the person's own. */
export const pillarAudit = derived((plan): PillarAudit => {
  const calendars = calendarSources(plan);
  const lists = listBoards(plan).flatMap((board) => {
    const list = board.kind === 'list' ? recordById(plan.lists, board.id) : undefined;
    return list ? { list, board } : [];
  });
  return {
    calendars: calendars.filter(
      ({ enabled, consumesCapacity, offBalance, pillarId }) =>
        enabled && consumesCapacity && !offBalance && isNotUserPillar(plan, pillarId),
    ),
    lists: lists.filter(
      ({ list }) => !list.isInbox && !list.offBalance && isNotUserPillar(plan, list.pillarId),
    ),
    tasks: sortedBy(
      plan.tasks.filter(
        (task) =>
          task.status === 'open' &&
          !isOffBalanceTask(plan, task) &&
          !isListSecluded(plan, task.listId) &&
          isNotUserPillar(plan, resolveTaskPillar(plan, task)),
      ),
      ({ scheduledFor }) => scheduledFor ?? afterEveryDay,
      compareKeys,
    ),
    leftOut: {
      calendars: calendars.filter(({ offBalance }) => offBalance),
      lists: lists.filter(({ list }) => list.offBalance),
    },
  };
});

const mostActivity = 150;

/** The latest activity, without that of secluded lists, and of lists and calendars that are left out of the balance. */
export const balanceActivity = derived((plan, kind: ActivityKind | 'all'): ActivityEntry[] =>
  listActivity(plan, kind, Number.POSITIVE_INFINITY)
    .filter(
      ({ listId, sourceId = '' }) =>
        !isListOffBalance(plan, listId) &&
        !isListSecluded(plan, listId) &&
        !isSourceOffBalance(plan, sourceId),
    )
    .slice(0, mostActivity),
);

/** Where the time of a week went. */
export interface BalanceWeek {
  pillars: { pillar: Pillar; minutes: number; targetMinutes: number }[];
  /** Time that went into no pillar. */
  otherMinutes: number;
  /** The percentage of all time that went into pillars; undefined if there was none at all. */
  share: number | undefined;
}

/** Adds up the time of the week that starts on a day; what served several pillars is divided between them. */
export function balanceWeek(plan: PlanDocument, start: DayKey): BalanceWeek {
  const spent = [...doneMinutesByPillar(plan, start, addDays(start, 6), { split: true })].map(
    ([id, { maintainMin, buildMin }]) => ({ id, minutes: maintainMin + buildMin }),
  );
  const sum = (some: typeof spent) => some.reduce((total, { minutes }) => total + minutes, 0);
  const otherMinutes = sum(spent.filter(({ id }) => isNotUserPillar(plan, id)));
  const all = sum(spent);
  return {
    pillars: userPillars(plan).map((pillar) => ({
      pillar,
      minutes: sum(spent.filter(({ id }) => id === pillar.id)),
      targetMinutes: Math.round(pillarWeeklyTarget(pillar) * 60),
    })),
    otherMinutes,
    share: all > 0 ? Math.round(((all - otherMinutes) / all) * 100) : undefined,
  };
}
