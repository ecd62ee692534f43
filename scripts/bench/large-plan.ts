/*
 * Builds a large, repeatable plan for the measurements. One seeded generator feeds every random
 * pick, so an added, removed or moved draw changes all content made after it. Records refer to
 * each other by ids computed from their index, which means that counts and id patterns must change
 * together. Lists are made first and completed later, with lanes for the widest one and goals for
 * the second half. The finished plan goes through the upgrade before it is returned.
 */
import { addDays, todayKey } from '#foundation/dates.ts';
import {
  makeEvent,
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeTask,
} from '#kit/plans.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { defaultFeedSpec, type FeedSpec } from '#plan/feeds/feed-spec.ts';
import { allOf, ruleCondition } from '#plan/feeds/ready-feeds.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';

/**
 * Splitting at any run of whitespace makes the line breaks and indentation count as single
 * separators.
 */
const words =
  `call buy write read plan check send book fix clean draft review order pack paint train cook measure
  sort mend the a new old next last weekly small garden report kitchen letter ticket invoice bicycle window lamp
  coat passport budget slides recipe contract for with from before after dinner school office trip winter`.split(
    /\s+/,
  );

const day = (value: string) => allOf(ruleCondition('day', 'within', value));

/** Typical Feed Boxes: what is next, overdue, waiting or forgotten, by date, list and pillar. */
const feeds: readonly Partial<FeedSpec>[] = [
  { kinds: ['task', 'habit'], rules: day('today'), group: 'type' },
  { rules: day('past'), group: 'none', sort: 'time' },
  { rules: day('week'), group: 'day' },
  { rules: day('next7'), group: 'columns' },
  { all: true, group: 'board' },
  { all: true, group: 'pillar', sort: 'impact' },
  { rules: allOf(ruleCondition('pinned', 'yes')), group: 'none' },
  { rules: allOf(ruleCondition('day', 'undated')), group: 'boardOnly', split: 'starred' },
  { kinds: ['note'], all: true, shape: 'wall', sort: 'added' },
  { kinds: ['habit'], all: true, group: 'timeOfDay' },
];

/** A view with a row for each of them. */
const gathered: Dashboard = {
  id: 'db-gathered',
  name: 'Gathered',
  order: 0,
  rows: feeds.map((spec, index) => ({
    id: `row-${index}`,
    height: 0,
    columns: [
      {
        id: `column-${index}`,
        blocks: [{ id: `feed-${index}`, kind: 'feed', config: { feed: { ...defaultFeedSpec(), ...spec } } }],
      },
    ],
  })),
};

/** The list with 40 columns and 2,000 tasks. */
export const widestList = 'l-0';
/**
 * Both the lanes and the tasks' lane ids derive from this number; 2,000 tasks over 40 lanes give
 * 50 in each.
 */
const widestColumns = 40;

