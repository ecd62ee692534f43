import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { workCalendar } from '#kit/google-calendar.ts';
import { planContents } from '#kit/plan-contents.ts';
import { makeEvent, makeGoal, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { Task } from '#plan/document/task-types.ts';
import { mergeDocuments } from '#plan/sync/merge-documents.ts';

test('a restored plan holds on other devices, and can be taken back', () => {
  setClock('2026-03-01T10:00:00.000Z');
  const writtenAt = ['2026-02-01', '2026-02-03', '2026-02-02'].map((day) => ({
    updatedAt: `${day}T10:00:00.000Z`,
  }));
  const notes = ['First', 'Last', 'Second'].map((title, index) => makeNote(title, writtenAt[index]));
  const backup = makePlan({ tasks: [makeTask('Milk'), makeTask('Bread')], notes });
  const wanted = planContents(backup);

  const store = makeStore({ tasks: [makeTask('Milk')] });
  store.updateTask('t-milk', { title: 'Oat milk' });
  store.addTask('Honey', {});
  const before = planContents(store.data);
  const elsewhere = structuredClone(store.data);
  setClock('2026-03-04T10:00:00.000Z');
  store.restorePlan(structuredClone(backup));
  expect(planContents(store.data)).toEqual(wanted);

  const merged = mergeDocuments(store.data, elsewhere, '2026-03-02T10:00:00.000Z');
  expect(merged.tasks.map(({ title }) => title).sort()).toEqual(['Bread', 'Milk']);
  const order = merged.notes.toSorted((a, b) => ((a.updatedAt ?? '') < (b.updatedAt ?? '') ? -1 : 1));
  expect(order.map(({ title }) => title)).toEqual(['First', 'Second', 'Last']);

  store.undo();
  expect(planContents(store.data)).toEqual(before);
});

test('what Google or members of a share hold as well stays, but not the next one of a series that goes back', () => {
  const others = { gtaskId: 'g-1' };
  const member = { sharedSeen: { 'sh-1': 2 } };
  const wash = makeTask('Wash');
  const notepads = [
    { id: 'np-log', name: 'Log', sections: [{ id: 'ns-1', name: 'Log' }], order: 0, createdAt: '' },
  ];
  const backup = makePlan({ lists: [makeList('House')], notepads, tasks: [wash] });
  const onHouse = (title: string, fields: Partial<Task> = {}) =>
    makeTask(title, { listId: 'l-house', ...fields });
  const store = makeStore({
    lists: [makeList('House'), makeList('Later')],
    notepads: structuredClone(notepads),
    goals: [makeGoal('Build')],
    tasks: [
      { ...wash, status: 'done' },
      onHouse('Wash again', { ...others, seriesId: wash.id, spawnedFrom: wash.id }),
      onHouse('Nappies', others),
      onHouse('Skip', { ...member, goalId: 'g-build' }),
      onHouse('Skip again', { seriesId: 't-skip', spawnedFrom: 't-skip' }),
      onHouse('Own'),
      makeTask('Elsewhere', { ...others, listId: 'l-later' }),
    ],
    notes: [
      makeNote('Theirs', { ...member, notebookId: 'np-log' }),
      makeNote('Mine', { notebookId: 'np-log' }),
    ],
  });
  store.restorePlan(backup);
  const { tasks, notes } = store.data;
  expect(tasks.map(({ title }) => title)).toEqual(['Wash', 'Nappies', 'Skip', 'Skip again']);
  expect(tasks.map(({ status, goalId }) => [status, goalId ?? null])).toEqual(
    tasks.map(() => ['open', null]),
  );
  expect(notes.map(({ title }) => title)).toEqual(['Theirs']);
  store.undo();
  expect([store.data.tasks.length, store.data.notes.length]).toEqual([7, 2]);
});

test('the connections to other services stay as they are', () => {
  const store = makeStore();
  Object.assign(store.data.settings, { googleLink: 'mine' });
  const backup = makePlan();
  Object.assign(backup.settings, { googleLink: 'old', calendarFeeds: ['old'], displayName: 'Ann' });
  store.restorePlan(backup);
  expect(store.data.settings).toMatchObject({ googleLink: 'mine', displayName: 'Ann' });
  expect(store.data.settings).not.toHaveProperty('calendarFeeds');
});

test('restoring a plan from an account with Google connects nothing that the person has not connected', () => {
  const lastSyncedAt = '2026-03-01T10:00:00.000Z';
  const backupOf = (connectedAs: string) =>
    makePlan({
      calendar: { connectedAs, sources: [workCalendar], lastSyncedAt, lastError: null },
      events: [
        makeEvent('Meeting', '2026-03-03', { sourceId: workCalendar.id }),
        makeEvent('Walk', '2026-03-03', { sourceId: localCalendarId }),
      ],
    });
  const store = makeStore();
  store.restorePlan(backupOf('ann@example.org'));
  expect(store.data.calendar).toMatchObject({
    connectedAs: null,
    lastSyncedAt: null,
    disconnected: [workCalendar],
  });
  expect(store.data.events.map(({ title }) => title)).toEqual(['Walk']);

  store.markSynced('ben@example.org');
  store.restorePlan(backupOf('ann@example.org'));
  expect(store.data.calendar).toMatchObject({ connectedAs: 'ben@example.org', sources: [workCalendar] });
});
