/*
 * Checks which suggestion cards and menu shortcuts come out for a given plan and moment. A settled
 * plan keeps suggestions silent, so a test can switch on just the condition it is about through
 * records or settings. The plan then goes with a day and a minute count to the card builder or the
 * shortcut picker. Results are compared as ordered lists, because the order is part of what is
 * promised.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { type CoachContext, coachMenuPicks, liveCoachCards } from './coach-cards.ts';

// A Wednesday.
const today = '2026-03-04';
type Settings = Partial<ReturnType<typeof makePlan>['settings']>;
const at = (minutes: number, day = today): CoachContext => ({ day, minutes, google: true });
/**
 * 14 * 60 = 840 is the first minute that no longer counts as morning, and 17 * 60 = 1020 already
 * counts as evening.
 */
const [morning, afternoon, evening] = [9 * 60, 14 * 60, 17 * 60];

beforeEach(() => setClock(`${today}T09:00:00Z`));

/** A plan for which nothing is suggested, except because of the given records and settings. */
function settledPlan({ settings, ...records }: Parameters<typeof makePlan>[0] = {}) {
  // The pillar, vision, zone and linked list each settle one first step. Given records replace
  // these lists whole, while settings are merged one level deeper, so passing another setting
  // keeps plannedDays.
  return makePlan({
    lists: [makeList('Home', { gtaskListId: 'G-home' })],
    pillars: [makePillar('Work')],
    pillarVisions: [
      {
        id: 'v',
        pillarId: 'p-work',
        title: 'Craft',
        description: '',
        order: 0,
        createdAt: `${today}T00:00:00Z`,
      },
    ],
    timeBlocks: [{ id: 'z', name: 'Deep work', date: today, start: '09:00', end: '11:00', hue: 0 }],
    ...records,
    settings: { plannedDays: [today, '2026-03-05'], ...settings },
  });
}

const titles = (plan: ReturnType<typeof makePlan>, context = at(morning)) =>
  liveCoachCards(plan, context).map(({ title }) => title);

test('planning the day is suggested in the morning, planning the next one in the evening', () => {
  const onDay = { scheduledFor: today };
  const plan = settledPlan({
    settings: { plannedDays: [] },
    tasks: [makeTask('One', onDay), makeTask('Two', { ...onDay, status: 'done' })],
  });
  // Morning includes minute 240 but not 840, so 239 and 840 give no card, which the optional
  // access turns into undefined.
  const bodies = [239, 240, 839, afternoon, evening].map(
    (minute) => liveCoachCards(plan, at(minute))[0]?.body,
  );
  const plainToday = 'You haven’t planned today yet. 1 task on it.';
  expect(bodies).toEqual([
    undefined,
    plainToday,
    plainToday,
    undefined,
    '1 of 2 done today. Set tomorrow up before you finish.',
  ]);
});

// Either 3 overdue tasks or 5 candidates of any sort are enough: 2 + 2 stays below both limits,
// while 2 + 3 reaches only the second and gets the other title.
test('cleaning up is suggested once enough tasks need a decision', () => {
  const late = (count: number) =>
    Array.from({ length: count }, (_, index) => makeTask(`Late ${index}`, { scheduledFor: '2026-03-01' }));
  const undated = (count: number, day = '2026-02-01') =>
    Array.from({ length: count }, (_, at) => makeTask(`Some ${at}`, { createdAt: `${day}T09:00:00.000Z` }));
  const said = (tasks: ReturnType<typeof makeTask>[]) => titles(settledPlan({ tasks }));
  expect(said([...late(2), ...undated(2)])).toEqual([]);
  expect(said(late(3))).toEqual(['Clean up 3 overdue tasks']);
  expect(said([...late(2), ...undated(3)])).toEqual(['5 tasks have gone quiet']);
  // Tasks that were written down recently have not.
  expect(said(undated(9, today))).toEqual([]);
});

test('in a new plan, the first steps are suggested one after the other', () => {
  // Today counts as planned because the card for planning it has rank 10 and would come before the
  // first steps.
  const fresh = makePlan({ settings: { plannedDays: [today] } });
  const first = ['Start with your pillars', 'Set up dedicated zones', 'Link Google Tasks'];
  expect(titles(fresh)).toEqual(first);
  expect(titles(fresh, { ...at(morning), google: false }).at(-1)).toBe('Connect Google');
  // The vision step waits for a pillar. Adding one removes the card of rank 25 and lets in rank
  // 35, between the zones (30) and Google (40).
  fresh.pillars = [makePillar('Work')];
  expect(titles(fresh)).toEqual(['Set up dedicated zones', 'Make a Vision board', 'Link Google Tasks']);
});

test('a suggestion that was turned off stays away, and one that was put off comes back the next day', () => {
  const habits = [makeHabit('Run'), makeHabit('Read')];
  // Both cards have rank 15, so the stable sort leaves them in the order of the habits.
  const [run = '', read = ''] = titles(settledPlan({ habits }));
  expect([run, read]).toEqual(['Run: missed twice in a row', 'Read: missed twice in a row']);

  const left = (settings: Settings) => titles(settledPlan({ habits, settings }));
  expect(left({ coachNever: ['habits'] })).toEqual([]);
  expect(left({ coachNever: ['habit:hb-run'] })).toEqual([read]);
  // The id ends with the day since which the habit was missed, so putting it off covers this
  // streak and not a later one.
  const id = 'habit:hb-run:2026-03-02';
  // The stored day is the last on which the card stays away: today still hides it, yesterday no
  // longer does.
  expect(left({ coachSnooze: { [id]: today } })).toEqual([read]);
  expect(left({ coachSnooze: { [id]: '2026-03-03' } })).toEqual([run, read]);
});

test('the shortcuts fit the moment, and there are always three', () => {
  const picks = (context: CoachContext, settings: Settings = {}, focusShown = true, records = {}) =>
    coachMenuPicks(settledPlan({ settings, ...records }), context, { card: undefined, focusShown });

  // Shortcuts that fit come first and fillers follow. Focus is offered only while it isn't shown
  // elsewhere.
  expect(picks(at(afternoon), { plannedDays: [] }, false)).toEqual(['focus', 'planToday', 'planTomorrow']);
  expect(picks(at(evening), { plannedDays: [] })).toEqual(['planTomorrow', 'week', 'cleanup']);
  const habits = [makeHabit('Run')];
  expect(picks(at(morning), {}, true, { habits })).toEqual(['habits', 'week', 'cleanup']);
  // A Sunday, the last day of its week; and the end of a month.
  const sunday = at(evening, '2026-03-08');
  // Tomorrow starts a new week, so the week moves to the front; cleanup and month only fill up.
  expect(picks(sunday, { plannedDays: ['2026-03-09'] })).toEqual(['week', 'cleanup', 'month']);
  const monthEnd = at(morning, '2026-03-31');
  expect(picks(monthEnd, { plannedDays: ['2026-03-31', '2026-04-01'] })).toEqual([
    'month',
    'week',
    'cleanup',
  ]);
  // Once April is planned, the month falls back from first place to the last filler.
  const plannedMonths = ['2026-04'];
  expect(picks(monthEnd, { plannedDays: ['2026-03-31', '2026-04-01'], plannedMonths })).toEqual([
    'week',
    'cleanup',
    'month',
  ]);
});
