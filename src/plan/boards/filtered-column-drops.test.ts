import { describe, expect, test } from 'vitest';
import { makeList, makePillar, makePlan } from '#kit/plans.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { filterDropMove } from './filtered-column-drops.ts';

const plan = makePlan({ pillars: [makePillar('Body')], lists: [makeList('Home')] });
// A Wednesday: the week has begun before, whether weeks start on Monday or Sunday.
const today = '2026-03-04';

describe('dropping a task on a filtered column', () => {
  test.each<[name: string, filter: TaskLens, expected: object]>([
    [
      'sets all that the filter asks for, in its order',
      { due: 'today', pillars: ['p-body'] },
      { label: 'file it under Body, and schedule it for today', pillarId: 'p-body', scheduledFor: today },
    ],
    [
      'leaves a task on its day when any day of the week will do',
      { due: 'week' },
      { label: 'move it into this week', scheduledFor: today, keepInWeek: expect.any(String) },
    ],
    ['takes the date off', { due: 'undated' }, { label: 'take the date off', scheduledFor: null }],
    [
      'takes off the shortlist',
      { shortlisted: false },
      { label: 'take it off the shortlist', shortlisted: false },
    ],
    ['opens again', { statuses: ['open'] }, { label: 'reopen it', status: 'open' }],
    [
      'passes over facets that are empty',
      { lists: ['l-home'], goals: [], sizes: [] },
      { label: 'move it to Home', listId: 'l-home' },
    ],
  ])('%s', (_name, filter, expected) => {
    expect(filterDropMove(plan, filter, today).move).toEqual(expected);
  });

  test.each<[why: RegExp, filter: TaskLens | undefined]>([
    [/not filtered/, undefined],
    [/what it excludes/, { lists: ['l-home'], except: ['lists'] }],
    [/filters on words/, { text: 'milk', lists: ['l-home'] }],
    [/several lists/, { lists: ['l-home', 'l-work'] }],
    [/being overdue/, { due: 'overdue' }],
    [/filters by size/, { pillars: ['p-body'], sizes: ['quick'] }],
    [/filters by repeat/, { repeating: false }],
    [/Nothing about this column/, { pillars: [] }],
  ])('refuses with a reason: %s', (why, filter) => {
    const { move, why: told } = filterDropMove(plan, filter, today);
    expect(move).toBeNull();
    expect(told).toMatch(why);
  });
});
