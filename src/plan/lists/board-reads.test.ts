import { expect, test } from 'vitest';
import { makeGoal, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { boardItemCount, boardVisible, calendarOfRoot, listBoards, rootOfTask } from './board-reads.ts';
import { captureList } from './inbox.ts';

const archivedAt = '2024-02-01T00:00:00Z';
const inbox = makeList('Inbox', { isInbox: true, isDefault: true });

test('boards stand in the order of the sidebar, then goals before lists by their order and name', () => {
  const plan = makePlan({
    goals: [makeGoal('Run'), makeGoal('Rest', { status: 'dormant' })],
    lists: [
      makeList('Zoo'),
      makeList('Art'),
      makeList('Last', { order: 5 }),
      makeList('Placed', { order: 9 }),
      makeList('Run it', { isDefault: true, goalId: 'g-run' }),
      makeList('Gone', { archivedAt }),
    ],
    settings: { boardOrder: ['l-gone', 'l-placed'] },
  });
  const names = (options?: Parameters<typeof listBoards>[1]) =>
    listBoards(plan, options).map((board) => board.name);
  expect(names()).toEqual(['Placed', 'Run', 'Art', 'Zoo', 'Last']);
  expect(names({ archived: true })).toEqual(['Gone']);
  expect(listBoards(plan, { includeHidden: true }).find((board) => board.name === 'Run it')?.hidden).toBe(
    true,
  );
});

test('quick capture never files where a task would be invisible', () => {
  const work = makeList('Work');
  const capture = makeList('Capture', { isCapture: true });
  const chosen = (...lists: ReturnType<typeof makeList>[]) => captureList(makePlan({ lists }))?.name;
  expect(chosen(work, inbox, capture)).toBe('Capture');
  expect(chosen(work, inbox, { ...capture, archivedAt })).toBe('Inbox');
  expect(chosen(work, inbox, { ...capture, someday: true })).toBe('Inbox');
  expect(chosen({ ...work, archivedAt }, { ...inbox, archivedAt })).toBe('Inbox');
  expect(chosen(work, { ...inbox, archivedAt })).toBe('Work');
});

test('a goal counts the open tasks of its lists and its notes; the Inbox hides while it is empty', () => {
  const lists = [inbox, makeList('Run it', { isDefault: true, goalId: 'g-run' })];
  const task = makeTask('Train', { listId: 'l-run-it' });
  const plan = makePlan({
    lists,
    tasks: [task, { ...task, id: 't-2', status: 'done' }],
    notes: [makeNote('Route', { attachedToType: 'goal', attachedToId: 'g-run' })],
  });
  expect(boardItemCount(plan, { id: 'g-run' })).toBe(2);
  expect(boardItemCount(plan, { id: 'l-run-it' })).toBe(1);
  expect(boardVisible(plan, { kind: 'list', id: inbox.id })).toBe(false);
  plan.tasks.push(makeTask('Call'));
  expect(boardVisible(plan, { kind: 'list', id: inbox.id })).toBe(true);
});

test('a task notifies as set on itself, else as set on its board, else as in the settings', () => {
  const quiet = makeList('Quiet', { notify: false });
  const ofProject = makeList('Build', { projectId: 'pr', isDefault: true, goalId: 'g', notify: false });
  const plan = makePlan({ lists: [inbox, quiet, ofProject] });
  const onQuiet = makeTask('Read', { listId: quiet.id });
  const onProject = makeTask('Saw', { listId: ofProject.id });
  expect(rootOfTask(plan, onProject)).toEqual({ kind: 'project', id: 'pr' });
  expect(rootOfTask(plan, { listId: 'gone' })).toBeUndefined();
  expect(taskNotifies(plan, makeTask('Call'))).toBe(true);
  expect(taskNotifies(plan, onQuiet)).toBe(false);
  expect(taskNotifies(plan, { ...onQuiet, notify: true })).toBe(true);
  // The board is the project here, so what its list says does not count.
  expect(taskNotifies(plan, onProject)).toBe(true);
  plan.settings.reminders = {
    enabled: true,
    leadMinutes: 10,
    tasks: false,
    recaps: false,
    quietBefore: 7,
    quietAfter: 21,
  };
  expect(taskNotifies(plan, makeTask('Call'))).toBe(false);
});

test('a board is linked to a calendar only while the feature is on and the calendar exists', () => {
  const list = makeList('Work', { calendarId: 'c1', features: ['calendar'] });
  const calendar = {
    connectedAs: null,
    sources: [{ id: 'c1', name: 'Work', hue: 0, enabled: true }],
    lastSyncedAt: null,
    lastError: null,
  };
  expect(calendarOfRoot(makePlan({ lists: [list], calendar }), 'list', list.id)).toBe('c1');
  expect(calendarOfRoot(makePlan({ lists: [list] }), 'list', list.id)).toBeUndefined();
  const off = { ...list, features: [] };
  expect(calendarOfRoot(makePlan({ lists: [off], calendar }), 'list', list.id)).toBeUndefined();
});
