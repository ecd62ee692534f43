import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { matchSearchFilters, parseSearchFilters } from './filter-tokens.ts';

const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Health')],
  goals: [makeGoal('Marathon', { pillarId: 'p-health' })],
  lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Errands')],
});
const tasks = [
  makeTask('today', { scheduledFor: day, createdAt: '2026-03-09T12:00:00Z' }),
  makeTask('left', { scheduledFor: '2026-03-01', listId: 'l-errands', createdAt: '2026-02-28T09:00:00Z' }),
  makeTask('run', { goalId: 'g-marathon', createdAt: '2026-03-09T12:00:00Z' }),
  makeTask('quiet', {
    kind: 'waiting',
    scheduledFor: '2026-03-01',
    createdAt: '2026-03-09T12:00:00Z',
    waiting: { person: 'Ann', since: '2026-02-24', nudgeOn: null, ghostAfterDays: 14 },
  }),
  makeTask('done', { status: 'done', scheduledFor: day }),
];

test.each([
  ['is:today', 'today done'],
  ['is:TODAY is:open', 'today'],
  ['is:s', ''],
  ['is:left', 'left'],
  ['is:sitting', 'left'],
  ['is:silent', 'quiet'],
  ['is:homeless is:unscheduled', 'run'],
  ['p:health', 'run'],
  ['in:errands g:marathon', 'left run'],
  ['p:xyz', ''],
  ['tag:home', ''],
  ['is:today is:undated', ''],
  ['is: :today note: 10:30 mum', 'today left run quiet done'],
])('the tokens of "%s" pass %s', (query, expected) => {
  const filters = parseSearchFilters(plan, query);
  const passed = tasks.filter((task) => matchSearchFilters(plan, task, filters, day));
  expect(passed.map((task) => task.title).join(' ')).toBe(expected);
});

test('a query is split into text, what was understood and what was not', () => {
  expect(parseSearchFilters(plan, '  call  is:today mum p:health list:health p:xyz tag:home is:zz ')).toEqual(
    {
      text: 'call mum',
      states: ['today'],
      where: [
        { raw: 'health', kind: 'pillar', id: 'p-health', name: 'Health' },
        { raw: 'xyz', kind: null, id: null, name: null },
      ],
      tags: [],
      unknown: ['p:xyz', 'tag:home', 'is:zz'],
      filtered: true,
    },
  );
});
