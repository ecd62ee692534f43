import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { tasksMatching } from '#plan/tasks/task-search.ts';
import { describeSearchFilters, isTypingFilterToken, suggestSearchFilters } from './filter-suggestions.ts';
import { parseSearchFilters, type SearchFilters } from './filter-tokens.ts';

const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Health'), makePillar('Home')],
  goals: ['Marathon', 'Sleep'].map((title) => makeGoal(title, { pillarId: 'p-health' })),
  lists: [
    makeList('Inbox', { isInbox: true }),
    makeList('Home repairs', { pillarId: 'p-home' }),
    makeList('Errands'),
    makeList('Health'),
  ],
  tasks: [
    makeTask('Call the doctor', { pillarId: 'p-health', scheduledFor: day }),
    makeTask('Call the plumber', { listId: 'l-home-repairs' }),
    makeTask('Long run', {
      goalId: 'g-marathon',
      links: [{ kind: 'goal', id: 'g-sleep' }],
      listId: 'l-errands',
    }),
    makeTask('Call the bank', { status: 'done', scheduledFor: day }),
  ],
});

const find = (filters: SearchFilters) => tasksMatching(plan, openTasks(plan), filters, day);

test('a token being typed is completed, the one that finds most first', () => {
  const suggest = (text: string) =>
    suggestSearchFilters(plan, text, find, day).map(({ insert, count }) => `${insert} ${count}`);
  expect(suggest('call is:t')).toEqual(['call is:today 1']);
  expect(suggest('in:rep')).toEqual(['in:repairs 1']);
  expect(suggest('g:')[0]).toBe('p:health 2');
  expect(suggest('g:sl')).toEqual(['g:sleep 1']);
  expect(suggest('call').concat(suggest('note:x'), suggest(':today'), suggest('tag:ho'))).toEqual([]);
});

test('each suggestion finds its place, and as many tasks as it says', () => {
  for (const text of ['', 'call ', 'is:unscheduled p:', 'in:errands p:', 'in:errands is:', 'p:zebra in:']) {
    const suggestions = suggestSearchFilters(plan, text, find, day, 20);
    expect(suggestions.length).toBeGreaterThan(4);
    for (const { label, insert, count } of suggestions) {
      const filters = parseSearchFilters(plan, insert);
      if (!label.startsWith('is:')) expect(filters.where.at(-1)?.name).toBe(label.replace(/^\w+:/, ''));
      expect(`${insert}: ${count}`).toBe(`${insert}: ${find(filters).length}`);
    }
  }
});

test('a query is described in words', () => {
  const told = (text: string) => describeSearchFilters(parseSearchFilters(plan, text));
  expect(told('is:open is:today p:health in:errands call')).toBe('open, today, in Health or Errands');
  expect(told('call')).toBeNull();
  expect(told('p:zebra')).toBeNull();
});

test.each([
  ['call i', true],
  ['pil', true],
  ['IN:he', true],
  ['', false],
  ['call ', false],
  ['note:x', false],
  ['call', false],
  [':today', false],
])('"%s" ends in a token: %s', (text, typing) => {
  expect(isTypingFilterToken(text)).toBe(typing);
});
