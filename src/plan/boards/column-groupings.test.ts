import { expect, test } from 'vitest';
import { clockOf } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import { columnDrop, type Grouping, groupings, noDropReason, partOfDay } from './column-groupings.ts';

const today = '2026-03-10';

const makePlanStore = () =>
  makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Errands')],
    pillars: [makePillar('Health')],
    goals: [makeGoal('Run')],
    tasks: [makeTask('Shoes', { listId: 'l-inbox' })],
  });

// A value for each grouping whose columns are not known beforehand.
const known: Readonly<Record<string, string>> = {
  pillar: 'p-health',
  goal: 'g-run',
  list: 'l-errands',
  tag: 'shop',
  day: today,
};

test.each(Object.entries<Grouping>(groupings))(
  'a task dropped on a column grouped by %s is in that column afterwards',
  (id, by) => {
    setClock(`${today}T10:00:00Z`);
    const values = by.columns?.(makePlanStore().data).map((column) => column.id) ?? [known[id] ?? ''];
    const refused = values.filter((value) => {
      const store = makePlanStore();
      const move = columnDrop(by, value, { plan: store.data, today });
      if (!move) return true;
      store.applyMove('t-shoes', move);
      const [task] = store.data.tasks;
      expect(task && by.valuesOf(taskItem(task), { plan: store.data, today })).toContain(value);
      return false;
    });
    const isSettable = by.drop !== undefined;
    expect(refused).toEqual(isSettable ? values.filter((value) => value === 'overdue') : values);
  },
);

test('a drop keeps a day that already fits the column, and tells what it changes or why it changes nothing', () => {
  const at = { plan: makePlanStore().data, today };
  expect(columnDrop(groupings.due, 'week', at)).toEqual({
    label: 'Schedule it for tomorrow',
    scheduledFor: '2026-03-11',
    keepFrom: '2026-03-11',
    keepTo: '2026-03-17',
  });
  expect(columnDrop(groupings.due, 'later', at)?.label).toBe('Schedule it for Thu Apr 9');
  expect(columnDrop(groupings.time, 'afternoon', at)?.label).toBe('Set it for the afternoon');
  expect(noDropReason('due', 'overdue')).toContain('being overdue');
  expect(noDropReason('pillar', '~none')).toContain('no pillar');
  expect(noDropReason('tag', '~none')).toContain('untagged work');
  expect(noDropReason('column', 'repeating')).toContain('Nothing about this column');
});

test.each([
  ['09:00', '13:00', '18:00', '12:00', '17:00'],
  ['09:00', '13:00', '16:30', '12:00', '16:30'],
  ['08:00', '11:15', '20:00', '11:15', '17:00'],
  ['12:30', '17:30', '19:00', '12:31', '17:31'],
  // The evening isn't after the afternoon.
  ['09:00', '16:45', '16:30', '12:00', '17:00'],
])(
  'with %s, %s and %s as own times of day, the afternoon begins at %s and the evening at %s',
  (morning, afternoon, evening, noon, night) => {
    const plan = makePlan({ settings: { dayTimes: { morning, afternoon, evening } } as never });
    const partAt = (minute: number) => partOfDay(plan, clockOf(minute));
    const begins = (part: string) =>
      clockOf(Array.from({ length: 1440 }, (_, at) => partAt(at)).indexOf(part));
    expect([begins('morning'), begins('afternoon'), begins('evening')]).toEqual(['00:00', noon, night]);
    expect([partOfDay(plan, null), partAt(1439)]).toEqual(['any', 'evening']);
  },
);
