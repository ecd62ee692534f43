/*
 * Runs the planner for one board's tasks and a Google list on small made-up data, and checks what
 * it would change here, write to Google, adopt, drop or release. The cases go from first pairing
 * through field-by-field merging to copies and the count of waiting changes. Most lean on one
 * setup: a task and a Google task that share the id `g`, a last sync at `since`, and changes
 * stamped `after`. The planner returns a plan and applies nothing, so a case with two syncs must
 * build the state between them itself.
 */
import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  type GoogleTask,
  gtaskFieldsOfTask,
  normalizeTitle,
  pendingGtaskChanges,
} from './google-tasks-fields.ts';
import { findGoogleTaskCopies, planGoogleTasksSync } from './google-tasks-sync.ts';

/**
 * ISO times of one format sort as text, which the sync relies on when it compares them with `>`.
 */
const [before, since, after] = [
  '2026-03-01T08:00:00.000Z',
  '2026-03-02T08:00:00.000Z',
  '2026-03-03T08:00:00.000Z',
];
const nothing = { gone: new Set<string>(), known: new Set<string>() };

/**
 * Being stamped `after`, it counts as changed since the last sync unless a case sets `updated`
 * back to `since`.
 */
const google = (title: string, fields: Partial<GoogleTask> = {}): GoogleTask => ({
  id: 'g',
  title,
  status: 'needsAction',
  updated: after,
  ...fields,
});

/** A task that was the same as its Google task at the last sync, and has changed here since then. */
function linked(title: string, changes: Partial<Task> = {}, fields: Partial<Task> = {}): Task {
  // `fields` belong to the agreed state and so enter `gtaskBase`; `changes` come after it and
  // count as edits made here.
  const agreed = makeTask(title, { gtaskId: 'g', gtaskSeen: since, ...fields });
  return { ...agreed, gtaskBase: gtaskFieldsOfTask(agreed), updatedAt: after, ...changes };
}

/**
 * Only a left-out `last` becomes `since`; an explicit null stays null and means a first sync.
 */
const sync = (tasks: Task[], googleTasks: GoogleTask[], last: string | null = since, ids = nothing) =>
  planGoogleTasksSync(tasks, googleTasks, last, ids);

test('a first sync pairs tasks that read alike and fills in only what is missing', () => {
  // Both milk titles give the key `open|buy milk`. The two done tasks stay where they are, because
  // without a last sync nothing shows that they were finished recently.
  const plan = sync(
    [makeTask('Buy  milk'), makeTask('Old', { status: 'done', doneAt: before })],
    [
      google('buy milk.', { notes: 'Two', due: '2026-03-05T00:00:00.000Z' }),
      google('Past', { id: 'p', status: 'completed' }),
    ],
    null,
  );
  // Nothing is pushed although the titles are spelled differently: the pairing records the title
  // from here as agreed.
  expect(plan).toMatchObject({ push: [], adopt: [] });
  expect(plan.local).toMatchObject([
    { id: 't-buy-milk', gtaskId: 'g', note: 'Two', scheduledFor: '2026-03-05' },
  ]);
  expect(plan.local[0]).not.toHaveProperty('title');
});

test('what each side changed goes to the other, and Google wins where both changed the same field', () => {
  // The agreed copy is `Call`, no notes, 4 March. Google still has the empty notes, so `Mine`
  // survives and is pushed, while its new title and day are taken.
  const task = linked('Call', { title: 'Call Ann', note: 'Mine' }, { scheduledFor: '2026-03-04' });
  const plan = sync([task], [google('Call Bob', { due: '2026-03-06T00:00:00.000Z' })]);
  expect(plan.local).toMatchObject([{ title: 'Call Bob', scheduledFor: '2026-03-06' }]);
  expect(plan.local[0]).not.toHaveProperty('note');
  expect(plan.push).toMatchObject([{ gtaskId: 'g', fields: { title: 'Call Bob', notes: 'Mine' } }]);
  expect(plan.clashes).toEqual([{ id: task.id, field: 'title', mine: 'Call Ann', theirs: 'Call Bob' }]);
});

test('notes that were written on both sides are kept, and Google gets them', () => {
  const camp = linked('Camp', { note: 'Bus 8:00\nInsulin' }, { note: 'Bus 8:00' });
  const both = 'Bus 7:30!\nInsulin';
  const plan = sync([camp], [google('Camp', { notes: 'Bus 7:30!' })]);
  // The base is what Google has now, not the merged text, so the added line still counts as
  // unsent.
  expect(plan.local).toMatchObject([{ note: both, gtaskBase: { notes: 'Bus 7:30!' } }]);
  expect(plan.push).toMatchObject([{ gtaskId: 'g', fields: { notes: both } }]);
});

