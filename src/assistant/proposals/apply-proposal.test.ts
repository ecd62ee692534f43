import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makePillar, makeProject, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { describeProposal } from '#plan/assistant/describe-proposal.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyProposal } from './apply-proposal.ts';
import { proposalDone } from './made-already.ts';
import { readProposals } from './read-proposals.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));

/** Accepts one proposal of an answer as one undo step. */
function accept(store: PlanStore, raw: readonly object[], at = 0): void {
  const group = readProposals(store, raw);
  const item = group[at];
  if (item) store.batch('Added', () => applyProposal(store, item, group));
}

/** For each proposal of an answer, whether it counts as done. */
const doneOf = (store: PlanStore, raw: readonly object[]) =>
  readProposals(store, raw).map((item) => proposalDone(store, item));

test('adding a task also creates the records that it refers to, and one undo removes everything', () => {
  const store = makeStore({ pillars: [makePillar('Home')] });
  const answer = [
    { type: 'task', title: 'Buy goggles', goalId: '@swim', listId: '@gear', pillarId: '@sport' },
    { type: 'list', title: 'Gear', ref: 'gear', goalId: '@swim' },
    { type: 'goal', title: 'Swim', ref: 'swim', pillarId: '@sport', stage: 'active', impact: 'high' },
    { type: 'pillar', title: 'Sport', ref: 'sport' },
    { type: 'task', title: 'Find a pool', goalId: '@swim' },
  ];
  accept(store, answer);
  const { pillars, goals, lists, tasks } = store.data;
  const [goal] = goals;
  const list = lists.find(({ name }) => name === 'Gear');
  expect(goal).toMatchObject({ title: 'Swim', pillarId: pillars[1]?.id, status: 'active', impact: 'high' });
  expect(list).toMatchObject({ servesGoalId: goal?.id, pillarId: null });
  expect(list?.lanes?.map(({ name }) => name)).toEqual(['Inbox', 'Key Projects', 'Scheduled', 'Someday']);
  expect(tasks).toMatchObject([
    { title: 'Buy goggles', goalId: goal?.id, listId: list?.id, laneId: list?.lanes?.[0]?.id },
  ]);
  expect(doneOf(store, answer)).toEqual([true, true, true, true, false]);
  store.undo();
  expect(doneOf(store, answer)).toEqual([false, false, false, false, false]);
  expect(store.data.pillars).toHaveLength(1);
});

test('a task for a list has the day and length that its card says, not those of the list', () => {
  const taskDefaults = { day: 'tomorrow', estimateMin: 60 } as const;
  const store = makeStore({ lists: [makeList('Gear', { taskDefaults })] });
  accept(store, [{ type: 'task', title: 'Tape', listId: 'l-gear' }]);
  expect(store.data.tasks).toMatchObject([{ listId: 'l-gear', scheduledFor: null, estimateMin: 30 }]);
});

test('each kind of proposal is added as its card says, and then counts as done', () => {
  const store = makeStore({
    pillars: [makePillar('Home'), makePillar('Health')],
    lists: [makeList('Errands', { lanes: [{ id: 'done', name: 'Done', order: 0, done: true }] })],
    notepads: [],
    events: [makeEvent('Dentist', '2026-03-05', { start: '14:00', end: '15:00' })],
  });
  const answer: [object, string][] = [
    [
      {
        type: 'task',
        title: 'Gym',
        starred: true,
        repeat: { every: 'week', days: [1, 3] },
        pillarId: 'p-health',
      },
      '📌 Priority Pin · Repeats every Mon, Wed · Starts today · 30 min · Health',
    ],
    [
      {
        type: 'task',
        title: 'Bring papers',
        eventId: 'ev-dentist',
        scheduledFor: '2026-03-05',
        time: '13:00',
      },
      'Tomorrow at 1 PM · on Dentist',
    ],
    [{ type: 'task', title: 'Milk', listId: 'l-errands', estimateMin: 5 }, '5 min · in Errands'],
    [
      { type: 'habit', title: 'Stretch', timesPerWeek: 3, time: '07:00', remind: true },
      '3× a week at 7 AM · Reminder',
    ],
    [{ type: 'habit', title: 'Read', tags: ['fun'] }, 'Every day · #fun'],
    [{ type: 'notebook', title: 'Diary', ref: 'diary' }, 'A new notebook'],
    [{ type: 'note', title: 'Ideas', body: 'One\n\n two', notebookId: '@diary' }, 'In Diary · One two'],
    [
      { type: 'event', title: 'Tea', date: '2026-03-05', start: '16:00', location: 'Here' },
      'Tomorrow 4 PM–5 PM · Orvane only · Here',
    ],
    [
      { type: 'block', name: 'Deep work', start: '09:00', days: [1, 2, 3, 4, 5], pillarId: 'p-home' },
      'Every weekday 9 AM–10 AM, from Wednesday Mar 4th · Home',
    ],
    [{ type: 'vision', title: 'Sea view', pillarId: 'p-home' }, 'Vision for Home'],
    [{ type: 'goal', title: 'Swim', targetDate: '2026-06-01' }, 'Someday goal · by Monday Jun 1st'],
  ];
  const raw = answer.map(([proposal]) => proposal);
  const group = readProposals(store, raw);
  expect(group.map((item) => describeProposal(store.data, item, group))).toEqual(
    answer.map(([, text]) => text),
  );
  expect(doneOf(store, raw)).not.toContain(true);
  for (const at of raw.keys()) accept(store, raw, at);
  expect(doneOf(store, raw)).not.toContain(false);

  const { tasks, habits, notes, notepads, timeBlocks, pillarVisions } = store.data;
  expect(tasks.toReversed()).toMatchObject([
    { title: 'Gym', starred: true, scheduledFor: '2026-03-04', repeat: { unit: 'week', days: [1, 3] } },
    { title: 'Bring papers', eventId: 'ev-dentist', scheduledFor: '2026-03-05', scheduledStart: '13:00' },
    { title: 'Milk', listId: 'l-errands', status: 'open', estimateMin: 5 },
  ]);
  expect(habits).toMatchObject([
    { label: 'Stretch', recurrence: { kind: 'quota', times: 3, per: 'week' }, at: '07:00', remind: true },
    { label: 'Read', recurrence: { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] }, tags: ['fun'] },
  ]);
  expect(notes.find(({ title }) => title === 'Ideas')).toMatchObject({ notebookId: notepads[0]?.id });
  expect(timeBlocks).toMatchObject([{ name: 'Deep work', repeat: [1, 2, 3, 4, 5], pillarIds: ['p-home'] }]);
  expect(pillarVisions).toMatchObject([{ title: 'Sea view', pillarId: 'p-home' }]);
});

