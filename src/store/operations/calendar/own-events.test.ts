import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

test('an own event is changed with its history, and only own events are', () => {
  const store = makeStore({ events: [makeEvent('Call', '2026-03-04')] });
  const event = store.addLocalEvent({
    title: ' ',
    date: '2026-03-05',
    boardId: 'l-inbox',
    pillarId: null,
    tags: [],
  });
  expect(event).toMatchObject({ title: 'New event', allDay: true, boardId: 'l-inbox', pillarId: null });
  expect(event).not.toHaveProperty('tags');

  store.updateLocalEvent(event.id, { title: 'Swim', start: '09:00', boardId: null, pillarId: undefined });
  expect(event).toMatchObject({ title: 'Swim', allDay: false });
  expect(event).not.toHaveProperty('boardId');
  expect(event).not.toHaveProperty('pillarId');
  store.updateLocalEvent(event.id, { title: 'Swimming' });
  const history = store.threadOf('event', event.id)?.history;
  expect(history?.map(({ what, to }) => `${what}: ${to}`)).toEqual(['Name: Swimming', 'Start: 9 AM']);

  expect(store.updateLocalEvent('ev-call', { title: 'Mine' })).toBeUndefined();
  store.deleteLocalEvent('ev-call');
  store.deleteLocalEvent(event.id);
  expect(store.events.map(({ title }) => title)).toEqual(['Call']);
  expect(store.data.tombs).toHaveProperty(event.id);
});
