import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { isEventHidden, isEventPinned } from '#plan/calendar/calendar-events.ts';
import { threadOfEvent } from '#plan/changes/comments.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const today = '2026-03-04';
const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });

test('a task takes the time of its event, and its length only when it has none', () => {
  const store = makeStore({
    events: [
      makeEvent('Call', today, { end: '09:10' }),
      makeEvent('Fair', '2026-03-07', { start: null, end: null }),
    ],
    tasks: [makeTask('Notes', { estimateMin: 0, reviewOff: true })],
  });
  const notes = () => store.data.tasks[0];
  store.linkTaskToEvent('t-notes', 'ev-call');
  expect(notes()).toMatchObject({
    scheduledFor: today,
    scheduledStart: '09:00',
    estimateMin: 15,
    reviewOff: false,
  });
  store.linkTaskToEvent('t-notes', 'ev-fair');
  expect(notes()).toMatchObject({ scheduledFor: '2026-03-07', scheduledStart: null, estimateMin: 15 });

  store.data.events = [makeEvent('Fair', '2026-03-08')];
  store.followLinkedEvents();
  expect(notes()).toMatchObject({ scheduledFor: '2026-03-08', scheduledStart: '09:00' });
  store.unlinkTaskFromEvent('t-notes');
  expect(store.tasksOfEvent('ev-fair')).toEqual([]);
});

test('a repeating task that follows its event to another day comes next on its own day and hour', () => {
  const repeat: RepeatRule = { unit: 'week', n: 1, days: [2], from: 'scheduled' };
  const tied = { eventId: 'ev-class', scheduledFor: '2026-03-10', scheduledStart: '09:00' };
  const store = makeStore({
    events: [makeEvent('Class', '2026-03-09', { start: '11:00', end: '12:00' })],
    tasks: [makeTask('Prepare', { ...tied, repeat })],
  });
  store.followLinkedEvents();
  expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-03-09', scheduledStart: '11:00' }]);
  store.toggleTaskDone('t-prepare');
  expect(store.data.tasks[1]).toMatchObject({ scheduledFor: '2026-03-17', scheduledStart: '09:00' });
});

test('completing an event completes the tasks that follow it, or marks the event itself', () => {
  const tied = { eventId: 'ev-call', scheduledFor: today };
  const store = makeStore({
    events: [makeEvent('Call', today), makeEvent('Lunch', today)],
    tasks: [
      makeTask('Done', { ...tied, status: 'done' }),
      makeTask('Own', { ...tied, eventOwnTime: true }),
      makeTask('Open', tied),
    ],
  });
  expect(store.completeEvent('ev-call').map((task) => task.title)).toEqual(['Open']);
  expect(store.completeEvent('ev-call')).toEqual([]);
  expect(store.isEventDone('ev-call')).toBe(false);
  expect(store.data.tasks.map((task) => task.status)).toEqual(['done', 'open', 'done']);

  expect(store.completeEvent('ev-lunch')).toEqual([]);
  store.setEventDone('ev-call', true);
  expect(['ev-lunch', 'ev-call'].map((id) => store.isEventDone(id))).toEqual([true, true]);
  store.setEventDone('ev-lunch', false);
  expect(['ev-lunch', 'ev-call'].map((id) => store.isEventDone(id))).toEqual([false, true]);
  store.setEventDone('ev-call', false);
  setClock('2026-04-04T10:00:00.000Z');
  store.setEventDone('ev-call', true);
  expect(Object.keys(store.data.settings.eventsDone ?? {})).toEqual(['ev-call']);
});

test('deleting the tasks of an event is one step', () => {
  const store = makeStore({
    events: [makeEvent('Call', today)],
    tasks: [
      makeTask('One', { eventId: 'ev-call' }),
      makeTask('Two', { eventId: 'ev-call' }),
      makeTask('Three'),
    ],
  });
  store.deleteTasksOfEvent('ev-call');
  expect(store.data.tasks.map((task) => task.title)).toEqual(['Three']);
  expect(store.undo()).toBe('Deleted the tasks with the event');
  expect(store.data.tasks).toHaveLength(3);
});

test('a task made from an event goes where its calendar or its pillar points', () => {
  const work: CalendarSource = {
    id: 'home',
    name: 'Home',
    hue: 0,
    enabled: true,
    pillarId: 'p-health',
    taskListId: 'l-old',
  };
  const store = makeStore({
    calendar: { connectedAs: null, sources: [work], lastSyncedAt: null, lastError: null },
    pillars: [makePillar('Health')],
    lists: [
      inbox,
      makeList('Old', { archivedAt: '2026-01-01T00:00:00.000Z' }),
      makeList('Sport', { pillarId: 'p-health', taskDefaults: { impact: 'high' } }),
    ],
    events: [makeEvent('Run', today, { tags: ['out'] })],
  });
  expect(store.taskFromEvent('ev-run')).toMatchObject({
    title: 'Run',
    listId: 'l-sport',
    pillarId: 'p-health',
    estimateMin: 60,
    impact: 'high',
    tags: ['out'],
    eventId: 'ev-run',
    scheduledStart: '09:00',
  });
  expect(store.taskFromEvent('gone')).toBeUndefined();
});

test('what is tied to an event of several days shows on each of them, and stays tied when Google moves the event', () => {
  const daysOfTrip = (...days: string[]) =>
    days.map((day) => makeEvent('Trip', day, { id: `trip::${day}`, start: null, end: null, allDay: true }));
  const said = (id: string, day: string) => ({
    id: `trip::${day}`,
    comments: [{ id, at: `${day.replace('03-', '02-')}T10:00:00.000Z`, by: { name: 'Ann' }, text: id }],
  });
  const store = makeStore({
    events: daysOfTrip('2026-03-05', '2026-03-06', '2026-03-07'),
    tasks: [makeTask('Pack', { eventId: 'trip::2026-03-05', scheduledFor: '2026-03-05' })],
    threads: [said('Bring boots', '2026-03-05'), said('And socks', '2026-03-07')],
    settings: {
      pinnedEvents: ['trip::2026-03-06'],
      eventsDone: { 'trip::2026-03-06': `${today}T10:00:00.000Z` },
    },
  });
  const { data } = store;
  const comments = () => threadOfEvent(data, 'trip::2026-03-13')?.comments?.map(({ text }) => text);
  data.events = daysOfTrip('2026-03-12', '2026-03-13');
  store.commit();
  store.followLinkedEvents();
  expect(data.tasks).toMatchObject([{ scheduledFor: '2026-03-12' }]);
  expect(store.tasksOfEvent('trip::2026-03-13')).toHaveLength(1);
  expect(comments()).toEqual(['Bring boots', 'And socks']);
  const marks = () =>
    data.events.map((event) => [
      isEventPinned(data, event),
      store.isEventDone(event.id),
      isEventHidden(data, event),
    ]);
  expect(marks()).toEqual([
    [true, true, false],
    [true, true, false],
  ]);

  store.setEventPinned('trip::2026-03-13', false);
  store.setEventDone('trip::2026-03-13', false);
  store.setEventHidden('trip::2026-03-13', true);
  store.deleteComment('event', 'trip::2026-03-13', 'And socks');
  store.addComment('event', 'trip::2026-03-13', 'And a map');
  expect(comments()).toEqual(['Bring boots', '', 'And a map']);
  expect(marks()).toEqual([
    [false, false, true],
    [false, false, true],
  ]);
  store.deleteTasksOfEvent('trip::2026-03-13');
  expect(data.tasks).toEqual([]);
});
