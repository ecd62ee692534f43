import { expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePillar, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import type { Task } from '#plan/document/task-types.ts';
import { beltPositionToDays, dayToBeltPosition, describeBeltDate } from './belt-days.ts';
import { beltDropChange } from './belt-drops.ts';
import { type Belt, beltDepth, layoutBelts } from './belt-layout.ts';
import { type BeltSettings, beltSettingsOf } from './belt-settings.ts';
import { beltSomedayTasks, beltTasks, doneTodayTasks } from './belt-tasks.ts';

const today = '2026-03-04';
const inDays = (days: number) => addDays(today, days);
const one: BeltSettings = { basis: 'scheduled', mode: 'one', hide: [] };

/** Some tasks of an impact, planned for a day that is some days away. */
function some(
  count: number,
  impact: Task['impact'],
  days: number | null,
  fields: Partial<Task> = {},
): Task[] {
  return Array.from({ length: count }, (_, n) =>
    makeTask(`${impact} ${days} ${fields.starred ?? ''} ${n}`, {
      impact: impact ?? null,
      scheduledFor: days === null ? null : inDays(days),
      ...fields,
    }),
  );
}

const layout = (tasks: Task[], settings: Partial<BeltSettings> = {}) =>
  layoutBelts(makePlan({ tasks }), { ...one, ...settings }, today);
const sizes = (belts: readonly Belt[]) =>
  belts.flatMap(({ items }) => items.map(({ tasks }) => tasks.length));

test('stored settings are used as far as they are valid', () => {
  const priorityBelt = { basis: 'soon', mode: 'pillar', hide: ['none', 'huge', 'low'], seen: today };
  expect(beltSettingsOf(makePlan({ settings: { priorityBelt } }))).toEqual({
    basis: 'scheduled',
    mode: 'pillar',
    hide: ['none', 'low'],
    seen: today,
  });
  expect(beltSettingsOf(makePlan())).toMatchObject(one);
});

test.each([
  [null, 1.4, null],
  [-5, 13.5, 0],
  [0, 13, 0],
  [1, 12, 1],
  [2, 11.2, 2],
  [5, 9.75, 5],
  [60, 4.7, 60],
  [200, 3.4, 120],
])('%s days away is at %s of the belt, which reads as %s', (days, place, read) => {
  expect(dayToBeltPosition(days)).toBeCloseTo(place);
  expect(beltPositionToDays(place)).toBe(read);
});

test('every place along the belt stands for a day, except the haze', () => {
  expect([3.19, 3.2, 3.3, 12.5, 14].map(beltPositionToDays)).toEqual([null, 120, 120, 1, 0]);
  expect(describeBeltDate('due', 1, today)).toBe('Due tomorrow');
  expect(describeBeltDate('scheduled', 2, today)).toBe('Planned Fri Mar 6');
  expect(describeBeltDate('due', null, today)).toBe('No deadline');
});

test('tasks ride the belt, rest in Someday, or lie with what was done on this day of the plan', () => {
  // It is half past midnight on the fourth there.
  setClock('2026-03-03T15:30:00Z', 'Asia/Tokyo');
  const done = (title: string, doneAt: string) => makeTask(title, { status: 'done', doneAt });
  const plan = makePlan({
    tasks: [
      makeTask('Ride'),
      makeTask('Rest', { reviewOff: true }),
      done('Before midnight', '2026-03-03T14:59:00.000Z'),
      done('After midnight', '2026-03-03T15:01:00.000Z'),
      done('Just now', '2026-03-03T15:29:00.000Z'),
    ],
  });
  const titles = (tasks: readonly Task[]) => tasks.map(({ title }) => title);
  expect(titles(beltTasks(plan))).toEqual(['Ride']);
  expect(titles(beltSomedayTasks(plan))).toEqual(['Rest']);
  expect(titles(doneTodayTasks(plan, today))).toEqual(['Just now', 'After midnight']);
});

test('a single belt has all rows that are switched on, even without tasks, and a fuller row has two lanes', () => {
  const lanes = (tasks: Task[], settings?: Partial<BeltSettings>) =>
    layout(tasks, settings).flatMap(({ rows }) => rows.map((row) => `${row.impact} ${row.lanes}`));
  expect(lanes([])).toEqual(['high 1', 'medium 1', 'low 1', 'none 1']);
  expect(lanes([], { hide: ['high', 'medium', 'low', 'none'] })).toEqual([]);
  const twoRows: Partial<BeltSettings> = { mode: 'pinned' };
  expect(lanes(some(6, 'high', 1), twoRows)).toEqual(['high 2']);
  expect(lanes([...some(6, 'high', 1), ...some(6, 'low', 1)], twoRows)).toEqual(['high 1', 'low 1']);
  const uneven = [...some(7, 'high', 1), ...some(3, null, 1)];
  expect(lanes(uneven, twoRows)).toEqual(['high 2', 'none 1']);
  expect(layout(uneven, twoRows).map(beltDepth)).toEqual([3]);
});

test('an impact that was removed counts as none, and its older field is still read', () => {
  const [belt] = layout([
    makeTask('Cleared', { impact: null, priority: 'high' }),
    makeTask('Older', { priority: 'high' }),
  ]);
  expect(belt?.items.map(({ tasks, row }) => `${tasks[0].title} ${row.impact}`)).toEqual([
    'Older high',
    'Cleared none',
  ]);
});

test.each([
  ['four without a Priority Pin', some(4, 'high', 1), [4]],
  ['a pinned one and three', [...some(3, 'high', 1), ...some(1, 'high', 2, { starred: true })], [1, 3]],
  [
    'three pinned ones and one',
    [...some(3, 'high', 1, { starred: true }), ...some(1, 'high', 1)],
    [1, 1, 1, 1],
  ],
  ['late ones and those of today', [...some(2, 'high', 0), ...some(2, 'high', -3)], [4]],
  ['three of tomorrow and one of next week', [...some(3, 'high', 1), ...some(1, 'high', 7)], [1, 1, 1, 1]],
])('%s in a stretch of a lane', (_what, tasks, blocks) => {
  // This many tasks in the row of another impact keep this row to a single lane.
  const belts = layout([...tasks, ...some(9, 'low', 1)]);
  expect(sizes(belts).sort()).toEqual([...blocks, 9].sort());
});

test('blocks stand at their date, and behind each other when that is taken', () => {
  const places = (tasks: Task[]) => layout(tasks).flatMap(({ items }) => items.map(({ place }) => place));
  const rounded = (tasks: Task[]) => places(tasks).map((place) => Number(place.toFixed(2)));
  expect(rounded(some(3, 'high', 0))).toEqual([12.63, 11.79, 10.95]);
  expect(rounded(some(1, 'high', 200))).toEqual([3.03]);
  expect(places([makeTask('Abc', { id: 't-abc' })])[0]).toBeCloseTo(1.0046);
  const crowd = places(some(40, 'high', 0, { starred: true }));
  expect(Math.min(...crowd)).toBe(0.05);
  const [wide] = layout(some(6, 'high', 0), { mode: 'impact' });
  expect(wide?.items.map(({ lane }) => lane)).toEqual([0, 1, 0, 0, 0, 0]);
});

test('tasks are split into belts by what they belong to', () => {
  const plan = makePlan({
    pillars: [makePillar('Work'), makePillar('Home')],
    goals: [makeGoal('Run')],
    projects: [makeProject('Shed'), makeProject('Roof')],
    lists: [
      makeList('Inbox'),
      makeList('Shed', { isDefault: true, projectId: 'pr-shed' }),
      makeList('Roof', { isDefault: true, projectId: 'pr-roof' }),
    ],
    tasks: [
      makeTask('a', { pillarId: 'p-home', starred: true }),
      makeTask('b', { goalId: 'g-run' }),
      makeTask('c', { pillarId: 'p-work', listId: 'l-shed', impact: 'low' }),
      makeTask('d', { pillarId: 'p-work', listId: 'l-roof' }),
    ],
  });
  const names = (mode: BeltSettings['mode'], hide: BeltSettings['hide'] = []) =>
    layoutBelts(plan, { ...one, mode, hide }, today).map(({ name, items }) => `${name} ${items.length}`);
  expect(names('pinned')).toEqual(['Everything else 3', 'Priority Pin 1']);
  expect(names('pinned', ['none'])).toEqual(['Everything else 1']);
  expect(names('pillar')).toEqual(['Work 2', 'Home 1', 'No pillar 1']);
  expect(names('impact', ['medium'])).toEqual(['High impact 0', 'Low impact 1', 'No impact set 3']);
  expect(names('list')).toEqual(['Inbox 1', 'No list 1', 'No list 1', 'Run 1']);
});

const task = (fields: Partial<Task>) => makeTask('Call', { impact: 'low', ...fields });
const at = (days: number | null, impact: 'high' | 'low' | 'none' = 'low', from?: number) =>
  ({ to: 'belt', place: dayToBeltPosition(days), impact, from }) as const;

test.each([
  ['to another day', task({ scheduledFor: today }), at(1), 'Planned tomorrow'],
  ['into the haze and another row', task({ scheduledFor: today }), at(null, 'high'), 'No date · High impact'],
  ['to the row without impact', task({}), at(null, 'none'), 'No impact set'],
  ['where it stands', task({ scheduledFor: inDays(7) }), at(7), undefined],
  ['late, straight across', task({ scheduledFor: inDays(-2) }), at(0, 'high'), 'High impact'],
  ['pushed back, straight across', task({ scheduledFor: today }), at(2, 'high', 11.3), 'High impact'],
  ['far off, straight across', task({ scheduledFor: inDays(200) }), at(120, 'high', 3.4), 'High impact'],
  ['done, onto what is done', task({ status: 'done' }), { to: 'done' } as const, undefined],
])('a task dropped %s', (_what, dropped, drop, said) => {
  expect(beltDropChange(dropped, drop, 'scheduled', today)?.said).toBe(said);
});
