/*
 * Checks the questions that are asked of a plan about its tasks, lists, goals and pillars: what
 * belongs to what, what is still live, and which list or notebook is offered. Each test builds a
 * small plan in which some records are archived, ended or refer to something that is gone, because
 * those are the cases in which the answers change.
 */
import { describe, expect, test } from 'vitest';
import { makeGoal, makeList, makeNote, makePillar, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import {
  advancesGoal,
  boardOfList,
  calendarList,
  isListLive,
  listLabel,
  monthRange,
  pillarLists,
  pillarNotebookId,
  pillarsOfTask,
  taskMinutes,
} from './plan-reads.ts';

const pillars = [makePillar('Home'), makePillar('Work'), makePillar('Inner', { system: 'inner' })];

test('the pillars of a task come from itself, its goal, or its list', () => {
  const plan = makePlan({
    pillars,
    goals: [makeGoal('Run', { pillarId: 'p-work' })],
    lists: [makeList('Errands', { pillarIds: ['p-home', 'p-work'] })],
  });
  const pillarsOf = (fields: Parameters<typeof makeTask>[1]) => pillarsOfTask(plan, makeTask('Walk', fields));
  // The task's own pillars win over the goal's. The blank id and the repeated one are dropped.
  expect(pillarsOf({ pillarIds: ['p-home', '', 'p-home', 'p-work'], goalId: 'g-run' })).toEqual([
    'p-home',
    'p-work',
  ]);
  expect(pillarsOf({ goalId: 'g-run' })).toEqual(['p-work']);
  // The list has two pillars, but a task takes only the first from it.
  expect(pillarsOf({ listId: 'l-errands' })).toEqual(['p-home']);
  expect(pillarsOf({})).toEqual([]);
});

test('only a goal that is worked on is advanced', () => {
  const statuses = ['active', 'maintaining', 'dormant'] as const;
  const plan = makePlan({
    goals: [
      ...statuses.map((status) => makeGoal(status, { status })),
      makeGoal('Old', { archivedAt: '2026-01-01T00:00:00.000Z' }),
    ],
  });
  // Besides the three statuses, this covers an archived goal and an id that no goal has.
  const advancing = ['g-active', 'g-maintaining', 'g-dormant', 'g-old', 'g-gone'].filter((goalId) =>
    advancesGoal(plan, makeTask('Walk', { goalId })),
  );
  expect(advancing).toEqual(['g-active']);
});

describe('the hidden list of a goal or project', () => {
  // `isDefault` together with a goal or project makes a list the hidden one. F has a goal but not
  // the mark, so it is treated as an ordinary list.
  const hidden = (name: string, fields: Partial<PlanList>) => makeList(name, { isDefault: true, ...fields });
  const plan = makePlan({
    goals: [makeGoal('Run'), makeGoal('Sing', { status: 'released' })],
    projects: [makeProject('Shed'), makeProject('Roof', { status: 'done' })],
    lists: [
      hidden('A', { goalId: 'g-run' }),
      hidden('B', { goalId: 'g-sing' }),
      hidden('C', { projectId: 'pr-shed' }),
      hidden('D', { projectId: 'pr-roof' }),
      hidden('E', { goalId: 'g-gone' }),
      makeList('F', { goalId: 'g-sing' }),
    ],
  });
  const lists = plan.lists ?? [];

  test('is called like it, and shown on its board', () => {
    // The goal of E does not exist, so the list falls back to its own name.
    expect(lists.map((list) => listLabel(plan, list))).toEqual(['Run', 'Sing', 'Shed', 'Roof', 'E', 'F']);
    expect(boardOfList(plan, 'l-c')).toEqual({ kind: 'project', id: 'pr-shed' });
    expect(boardOfList(plan, 'l-f')).toEqual({ kind: 'list', id: 'l-f' });
    expect(boardOfList(plan, 'l-z')).toBeNull();
  });

  test('ends with it', () => {
    // B, D and E go because their goal or project is released, done or gone. F stays although its
    // goal is released, since it is not that goal's hidden list.
    const live = lists.filter((list) => isListLive(plan, list)).map(({ name }) => name);
    expect(live).toEqual(['A', 'C', 'F']);
  });
});

describe('what belongs to a pillar', () => {
  const calendar = (fields: Partial<CalendarSource>) => ({
    connectedAs: null,
    lastSyncedAt: null,
    lastError: null,
    sources: [{ id: 'cal', name: 'Cal', hue: 1, enabled: true, ...fields }],
  });

  test('lists, but no hidden, archived or foreign ones', () => {
    const plan = makePlan({
      pillars,
      lists: [
        makeList('Shop', { pillarId: 'p-home', order: 2 }),
        makeList('Clean', { pillarIds: ['p-work', 'p-home'], order: 1 }),
        makeList('Old', { pillarId: 'p-home', archivedAt: '2026-01-01T00:00:00.000Z' }),
        makeList('Goal', { pillarId: 'p-home', goalId: 'g-run', isDefault: true }),
        makeList('Quiet', { pillarId: 'p-inner' }),
      ],
    });
    // Clean belongs here through the second of its pillars, and comes first by its `order` of 1
    // against 2.
    expect(pillarLists(plan, 'p-home').map(({ name }) => name)).toEqual(['Clean', 'Shop']);
    // Quiet is left out because its pillar is a system one.
    expect(pillarLists(plan, 'p-inner')).toEqual([]);

    // With no calendar given, p-work gets its single list, while p-home, which has two, gets none.
    expect(calendarList(plan, 'p-work', null)?.name).toBe('Clean');
    expect(calendarList(plan, 'p-home', null)).toBeNull();
    // The list that the calendar names wins, even though Shop belongs to another pillar than the
    // one asked for.
    plan.calendar = calendar({ taskListId: 'l-shop' });
    expect(calendarList(plan, 'p-work', 'cal')?.name).toBe('Shop');
    // An archived list is passed over, and the answer is again the one from the pillar.
    plan.calendar = calendar({ taskListId: 'l-old' });
    expect(calendarList(plan, 'p-work', 'cal')?.name).toBe('Clean');
  });

  test('the notebook last written in', () => {
    const notebook = (id: string) => ({
      id,
      name: id,
      sections: [],
      order: 0,
      pillarId: 'p-home',
      createdAt: '',
    });
    const plan = makePlan({ pillars, notepads: [notebook('one'), notebook('two'), notebook('three')] });
    // Without notes there is no last one written in, so the first notebook is taken.
    expect(pillarNotebookId(plan, 'p-home')).toBe('one');
    // Two is the answer because B was changed a day after A was made. C is newer still, but its
    // notebook is not among those of the pillar.
    plan.notes = [
      makeNote('A', { notebookId: 'three', createdAt: '2026-03-01T00:00:00.000Z' }),
      makeNote('B', { notebookId: 'two', updatedAt: '2026-03-02T00:00:00.000Z' }),
      makeNote('C', { notebookId: 'other', createdAt: '2026-03-03T00:00:00.000Z' }),
    ];
    expect(pillarNotebookId(plan, 'p-home')).toBe('two');
    expect(pillarNotebookId(plan, 'p-work')).toBeNull();
  });
});

test('lengths of tasks and months', () => {
  // An estimate of 0 counts as none and gives the usual 30 minutes.
  expect([0, 45].map((estimateMin) => taskMinutes({ estimateMin }))).toEqual([30, 45]);
  // 2028 is a leap year, so February has to end on the 29th.
  expect(monthRange('2028-02')).toEqual({ from: '2028-02-01', to: '2028-02-29' });
});
