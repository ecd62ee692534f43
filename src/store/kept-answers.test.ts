import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { todayKey, weekDates } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { callOperation, operationNames, planWithAll } from '#kit/random-operations.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { evaluateFeed } from '#plan/feeds/feed.ts';
import { defaultFeedSpec, type FeedSpec } from '#plan/feeds/feed-spec.ts';
import { allOf, ruleCondition } from '#plan/feeds/ready-feeds.ts';
import { goalOpenTasks, goalTasks } from '#plan/goals/goal-queries.ts';
import { habitEntryState, lastDoneDate } from '#plan/habits/habit-marks.ts';
import { habitsOnPages } from '#plan/habits/habits-on-pages.ts';
import { boardItemCount } from '#plan/lists/board-reads.ts';
import { allTasksBadgeCount } from '#plan/navigation/task-badge.ts';
import { planReminders } from '#plan/reminders/reminder-rules.ts';
import { findTwinTasks } from '#plan/tasks/duplicate-tasks.ts';
import { openTasks, tasksByDay } from '#plan/tasks/task-queries.ts';
import { PlanStore } from './plan-store.ts';

const numRuns = Number(process.env.ORVANE_RUNS) || 60;

const feeds: readonly Partial<FeedSpec>[] = [
  { all: true, group: 'boardOnly', sort: 'time' },
  { all: true, group: 'pillar', sort: 'pillar', kinds: ['task', 'note', 'habit', 'vision'] },
  { rules: allOf(ruleCondition('day', 'within', 'thisWeek')), group: 'day', sort: 'impact' },
  { rules: allOf(ruleCondition('status', 'is', ['open', 'done'])), group: 'impact', sort: 'manual' },
  { rules: allOf(ruleCondition('quadrant', 'isNot', ['do'])), group: 'none', sort: 'title' },
];

/** The ids of what Feed Boxes show. */
const shownIn = (plan: PlanDocument) =>
  feeds.map((spec) =>
    evaluateFeed(plan, { ...defaultFeedSpec(), ...spec }, { done: { show: true, keep: 'day' } }).columns.map(
      ({ key, label, items }) => [key, label, ...items.map(({ id }) => id)],
    ),
  );

const idsOf = (records: readonly { id: string }[] = []) => records.map(({ id }) => id);

/** Cached answers about tasks, lists, goals and habits that the whole application uses, by ids. */
const toldOf = (plan: PlanDocument) => ({
  open: idsOf(openTasks(plan)),
  days: [null, ...weekDates('2026-03-02')].map((day) => idsOf(tasksByDay(plan).get(day))),
  lists: plan.lists.map((list) => boardItemCount(plan, list)),
  goals: plan.goals.map((goal) => [
    boardItemCount(plan, goal),
    ...idsOf([...goalTasks(plan, goal), ...goalOpenTasks(plan, goal)]),
  ]),
  habits: plan.habits.map(({ id }) => [lastDoneDate(plan, id), habitEntryState(plan, id, todayKey())]),
  shownHabits: idsOf(habitsOnPages(plan)),
  toDecide: allTasksBadgeCount(plan),
  reminders: planReminders(plan, todayKey()).map(({ key }) => key),
  twins: findTwinTasks(plan)
    .map(({ keep, drop }) => [keep.id, ...idsOf(drop)].join())
    .sort(),
});

test(
  'after any operations, all cached answers about a plan are the same as for a fresh copy of it',
  () => {
    setClock('2026-03-04T10:00:00.000Z');
    const plan = planWithAll();
    const operations = fc.array(
      fc.record({
        name: fc.constantFrom(...operationNames),
        numbers: fc.array(fc.nat(5039), { minLength: 12, maxLength: 12 }),
        undo: fc.boolean(),
      }),
      { maxLength: 20, size: 'max' },
    );
    fc.assert(
      fc.property(operations, (calls) => {
        const store = new PlanStore(structuredClone(plan), { save: async () => undefined });
        for (const { name, numbers, undo } of calls) {
          vi.setSystemTime(Date.now() + 60_000);
          callOperation(store, name, numbers);
          if (undo) store.undo();
          const unseen = structuredClone(store.data);
          expect(shownIn(store.data)).toEqual(shownIn(unseen));
          expect(toldOf(store.data)).toEqual(toldOf(unseen));
        }
      }),
      { numRuns },
    );
  },
  60_000 + numRuns * 500,
);
