import { expect, test } from 'vitest';
import { makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import {
  defaultListOfGoal,
  goalsOfNote,
  goalsOfTask,
  listLinksOf,
  listsOfCalendar,
  listsOfNote,
  pillarFields,
  pillarIdsOf,
  updatedLinks,
} from './record-links.ts';

test('the main link of a record comes first and nothing is named twice', () => {
  const links = [
    { kind: 'goal' as const, id: 'g1' },
    { kind: 'goal' as const, id: 'g2' },
    { kind: 'list' as const, id: 'l1' },
  ];
  expect(goalsOfTask(makeTask('Run', { goalId: 'g2', links }))).toEqual(['g2', 'g1']);

  const note = makeNote('Plan', { attachedToType: 'goal', attachedToId: 'g3', links });
  expect(goalsOfNote(note)).toEqual(['g3', 'g1', 'g2']);
  expect(listsOfNote(note)).toEqual(['l1']);
  expect(listsOfCalendar({ taskListId: 'l1', links })).toEqual(['l1']);

  expect(pillarIdsOf({ pillarId: 'p1', pillarIds: ['p2', '', 'p2', 'p1'] })).toEqual(['p2', 'p1']);
  expect(pillarIdsOf({ pillarId: 'p1' })).toEqual(['p1']);
  expect(pillarFields([null, 'p2', 'p2'])).toEqual({ pillarId: 'p2', pillarIds: ['p2'] });
  expect(pillarFields([])).toEqual({ pillarId: null, pillarIds: [] });
});

test('adding a link twice moves it to the end, and no empty list of links is left', () => {
  const a = { kind: 'goal' as const, id: 'a' };
  const b = { kind: 'list' as const, id: 'a' };
  const record = { links: [a, b] };
  expect(updatedLinks(record, a, true)).toEqual([b, a]);
  expect(updatedLinks(record, a, false)).toEqual([b]);
  expect(updatedLinks({ links: [a] }, a, false)).toBeUndefined();
  expect(record.links).toEqual([a, b]);
});

test('new tasks of a goal go to its own list, else to the first open one that serves it', () => {
  const archived = makeList('Old', { servesGoalId: 'g', archivedAt: '2024-01-02T00:00:00Z' });
  const first = makeList('First', { links: [{ kind: 'goal', id: 'g' }] });
  const second = makeList('Second', { servesGoalId: 'g' });
  const own = makeList('Own', { goalId: 'g', isDefault: true });
  expect(defaultListOfGoal(makePlan({ lists: [archived, first, second] }), 'g')).toBe(first);
  expect(defaultListOfGoal(makePlan({ lists: [archived, first, own] }), 'g')).toBe(own);
  expect(defaultListOfGoal(makePlan({ lists: [archived] }), 'g')).toBeUndefined();
});

test('the links of a list include calendars that store the link themselves', () => {
  const list = makeList('Work', { pillarId: 'p1', links: [{ kind: 'notebook', id: 'np1' }] });
  const calendar = (id: string, fields: object) => ({ id, name: id, hue: 0, enabled: true, ...fields });
  const sources = [
    calendar('tasks', { taskListId: list.id }),
    calendar('linked', { links: [{ kind: 'list', id: list.id }] }),
    calendar('other', { taskListId: 'l-inbox' }),
  ];
  const plan = makePlan({
    lists: [list],
    calendar: { connectedAs: null, sources, lastSyncedAt: null, lastError: null },
  });
  expect(listLinksOf(plan, list.id)).toEqual({
    pillars: ['p1'],
    goals: [],
    calendars: ['tasks', 'linked'],
    notebooks: ['np1'],
  });
});
