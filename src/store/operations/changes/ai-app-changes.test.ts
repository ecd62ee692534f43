import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { AgentChangeUndo } from '#plan/document/change-types.ts';
import type { HistoryEntry } from '#plan/document/history-types.ts';

test('what an AI app changed is restored with a newer stamp than the copy on the server', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const now = new Date().toISOString();
  const old = '2026-03-01T10:00:00.000Z';
  const day = (date: string) => ({ habitId: 'hb-run', date, markedAt: old });
  const store = makeStore({
    tasks: [makeTask('Made'), makeTask('Call', { title: 'Call nobody' })],
    notes: [makeNote('Plan', { body: 'gone', updatedAt: old })],
    habits: [makeHabit('Run')],
    habitEntries: [
      { ...day('2026-03-02'), state: 'done' },
      { ...day('2026-03-03'), state: 'done' },
      { ...day('2026-03-04'), state: 'done' },
    ],
  });
  const undo: AgentChangeUndo = {
    before: {
      tasks: [makeTask('Call'), makeTask('Deleted')],
      notes: [makeNote('Plan', { body: 'kept', updatedAt: old })],
    },
    created: [{ kind: 'task', id: 't-made' }],
    habitEntries: {
      keys: [day('2026-03-03'), day('2026-03-04')],
      before: [{ ...day('2026-03-03'), state: 'skipped' }],
    },
  };
  store.restoreAgentChange(undo);
  const { tasks, notes, habitEntries, tombs, activity } = store.data;
  expect(tasks.map((task) => task.title)).toEqual(['Deleted', 'Call']);
  expect(notes).toMatchObject([{ body: 'kept', updatedAt: now }]);
  expect(habitEntries).toEqual([
    { ...day('2026-03-02'), state: 'done' },
    { ...day('2026-03-03'), state: 'skipped', markedAt: now },
  ]);
  expect(tombs).toMatchObject({ 't-made': now, 'hb-run|2026-03-04': now });
  expect(activity ?? []).toEqual([]);

  expect(store.undo()).toBe('Undid an AI app’s change');
  expect(store.data.tasks.map((task) => task.title)).toEqual(['Made', 'Call nobody']);
});

test('what somebody has changed since an AI app did stays when its change is undone', async () => {
  setClock('2026-03-04T10:00:00.000Z');
  const at = '2026-03-04T09:58:00.000Z';
  // What was changed before the app did is in both versions.
  const history: HistoryEntry[] = [
    { id: 'ch-1', at, by: { name: 'You' }, field: 'title', what: 'Name', how: 'changed' },
  ];
  const planned = { scheduledFor: '2026-03-05', scheduledStart: '09:00' };
  const before = {
    tasks: [makeTask('Pay', { ...planned, note: 'Before noon', history })],
    notes: [makeNote('Ideas', { body: 'One\nTwo' })],
  };
  const store = makeStore({
    tasks: [
      makeTask('Pay', { title: 'Settle up', scheduledFor: '2026-03-09', note: 'Soon', history }),
      makeTask('Made'),
    ],
    notes: [makeNote('Ideas', { title: 'Thoughts', html: '<p>One</p><p>Three</p>', body: 'One\nThree' })],
  });
  store.updateTask('t-pay', { note: 'Soon\nIBAN 42', estimateMin: 45 });
  store.updateNote('n-ideas', { html: '<p>One</p><p>Three</p><p>Mine</p>', body: 'One\nThree\nMine' });
  store.addComment('task', 't-pay', 'Paid half');
  const undo = { before, created: [{ kind: 'task', id: 't-made' }] };
  expect(store.restoreAgentChange(undo)).toBe(false);
  const [task] = store.data.tasks;
  expect(task).toMatchObject({
    title: 'Pay',
    ...planned,
    estimateMin: 45,
    comments: [{ text: 'Paid half' }],
  });
  for (const words of ['Before noon', 'IBAN 42']) expect(task?.note).toContain(words);
  const [note] = store.data.notes;
  expect(note?.title).toBe('Ideas');
  for (const words of ['One', 'Two', 'Mine']) expect(note?.html?.split(`<p>${words}</p>`)).toHaveLength(2);
  expect(note?.body.split('\n').toSorted()).toEqual(['Mine', 'One', 'Three', 'Two']);
  // What the app had added may have been worked on, too.
  await Promise.resolve();
  expect(store.trash).toMatchObject([{ title: 'Made' }]);
});

