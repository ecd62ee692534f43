import { describe, expect, test } from 'vitest';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { SchedulingPreference } from '#plan/document/task-types.ts';
import { resolveSchedulingPreference } from './scheduling-preferences.ts';
import { isLinkedZone, zoneAcceptsTask, zoneHasHabit, zonesForDay } from './zones.ts';

const monday = '2026-04-13';
const tuesday = '2026-04-14';
const wednesday = '2026-04-15';

function makeZone(id: string, fields: Partial<TimeBlock> = {}): TimeBlock {
  return { id, name: id, hue: 160, date: monday, start: '09:00', end: '12:00', ...fields };
}

/** A zone held every Monday. */
function onMondays(start: string, end: string, fields: Partial<TimeBlock> = {}): TimeBlock {
  return makeZone('z', { windows: [{ id: 'w', day: 1, start, end }], ...fields });
}

describe('the zones of a day', () => {
  const hoursOn = (zone: TimeBlock, day: string) =>
    zonesForDay(makePlan({ timeBlocks: [zone] }), day).map(
      ({ from, start, end }) => `${from} ${start}–${end}`,
    );

  test('are cut at midnight when a window runs past it', () => {
    const night = onMondays('22:00', '06:00');
    expect(hoursOn(night, monday)).toEqual([`${monday} 22:00–24:00`]);
    expect(hoursOn(night, tuesday)).toEqual([`${monday} 00:00–06:00`]);
    expect(hoursOn(onMondays('22:00', '00:00'), tuesday)).toEqual([]);
    for (const skip of [[monday], [`${monday}#w`]]) {
      const skipped = { ...night, skip };
      expect([...hoursOn(skipped, monday), ...hoursOn(skipped, tuesday)]).toEqual([]);
    }
  });

  test('follow an occurrence that was moved, until it is skipped', () => {
    const key = `${monday}#w`;
    const moved = onMondays('09:00', '12:00', {
      moved: { [key]: { date: wednesday, start: '14:00', end: '16:00' } },
    });
    expect(hoursOn(moved, monday)).toEqual([]);
    expect(hoursOn(moved, wednesday)).toEqual([`${monday} 14:00–16:00`]);
    expect(hoursOn({ ...moved, skip: [key] }, wednesday)).toEqual([]);
  });

  test('are found for a zone without windows between its first and last day', () => {
    const zone = makeZone('z', {
      repeat: [1, 3],
      until: wednesday,
      skip: [monday],
      moved: { [wednesday]: { date: tuesday, start: '07:00', end: '08:00' } },
    });
    expect(hoursOn(zone, monday)).toEqual([]);
    expect(hoursOn(zone, tuesday)).toEqual([`${wednesday} 07:00–08:00`]);
    const plain = { ...zone, skip: [], moved: {} };
    expect(
      ['2026-04-08', monday, tuesday, wednesday, '2026-04-20'].map((day) => hoursOn(plain, day).length),
    ).toEqual([0, 1, 0, 1, 0]);
    expect([monday, '2026-04-20'].map((day) => hoursOn(makeZone('once'), day).length)).toEqual([1, 0]);
  });

  test('leave out the Do not schedule zone unless asked', () => {
    const plan = makePlan({ timeBlocks: [onMondays('20:00', '23:00', { dns: true }), makeZone('work')] });
    expect(zonesForDay(plan, monday).map(({ block }) => block.id)).toEqual(['work']);
    expect(zonesForDay(plan, monday, { dns: true }).map(({ block }) => block.id)).toEqual(['work', 'z']);
  });
});

test('a zone takes what is linked to it, and a task that is assigned to it', () => {
  const work = makeZone('work', { boardIds: ['l-work'] });
  const health = makeZone('health', { pillarIds: ['p-health'] });
  const running = makeZone('running', { habitIds: ['hb-run'] });
  const open = makeZone('open');
  const never = makeZone('never', { dns: true, boardIds: ['l-work'], habitIds: ['hb-run'] });
  const ofGone = makeZone('ofGone', { boardIds: ['l-gone'], pillarIds: ['p-gone'], habitIds: ['hb-gone'] });
  const zones = [work, health, running, open, never, ofGone];
  const plan = makePlan({
    timeBlocks: zones,
    lists: [makeList('Work'), makeList('Gym', { pillarId: 'p-health' })],
    pillars: [makePillar('Health')],
    habits: [makeHabit('Run')],
  });
  const takers = (fields: object) =>
    zones.filter((zone) => zoneAcceptsTask(plan, zone, makeTask('x', fields))).map(({ id }) => id);

  expect(takers({ listId: 'l-work' })).toEqual(['work']);
  expect(takers({ listId: 'l-gym' })).toEqual(['health']);
  expect(takers({ listId: 'l-work', zoneId: 'open' })).toEqual(['open']);
  expect(takers({ listId: 'l-work', zoneId: 'deleted' })).toEqual(['work']);
  expect(zones.filter((zone) => zoneHasHabit(zone, { id: 'hb-run' }))).toEqual([running]);
  expect(zones.filter((zone) => isLinkedZone(plan, zone))).toEqual([work, health, running]);
});

function mornings(fields: Partial<SchedulingPreference> = {}): SchedulingPreference {
  return { windows: [{ days: [2, 1], from: '08:00', to: '10:00' }], ...fields };
}

test('a scheduling preference is taken from the nearest place that has one', () => {
  const appliesTo = (kind: 'board' | 'pillar' | 'tag', id: string) => ({
    ...mornings(),
    appliesTo: { kind, id },
  });
  const plan = makePlan({
    lists: [makeList('Work'), makeList('Gym', { pillarId: 'p-health' }), makeList('Home')],
    goals: [makeGoal('Marathon', { schedPref: mornings() })],
    settings: {
      schedule: {
        rules: [
          { ...appliesTo('tag', 'deep'), label: 'Deep work' },
          { ...appliesTo('pillar', 'p-health'), label: 'Health' },
          { ...appliesTo('board', 'l-work'), label: 'Office' },
          { ...mornings(), windows: [{ days: [], from: '08:00', to: '10:00' }], label: 'Says nothing' },
        ],
      },
    },
  });
  const from = (fields: object) =>
    resolveSchedulingPreference(plan, { kind: 'task', task: makeTask('x', fields) }).from;

  expect(from({ schedPref: mornings(), goalId: 'g-marathon' })).toBe('this task');
  expect(from({ goalId: 'g-marathon' })).toBe('the Marathon list');
  expect(from({ listId: 'l-work', tags: ['deep'] })).toBe('your “Office” rule');
  expect(from({ listId: 'l-gym', tags: ['deep'] })).toBe('your “Health” rule');
  expect(from({ listId: 'l-home', tags: ['deep'] })).toBe('your “Deep work” rule');
  expect(from({ listId: 'l-home' })).toBe('your open time');
  const habit = makeHabit('Run', { goalId: 'g-marathon' });
  expect(resolveSchedulingPreference(plan, { kind: 'habit', habit }).from).toBe('the Marathon list');
  plan.settings.schedule?.rules?.push(mornings());
  expect(from({ listId: 'l-home' })).toBe('your “general” rule');
});
