import { describe, expect, test } from 'vitest';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import { doNotScheduleZone, zonesForDay } from '#plan/calendar/zones.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { SchedulingPreference } from '#plan/document/task-types.ts';
import { migrateTimeBlocks } from './zones.ts';

const monday = '2026-04-13';
const tuesday = '2026-04-14';
const wednesday = '2026-04-15';

function makeZone(id: string, fields: Partial<TimeBlock> = {}): TimeBlock {
  return { id, name: id, hue: 160, date: monday, start: '09:00', end: '12:00', ...fields };
}

function mornings(fields: Partial<SchedulingPreference> = {}): SchedulingPreference {
  return { windows: [{ days: [2, 1], from: '08:00', to: '10:00' }], ...fields };
}

describe('bringing zones into their present form', () => {
  const windowTexts = ({ windows = [] }: TimeBlock) =>
    windows.map(({ id, day, start, end }) => `${id}: ${day} ${start}–${end}`);

  test('adds the Do not schedule zone, once', () => {
    const plan = makePlan();
    migrateTimeBlocks(plan);
    const zone = doNotScheduleZone(plan);
    expect(zone).toMatchObject({ id: 'zone-dns', start: '21:00', end: '07:00' });
    expect(zone?.windows).toHaveLength(7);
    const before = structuredClone(plan);
    migrateTimeBlocks(plan);
    expect(plan).toEqual(before);
  });

  test('keeps the older bounds of the day in it', () => {
    const blocked = [
      { days: [1, 2], from: '12:00', to: '13:00' },
      { days: [3], from: '12:00', to: '12:00' },
    ];
    const plan = makePlan({ settings: { schedule: { dayFrom: '06:30', dayTo: '22:00', blocked } } });
    migrateTimeBlocks(plan);
    const windows = windowTexts(doNotScheduleZone(plan) ?? makeZone('none'));
    expect(windows.slice(6)).toEqual(['n6: 6 22:00–06:30', 'b0-1: 1 12:00–13:00', 'b0-2: 2 12:00–13:00']);
    expect(plan.settings.schedule).toEqual({});
  });

  test('gives weekly windows to repeating zones, but none to a zone that has ended', () => {
    const moved = { date: tuesday, start: '10:00', end: '11:00' };
    const weekly = makeZone('weekly', { repeat: [1, 3], moved: { [monday]: moved }, skip: [wednesday] });
    const ended = makeZone('ended', { repeat: [1], until: '2026-04-30' });
    const plan = makePlan({ timeBlocks: [weekly, ended] });
    const occurrences = () =>
      [monday, tuesday, wednesday, '2026-04-20', '2026-05-04'].map((day) =>
        zonesForDay(plan, day).map(({ block, from, start }) => `${block.id} ${from} ${start}`),
      );
    const before = occurrences();
    migrateTimeBlocks(plan);
    expect(windowTexts(weekly)).toEqual(['w1: 1 09:00–12:00', 'w3: 3 09:00–12:00']);
    expect(occurrences()).toEqual(before);
  });

  test('turns older scheduling preferences into zones', () => {
    const plan = makePlan({
      lists: [
        makeList('Work', { schedPref: mornings() }),
        makeList('Garden list', { isDefault: true, projectId: 'pr-garden' }),
      ],
      goals: [makeGoal('No list', { schedPref: mornings() })],
      projects: [makeProject('Garden', { schedPref: mornings({ strict: false }) })],
      pillars: [makePillar('Health')],
      habits: [makeHabit('Run', { schedPref: mornings() })],
      tasks: [
        makeTask('Fits', {
          schedPref: { windows: [1, 2].map((day) => ({ days: [day], from: '08:00', to: '10:00' })) },
        }),
        makeTask('Fits only a day', { schedPref: { windows: [{ days: [1], from: '09:00', to: '12:00' }] } }),
      ],
      timeBlocks: [makeZone('once')],
      settings: {
        schedule: {
          rules: [
            { ...mornings(), appliesTo: { kind: 'pillar', id: 'p-health' } },
            { ...mornings(), appliesTo: { kind: 'tag', id: 'deep' } },
          ],
        },
      },
    });
    migrateTimeBlocks(plan);

    const zones = (plan.timeBlocks ?? []).filter(({ id }) => id.startsWith('tb-fold-'));
    const links = ({ boardIds = [], pillarIds = [], habitIds = [] }: TimeBlock) => [
      ...boardIds,
      ...pillarIds,
      ...habitIds,
    ];
    expect(zones.map((zone) => [zone.name, ...links(zone)])).toEqual([
      ['Work', 'l-work'],
      ['Garden', 'l-garden-list'],
      ['Health', 'p-health'],
      ['#deep'],
      ['Run', 'hb-run'],
    ]);
    expect(zones.slice(0, 1).flatMap(windowTexts)).toEqual(['f0-1: 1 08:00–10:00', 'f0-2: 2 08:00–10:00']);
    expect([plan.lists[0], plan.projects[0], plan.habits[0]].map((record) => record?.outsideZones)).toEqual([
      false,
      undefined,
      false,
    ]);
    expect(plan.goals[0]?.schedPref).toEqual(mornings());
    expect(plan.tasks.map(({ zoneId, schedPref }) => [zoneId, !!schedPref])).toEqual([
      [zones[0]?.id, false],
      [undefined, true],
    ]);
    const before = structuredClone(plan);
    migrateTimeBlocks(plan);
    expect(plan).toEqual(before);
  });
});