test.each([
  ['other notes and no day', { notes: '2 l' }, '2 l\nLactose free'],
  ['no notes and another day', { due: '2026-03-09T00:00:00.000Z' }, 'Lactose free'],
])('a task that is paired with one with %s loses none when that changes later', (_, fields, notes) => {
  const milk = makeTask('Milk', { note: 'Lactose free', scheduledFor: '2026-03-05' });
  const { local, push } = sync([milk], [google('Milk', fields)], null);
  expect(push).toMatchObject([{ gtaskId: 'g', fields: { notes, due: '2026-03-05T00:00:00.000Z' } }]);
  const { gtaskSeen, gtaskBase } = local[0] ?? {};
  // This is the task as it stands once the local change is applied. The base keeps Google's own
  // notes and day, so when Google sends them again they are not mistaken for new edits.
  const paired = { ...milk, note: notes, gtaskId: 'g', gtaskSeen: gtaskSeen ?? null, gtaskBase };
  const later = google('Fresh milk', { ...fields, updated: '2026-03-04T08:00:00.000Z' });
  const [change] = sync([paired as Task], [later]).local;
  expect(change).toMatchObject({ title: 'Fresh milk' });
  expect(change).not.toHaveProperty('note');
  expect(change).not.toHaveProperty('scheduledFor');
});

// Google's `updated` equals `gtaskSeen`, and only a later time counts as a change there, so the
// task is pushed without merging.
test('a change here is pushed when nothing has changed at Google, with the title as it was typed', () => {
  const task = linked('Call ', { scheduledFor: '2026-03-05' });
  const plan = sync([task], [google('Call', { updated: since })]);
  expect(plan.local).toEqual([]);
  const fields = { title: 'Call ', notes: '', due: '2026-03-05T00:00:00.000Z', status: 'needsAction' };
  expect(plan.push).toEqual([{ gtaskId: 'g', localId: task.id, fields }]);
});

// Equal times go to Google, as the first row shows; one second later, the task keeps its title and
// is pushed.
test.each([
  ['Google', after, { title: 'Theirs' }],
  ['the task', '2026-03-03T08:00:01.000Z', {}],
])('without an agreed copy the later change wins, here %s', (_, updatedAt, taken) => {
  const task = makeTask('Mine', { gtaskId: 'g', gtaskSeen: since, updatedAt });
  const plan = sync([task], [google('Theirs')]);
  expect(plan.local[0]?.title).toBe('title' in taken ? taken.title : undefined);
  expect(plan.push).toHaveLength('title' in taken ? 0 : 1);
});

test('Google neither brings back a released task nor undoes one whose next occurrence is there', () => {
  const released = linked('Let go', { status: 'released' });
  // The released task still gets an entry in `local`, which only records what was seen of Google.
  expect(sync([released], [google('Let go', { status: 'completed' })])).toMatchObject({
    local: [{ id: released.id }],
    push: [],
  });
  const weekly = linked('Water', {}, { status: 'done', repeat: { unit: 'week', n: 1, from: 'scheduled' } });
  const plan = sync([weekly], [google('Water')]);
  expect(plan.local[0]).not.toHaveProperty('status');
  expect(plan.push).toMatchObject([{ fields: { status: 'completed' } }]);
});

// `removed` is in both sets and is dropped because `gone` is looked at before `known`; `elsewhere`
// is only known, so it is passed over.
test('of tasks that are new in Google, copies, removed ones and those of other boards are not made here', () => {
  const call = linked('Call', {}, { scheduledFor: '2026-03-04' });
  const due = '2026-03-04T00:00:00.000Z';
  const plan = sync(
    [call],
    [
      google('Call', { updated: since, due }),
      google('call!', { id: 'copy', due }),
      google('Removed', { id: 'removed' }),
      google('Elsewhere', { id: 'elsewhere' }),
      google('Deleted', { id: 'deleted', deleted: true }),
      google(' ', { id: 'new', status: 'completed' }),
    ],
    since,
    { gone: new Set(['removed']), known: new Set(['removed', 'elsewhere']) },
  );
  expect(plan).toMatchObject({ drop: ['removed'], copies: [{ id: 'copy', task: call.id }] });
  expect(plan.adopt).toMatchObject([{ gtask: { id: 'new' }, title: 'Untitled', done: true }]);
  expect(sync([call], [google('Call', { deleted: true })]).release).toEqual([call.id]);
});

test('copies that were made earlier are found when a whole list is read', () => {
  const call = linked('Call');
  const list = [google('Call'), google('Call.', { id: 'copy' }), google('Call', { id: 'kept' })];
  expect(findGoogleTaskCopies([call], list, new Set(['kept']))).toEqual([{ id: 'copy', task: call.id }]);
  // Once the linked Google task is completed, its task is no longer an original, so the others are
  // not reported as copies.
  expect(
    findGoogleTaskCopies([call], [google('Call', { status: 'completed' }), ...list.slice(1)], new Set()),
  ).toEqual([]);
});

test('only what Google is still to hear of counts as waiting', () => {
  const waiting = [
    linked('Changed', { title: 'Changed now' }),
    makeTask('New', { updatedAt: since }),
    makeTask('Done since', { status: 'done', doneAt: after, updatedAt: after }),
  ];
  // In order: a star is not a compared field, released tasks are skipped, a linked task without
  // base or change time does not count as later than the sync, and the last was done before it.
  const settled = [
    linked('Same', { starred: true }),
    linked('Let go', { title: 'Gone', status: 'released' }),
    makeTask('Unstamped', { gtaskId: 'g' }),
    makeTask('Done before', { status: 'done', doneAt: before }),
  ];
  expect(pendingGtaskChanges([...waiting, ...settled], since)).toEqual({ count: 3, oldest: since });
});

test('titles are compared without what differs by chance', () => {
  expect(normalizeTitle('  Call \t Ann !! ')).toBe('call ann');
  expect(normalizeTitle('Wait…')).toBe('wait');
});