/** A plan as after years of use. It is the same for every run, except that its days are around the current one. */
export function largePlan(taskCount = 10_000): PlanDocument {
  // A new generator for each call lets every plan start from the same sequence.
  const random = randomFrom(20_240_605);
  // Gives a whole number from 0 to n - 1, so it can serve as an index.
  const below = (n: number) => Math.floor(random() * n);
  const text = (length: number) => Array.from({ length }, () => words[below(words.length)]).join(' ');
  const many = <Item>(count: number, make: (index: number) => Item) =>
    Array.from({ length: count }, (_, i) => make(i));
  const person = { name: 'Ann' };
  const today = todayKey();
  /** A time that is so many half hours after eight in the morning. */
  const clock = (halfHours: number) =>
    `${String(8 + Math.floor(halfHours / 2)).padStart(2, '0')}:${halfHours % 2 ? '30' : '00'}`;
  // The hour lies between 08 and 19. Each call draws a number, even for the same day.
  const stamp = (day: string) => `${day}T${String(8 + below(12)).padStart(2, '0')}:15:00.000Z`;

  const pillars = many(8, (i) => makePillar(`Pillar ${i}`, { id: `p-${i}`, order: i, satisfaction: 3 }));
  const lists = many(200, (i) =>
    makeList(text(2), { id: `l-${i}`, order: i, pillarId: pillars[i % pillars.length]?.id ?? null }),
  );
  // The first list has the id 'l-0', which must stay equal to `widestList`.
  const [widest] = lists;
  if (widest) widest.lanes = many(widestColumns, (i) => ({ id: `ln-${i}`, name: text(1), order: i }));
  const tasks = many(taskCount, (i) => {
    // Days run from 20 before today to 99 after it.
    const day = addDays(today, below(120) - 20);
    const changed = stamp(day);
    // Every third task has no day. Start times go to tasks 1, 13, 25 and so on, which always have
    // one, because 12k + 1 is never divisible by 3. The first 2,000 tasks fill the widest list,
    // and the others are spread over 'l-1' to 'l-199'.
    return makeTask(text(3 + below(5)), {
      id: `t-${i}`,
      ...(i < 2_000
        ? { listId: widestList, laneId: `ln-${i % widestColumns}` }
        : { listId: `l-${1 + below(199)}` }),
      order: i,
      scheduledFor: i % 3 ? day : null,
      scheduledStart: i % 12 === 1 ? clock(below(24)) : null,
      createdAt: stamp(addDays(day, -below(60))),
      updatedAt: changed,
      fieldAt: { title: changed, scheduledFor: changed, status: changed, order: changed },
      note: i % 4 ? '' : text(30),
      history: many(2, (n) => ({
        id: `h-${i}-${n}`,
        at: changed,
        by: person,
        what: text(3),
        how: 'changed',
      })),
    });
  });
  // Only habits 0, 10 and 20 have a time: 08:00, 13:00 and 18:00.
  const habits = many(30, (i) =>
    makeHabit(text(3), { id: `hb-${i}`, order: i, at: i % 10 ? null : clock(i) }),
  );
  // Gives each of the 30 habits one entry a day for 1,000 days. Entry 65 belongs to 'hb-5', two
  // days ago.
  const habitEntries = many(30_000, (i) => {
    const date = addDays(today, -Math.floor(i / habits.length));
    return { habitId: `hb-${i % habits.length}`, date, state: 'done' as const, markedAt: stamp(date) };
  });
  const notes = many(2_000, (i) => {
    // The same text serves as plain body and as HTML; it needs no escaping because the words
    // contain no markup characters.
    const body = text(60);
    return makeNote(text(4), { id: `n-${i}`, body, html: `<p>${body}</p>`, updatedAt: stamp(today) });
  });
  const events = many(3_000, (i) => {
    // The latest start is 17:30 and the latest end 19:30, so an event ends after it starts and on
    // the same day.
    const start = below(20);
    return makeEvent(text(3), addDays(today, below(400) - 300), {
      id: `ev-${i}`,
      description: text(10),
      start: clock(start),
      end: clock(start + 1 + below(4)),
    });
  });
  // The remainders mix the variants: of 100 goals, 40 are active, 40 dormant and 20 achieved, and
  // every second one has a quantity.
  const goals = many(100, (i) =>
    makeGoal(text(4), {
      id: `g-${i}`,
      order: i,
      pillarId: pillars[i % pillars.length]?.id ?? null,
      status: (['active', 'active', 'dormant', 'dormant', 'achieved'] as const)[i % 5] ?? 'active',
      targetDate: i % 3 ? addDays(today, below(700)) : null,
      horizon: i % 4 ? { n: 1 + below(12), unit: 'years' } : null,
      measure:
        i % 2
          ? { kind: 'quantity', unit: 'km', start: 0, current: below(100), target: 100, milestoneStep: null }
          : { kind: 'binary', done: false },
    }),
  );
  // Each goal has a list.
  lists.slice(100).forEach((list, i) => {
    // The slice holds the same list objects, so this changes `lists` itself: 'l-150' serves
    // 'g-50'.
    list.servesGoalId = `g-${i}`;
  });
  const work = { id: 'home', name: 'Work', hue: 210, enabled: true, writable: true };
  const calendar = { connectedAs: null, lastSyncedAt: null, lastError: null, sources: [work] };
  return upgradePlan(
    makePlan({
      pillars,
      goals,
      lists,
      tasks,
      habits,
      habitEntries,
      notes,
      events,
      calendar,
      dashboards: [gathered],
      // Somebody who has used the application for years has answered this question long ago.
      settings: { calendarInviteSeen: true },
    }),
  );
}

/** Random numbers from 0 to 1 that only depend on the seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    // `| 0` keeps the state within 32 bits, where it wraps around instead of growing.
    state = (state + 0x6d2b79f5) | 0;
    // `Math.imul` keeps the low 32 bits exact, which a plain product of such large numbers would
    // lose.
    let value = Math.imul(state ^ (state >>> 15), 1 | state);
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
    // `>>> 0` makes the value unsigned, and dividing by 2 to the power of 32 keeps the result
    // below 1, so `below(n)` never reaches n.
    return ((value ^ (value >>> 14)) >>> 0) / 4_294_967_296;
  };
}