test('a note that is added in a space can be found there', () => {
  const store = makeStore();
  setCurrentSpace(store.data, store.addSpace('University')?.id);
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  const { id } = store.addNotepad('Lectures');
  const raw = [{ type: 'note', title: 'Trip' }];
  accept(store, raw, 0);
  expect(store.data.notes[0]).toMatchObject({ title: 'Trip', notebookId: id });
  expect(doneOf(store, raw)).toEqual([true]);
});

describe('on a list', () => {
  test.each<[string, object, object]>([
    ['of no goal, a task keeps its own', {}, { goalId: 'g-move', pillarId: 'p-home' }],
    [
      'under a pillar, a task takes that and keeps its goal',
      { pillarId: 'p-work' },
      { goalId: 'g-move', pillarId: 'p-work' },
    ],
    ['of a goal, a task serves that one', { goalId: 'g-rest' }, { goalId: 'g-rest' }],
  ])('%s', (_, fields, filed) => {
    const store = makeStore({
      pillars: [makePillar('Home'), makePillar('Work')],
      goals: [makeGoal('Move', { pillarId: 'p-home' }), makeGoal('Rest')],
      lists: [makeList('Errands', fields)],
    });
    accept(store, [{ type: 'task', title: 'Pack', goalId: 'g-move', listId: 'l-errands' }]);
    expect(store.data.tasks).toMatchObject([{ listId: 'l-errands', ...filed }]);
  });
});

test('a list gets another name if a project has the same one, and is created only once', () => {
  const store = makeStore({ projects: [makeProject('Trip')] });
  const answer = [
    { type: 'list', title: 'Trip', ref: 'trip' },
    { type: 'task', title: 'Book', listId: '@trip' },
    { type: 'task', title: 'Pack', listId: '@trip' },
  ];
  accept(store, answer, 1);
  accept(store, answer, 2);
  const made = store.data.lists.filter(({ name }) => name.startsWith('Trip'));
  expect(made).toMatchObject([{ name: 'Trip 2' }]);
  expect(store.data.tasks.map(({ listId }) => listId)).toEqual([made[0]?.id, made[0]?.id]);
  expect(doneOf(store, answer)).toEqual([true, true, true]);
});

test('a repeating zone still counts as done on the following days', () => {
  const store = makeStore();
  const answer = [{ type: 'block', name: 'Deep work', start: '09:00', days: [3, 5] }];
  accept(store, answer);
  expect(store.data.timeBlocks).toMatchObject([{ date: '2026-03-04' }]);
  setClock('2026-03-05T10:00:00Z');
  expect(doneOf(store, answer)).toEqual([true]);
});

test('a habit can be added again after it was released', () => {
  const store = makeStore();
  const answer = [{ type: 'habit', title: 'Run' }];
  accept(store, answer);
  expect(doneOf(store, answer)).toEqual([true]);
  store.releaseHabit(store.data.habits[0]?.id ?? '');
  expect(doneOf(store, answer)).toEqual([false]);
});

test('proposals that refer to each other in a circle are all added', () => {
  const store = makeStore({ pillars: [makePillar('Home')] });
  const answer = [
    { type: 'goal', title: 'A', ref: 'a', pillarId: '@b' },
    { type: 'goal', title: 'B', ref: 'b', pillarId: '@a' },
    { type: 'pillar', title: 'C', ref: 'a' },
    { type: 'pillar', title: 'D', ref: 'b' },
  ];
  accept(store, answer);
  expect(store.data.goals).toMatchObject([{ title: 'A', pillarId: store.data.pillars[1]?.id }]);
  expect(store.data.pillars.map(({ name }) => name)).toEqual(['Home', 'D']);
});

test("a goal isn't added to a plan without pillars, and doesn't count as done", () => {
  const store = makeStore({ pillars: [] });
  const answer = [{ type: 'goal', title: 'Swim' }];
  accept(store, answer);
  expect([store.data.goals, doneOf(store, answer)]).toEqual([[], [false]]);
});

test('a deleted task goes to the trash', () => {
  const store = makeStore({
    tasks: [makeTask('Pack')],
    settings: { coach: { general: 'delete' } },
  });
  const group = readProposals(store, [{ type: 'delete', kind: 'task', id: 't-pack' }]);
  const [item] = group;
  if (item) store.batch('Deleted what Assistant suggested', () => applyProposal(store, item, group));
  store.undoLabel;
  expect([store.data.tasks, store.trash.map(({ title }) => title)]).toEqual([[], ['Pack']]);
});
