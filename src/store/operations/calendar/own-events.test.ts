import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { trashKindText } from '#plan/changes/trash.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

test('an event of the own calendar is changed with its history, and events of other calendars are not changed', () => {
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
  const swim = store.data.events.find(({ id }) => id === event.id);
  expect(swim).toMatchObject({ title: 'Swim', allDay: false });
  expect(swim).not.toHaveProperty('boardId');
  expect(swim).not.toHaveProperty('pillarId');
  store.updateLocalEvent(event.id, { title: 'Swimming' });
  const history = store.threadOf('event', event.id)?.history;
  expect(history?.map(({ what, to }) => `${what}: ${to}`)).toEqual(['Name: Swimming', 'Start: 9 AM']);

  expect(store.updateLocalEvent('ev-call', { title: 'Mine' })).toBeUndefined();
  store.deleteLocalEvent('ev-call');
  store.deleteLocalEvent(event.id);
  expect(store.data.events.map(({ title }) => title)).toEqual(['Call']);
  expect(store.data.tombs).toHaveProperty(event.id);
});

test('the trash gives back a single event, a repeating one, and some of its days', async () => {
  const store = makeStore();
  const call = store.addLocalEvent({ title: 'Call', date: '2026-03-05' });
  const swim = store.addLocalSeries({ title: 'Swim', date: '2026-03-02', recurrence: ['RRULE:FREQ=WEEKLY'] });
  const before = store.data.events.map(({ id }) => id).sort();
  const remove = async (work: () => void) => {
    await Promise.resolve();
    store.deletion('Deleted the event');
    work();
    await Promise.resolve();
  };
  await remove(() => store.deleteLocalEvent(call.id));
  await remove(() => store.deleteLocalSeries(swim.id));
  expect(store.trash.map(({ kind, title, count }) => [kind, title, count])).toEqual([
    ['series', 'Swim', 1],
    ['event', 'Call', 1],
  ]);

  for (const { id } of store.trash) store.restoreFromTrash(id);
  store.fillLocalSeries();
  expect(store.data.events.map(({ id }) => id).sort()).toEqual(before);

  const skip = (day: string) => remove(() => store.skipLocalCopy(`${swim.id}_${day}`));
  await skip('20260309');
  await skip('20260316');
  await remove(() =>
    store.updateLocalSeries(swim.id, { recurrence: ['RRULE:FREQ=WEEKLY;UNTIL=20260405T215959Z'] }),
  );
  const [end, third, second] = store.trash;
  expect(store.trash.map(trashKindText)).toEqual([
    'Event from Mon Apr 6',
    'Event on Mon Mar 16',
    'Event on Mon Mar 9',
  ]);
  store.restoreFromTrash(second?.id ?? '');
  store.restoreFromTrash(end?.id ?? '');
  store.fillLocalSeries();
  expect(store.data.events.map(({ id }) => id).sort()).toEqual(
    before.filter((id) => id !== `${swim.id}_20260316`),
  );
  await remove(() => store.deleteLocalSeries(swim.id));
  store.restoreFromTrash(third?.id ?? '');
  expect(store.data.events).toMatchObject([{ title: 'Call' }, { date: '2026-03-16', seriesId: null }]);
});

test('an event from the trash has its tasks again, except those that were tied to another one since', async () => {
  const store = makeStore({ tasks: ['Tune', 'Polish', 'Print', 'Pack'].map((title) => makeTask(title)) });
  const [recital, party] = ['2026-03-05', '2026-03-06'].map((date) =>
    store.addLocalEvent({ title: 'Recital', date, start: '18:00' }),
  );
  for (const { id } of store.data.tasks) store.linkTaskToEvent(id, recital?.id ?? '');
  store.updateTask('t-polish', { scheduledFor: '2026-03-04' });
  await Promise.resolve();
  store.batch('Deleted the event', () => {
    store.deletion('Deleted the event');
    store.deleteLocalEvent(recital?.id ?? '');
    store.unlinkEvent(recital?.id ?? '');
  });
  await Promise.resolve();
  store.linkTaskToEvent('t-print', party?.id ?? '');
  store.updateTask('t-pack', { scheduledFor: '2026-03-07' });
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  store.updateLocalEvent(recital?.id ?? '', { date: '2026-03-12' });
  expect(store.data.tasks.map((task) => [task.title, task.eventId, task.scheduledFor])).toEqual([
    ['Tune', recital?.id, '2026-03-12'],
    ['Polish', recital?.id, '2026-03-04'],
    ['Print', party?.id, '2026-03-06'],
    ['Pack', recital?.id, '2026-03-07'],
  ]);
});

test('a deleted day of a repeating event stays after it was restored, also if the event has moved to other days since', async () => {
  const store = makeStore();
  const swim = store.addLocalSeries({ title: 'Swim', date: '2026-03-02', recurrence: ['RRULE:FREQ=WEEKLY'] });
  store.deletion('Deleted the event');
  store.skipLocalCopy(`${swim.id}_20260309`);
  await Promise.resolve();
  const days = () => store.data.events.filter(({ date }) => date < '2026-03-12').map(({ date }) => date);
  store.updateLocalSeries(swim.id, { date: '2026-03-03' });
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  store.fillLocalSeries('2026-03-05');
  expect(days().sort()).toEqual(['2026-03-03', '2026-03-09', '2026-03-10']);
  setClock('2026-03-04T11:00:00.000Z');
  store.updateLocalSeries(swim.id, { date: '2026-03-02' });
  expect(days().sort()).toEqual(['2026-03-02', '2026-03-09']);
});

test('a repeating event belongs to its pillar again when that is restored', async () => {
  const store = makeStore({ pillars: [makePillar('Sport')] });
  const weekly = { date: '2026-03-02', recurrence: ['RRULE:FREQ=WEEKLY'] };
  store.addLocalSeries({ title: 'Swim', pillarIds: ['p-sport'], ...weekly });
  store.deletePillar('p-sport');
  await Promise.resolve();
  expect(store.data.localSeries[0]?.pillarIds ?? []).toEqual([]);
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  expect(store.data.localSeries).toMatchObject([{ pillarIds: ['p-sport'] }]);
});