test('days of a habit that somebody has marked since an AI app did stay when its change is undone', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const madeAt = '2026-03-04T09:00:00.000Z';
  const days = ['2026-03-01', '2026-03-02', '2026-03-03'].map((date) => ({ habitId: 'hb-run', date }));
  const habitEntries = days.map((day) => ({ ...day, state: 'done' as const, markedAt: madeAt }));
  const store = makeStore({ habits: [makeHabit('Run')], habitEntries });
  store.setHabitState('hb-run', 'skipped', '2026-03-02');
  store.setHabitState('hb-run', 'unknown', '2026-03-03');
  const before = days.map((day) => ({ ...day, state: 'missed' as const }));
  const undo = { habitEntries: { keys: days, before } };
  expect(store.restoreAgentChange(undo, undefined, madeAt)).toBe(false);
  expect(days.map(({ date }) => store.habitState('hb-run', date))).toEqual(['missed', 'skipped', 'unknown']);
});

test('what somebody has deleted since an AI app changed it stays in the trash', async () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore({ tasks: [makeTask('Pay', { title: 'Pay rent' })] });
  store.deleteTask('t-pay');
  await Promise.resolve();
  const undo = { before: { tasks: [makeTask('Pay'), makeTask('Deleted by the app')] } };
  store.restoreAgentChange(undo, undefined, '2026-03-04T09:00:00.000Z');
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Deleted by the app']);
  expect(store.trash).toMatchObject([{ title: 'Pay rent' }]);
});

test('several changes of an AI app can be undone in any order', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const versions = [
    makeTask('Pay', { note: 'By card' }),
    makeTask('Pay', { title: 'Pay rent', note: 'By card\nOr cash' }),
    makeTask('Pay', { title: 'Pay the rent', note: 'By card\nOr cash\nSoon', deadline: '2026-03-09' }),
  ] as const;
  const undo = (order: readonly number[]) => {
    const changes = versions
      .slice(0, 2)
      .map((task) => ({ undo: { before: { tasks: [task] } }, isUndone: false }));
    const store = makeStore({ tasks: [structuredClone(versions[2])] });
    return order.map((index) => {
      const change = changes[index];
      if (!change) return undefined;
      const isWhole = store.restoreAgentChange(change.undo, changes);
      change.isUndone = true;
      const { title, note, deadline } = store.data.tasks[0] ?? {};
      return [isWhole, title, note, deadline ?? null];
    });
  };
  const first = [true, 'Pay', 'By card', null];
  expect(undo([1, 0])).toEqual([[true, 'Pay rent', 'By card\nOr cash', null], first]);
  expect(undo([0, 1])).toEqual([[false, 'Pay the rent', 'By card\nSoon', '2026-03-09'], first]);
});

test('what an AI app had made stays in the trash when its later changes are undone, too', () => {
  const store = makeStore({ tasks: [makeTask('Pay', { title: 'Pay rent' })] });
  const made = { undo: { created: [{ kind: 'task', id: 't-pay' }] }, isUndone: false };
  const renamed = { undo: { before: { tasks: [makeTask('Pay')] } }, isUndone: false };
  store.restoreAgentChange(made.undo, [made, renamed]);
  store.restoreAgentChange(renamed.undo, [{ ...made, isUndone: true }, renamed]);
  expect(store.data.tasks).toEqual([]);
});

test('what people change after one change of an AI app is undone stays when the next one is undone, too', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore({ tasks: [makeTask('Pay')] });
  store.updateTask('t-pay', { deadline: '2026-03-09' });
  const first = { undo: { before: { tasks: structuredClone(store.data.tasks) } }, isUndone: false };
  store.updateTask('t-pay', { estimateMin: 45, note: 'IBAN 42' });
  const second = { undo: { before: { tasks: structuredClone(store.data.tasks) } }, isUndone: false };
  store.restoreAgentChange(second.undo, [{ ...first, isUndone: true }, second]);
  expect(store.data.tasks[0]).toMatchObject({ estimateMin: 45, note: 'IBAN 42' });
});

test('what only people change in a record stays when the change of an AI app in it is undone', () => {
  const store = makeStore({
    goals: [makeGoal('Run', { title: 'Run far' })],
    habits: [makeHabit('Walk', { label: 'Walk on' })],
    notes: [makeNote('Route', { body: 'North' })],
  });
  const before = { goals: [makeGoal('Run')], habits: [makeHabit('Walk')], notes: [makeNote('Route')] };
  const goal = { lanes: [{ id: 'ln-1', name: 'Week 1', order: 0 }], photo: { imageId: 'im-1' } };
  const habit = { pausedFrom: '2026-03-04' };
  const note = { colour: 'blue', imageId: 'im-2' };
  store.updateGoal('g-run', goal);
  store.updateHabit('hb-walk', habit);
  store.updateNote('n-route', note);
  store.restoreAgentChange({ before });
  expect(store.data.goals[0]).toMatchObject({ title: 'Run', ...goal });
  expect(store.data.habits[0]).toMatchObject({ label: 'Walk', ...habit });
  expect(store.data.notes[0]).toMatchObject({ body: '', ...note });
});
