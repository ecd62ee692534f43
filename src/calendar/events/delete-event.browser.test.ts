import { beforeEach, describe, expect, test, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { eventsAsLeft } from '#cloud/google/unsent-events.ts';
import { forgetPerson } from '#cloud/sync-meta.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeEvent, makeTask } from '#kit/plans.ts';
import { press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { undoNewest } from '#shell/undo.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteEventWithUndo } from './delete-event.ts';
import { openEventEditor } from './event-editor.ts';
import { moveEvent } from './move-event.ts';

const days = ({ data: { events } }: PlanStore) => events.map(({ date }) => date.slice(8)).sort();

/** Answers a series of questions by pressing these buttons. */
async function answer(...buttons: string[]): Promise<void> {
  for (const name of buttons) await vi.waitFor(() => press(name));
}

/** Chooses which events of a series to delete. */
async function answerScope(scope: string): Promise<void> {
  await vi.waitFor(() => expect(document.querySelector('.scope-option')).not.toBeNull());
  [...document.querySelectorAll('label')].find(({ textContent }) => textContent === scope)?.click();
  await answer('OK');
}

beforeEach(() => {
  setClock('2026-01-05T08:00:00Z');
  document.body.replaceChildren();
});

describe('in the plan’s own calendar', () => {
  function choir(): PlanStore {
    const store = makeStore({ tasks: [makeTask('Learn the words')] });
    googleClient().useLocal(makeLocalCalendarSource(store));
    const recurrence = ['RRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=4'];
    store.addLocalSeries({ title: 'Choir', date: '2026-01-05', start: '19:00', end: '20:00', recurrence });
    return store;
  }

  test('an occurrence that was moved to an earlier day stays with its task when the following events are deleted', async () => {
    const store = choir();
    const [, second, third] = store.data.events.toSorted((a, b) =>
      a.date < b.date ? -1 : 1,
    ) as CalendarEvent[];
    if (!second || !third) throw new Error('There are four.');
    store.linkTaskToEvent('t-learn-the-words', second.id);
    store.updateLocalCopy(second.id, { date: '2026-01-20' });
    void deleteEventWithUndo(store, third);
    await answerScope('This and following events');
    await vi.waitFor(() => expect(days(store)).toEqual(['05', '20']));
    expect(store.data.tasks).toMatchObject([{ eventId: second.id }]);
  });

  test.each([
    ['This event', ['05', '19', '26']],
    ['This and following events', ['05']],
    ['All events', []],
  ])('deleting “%s” of a series can be undone in one step', async (scope, left) => {
    const store = choir();
    const second = store.data.events.find(({ date }) => date === '2026-01-12') as CalendarEvent;
    store.linkTaskToEvent('t-learn-the-words', second.id);
    const tied = () => [days(store), store.data.tasks.map(({ eventId }) => eventId)];
    const before = tied();
    const isGone = deleteEventWithUndo(store, second);
    await answer('Delete the event and its task');
    await answerScope(scope);
    expect(await isGone).toBe(true);
    expect([days(store), store.data.tasks]).toEqual([left, []]);
    expect(store.undo()).toBe('Deleted the event');
    expect(tied()).toEqual(before);
    store.fillLocalSeries('2026-01-06');
    expect(days(store)).toEqual(['05', '12', '19', '26']);
  });
});

test('deleting an event whose series no longer exists shows a message', async () => {
  const store = makeStore();
  googleClient().useLocal(makeLocalCalendarSource(store));
  const { id } = store.addLocalSeries({
    title: 'Choir',
    date: '2026-01-05',
    recurrence: ['RRULE:FREQ=DAILY'],
  });
  const first = store.data.events[0] as CalendarEvent;
  store.deleteLocalSeries(id);
  const isGone = deleteEventWithUndo(store, first);
  await answerScope('All events');
  expect([await isGone, toastText()]).toEqual([false, 'Couldn’t delete: That event is no longer in Orvane.']);
});

describe('in a Google calendar', () => {
  const meeting = makeEvent('Meeting', '2026-01-05', {
    id: 'meeting',
    sourceId: workCalendar.id,
    attendees: [{ name: 'Ada', email: 'ada@example.org' }],
  });

  async function deleteMeeting() {
    const google = standInForGoogle({ id: 'meeting' }, { id: 'lunch' });
    const store = makeStore({
      events: [structuredClone(meeting), makeEvent('Lunch', '2026-01-05', { id: 'lunch', sourceId: 'work' })],
      calendar: { connectedAs: 'me', sources: [workCalendar], lastSyncedAt: null, lastError: null },
      tasks: [makeTask('Slides', { eventId: 'meeting' })],
    });
    const isGone = deleteEventWithUndo(store, store.data.events[0] as CalendarEvent);
    await answer('Delete the event and its task', 'Send');
    await isGone;
    expect([store.data.events.length, store.data.tasks, toastText()]).toEqual([1, [], 'Deleted']);
    return { google, store };
  }

  const ctrlZ = (store: PlanStore) =>
    undoNewest({ store, current: 'calendar', query: '', go: vi.fn(), toast: (text) => showPlainToast(text) });

  test.each([
    ['Undo', () => press('Undo')],
    ['Ctrl+Z', ctrlZ],
  ])('%s restores everything, and nothing is ever sent to Google', async (_name, undo) => {
    const { google, store } = await deleteMeeting();
    undo(store);
    expect([store.data.events.length, store.data.tasks.length, google.told]).toEqual([2, 1, []]);
  });

  const tuesday = { date: '2026-01-13', start: '18:00', end: '19:00' };

  async function saveAtSix(store: PlanStore, event: CalendarEvent): Promise<void> {
    openEventEditor(store, { event });
    await vi.waitFor(() => write('Start', '18:00').dispatchEvent(new Event('change')));
    press('Save');
  }

  test.each([
    ['is dragged', (store: PlanStore, event: CalendarEvent) => moveEvent(store, event, tuesday)],
    ['is saved in its window', saveAtSix],
  ])(
    'a day of a series is cancelled before the series %s, because that can change its id',
    async (_name, move) => {
      const week = (id: string, day: string) => ({
        id,
        recurringEventId: 'choir',
        start: { dateTime: `${day}T19:00:00Z` },
        end: { dateTime: `${day}T20:00:00Z` },
        originalStartTime: { dateTime: `${day}T19:00:00Z` },
      });
      const [one, two] = [week('choir_1', '2026-01-05'), week('choir_2', '2026-01-12')];
      const google = standInForGoogle(one, two, {
        ...one,
        id: 'choir',
        recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'],
      });
      vi.spyOn(googleClient(), 'listExceptions').mockResolvedValue([]);
      const events = [one, two].flatMap((event) => importGoogleEvent(event, workCalendar.id, ''));
      const store = makeStore({
        events,
        calendar: { connectedAs: 'me', sources: [workCalendar], lastSyncedAt: null, lastError: null },
      });
      const [first, second] = store.data.events as [CalendarEvent, CalendarEvent];
      void deleteEventWithUndo(store, first);
      await answerScope('This event');
      await vi.waitFor(() => expect(toastText()).toBe('Deleted'));
      const moving = move(store, second);
      await answerScope('All events');
      await moving;
      await vi.waitFor(() =>
        expect(google.told.map(({ what, id }) => `${what} ${id}`).slice(0, 2)).toEqual([
          'deleted choir_1',
          expect.stringMatching(/^saved/),
        ]),
      );
    },
  );

  test('a sync before the deletion is sent doesn’t bring the event back', async () => {
    const { store } = await deleteMeeting();
    store.replaceEventWindow('2026-01-01', '2026-01-31', eventsAsLeft([meeting]), [workCalendar.id]);
    expect(store.data.events).toEqual([]);
    press('Undo');
  });

  test.each([
    [
      'the next deletion',
      (store: PlanStore) => void deleteEventWithUndo(store, store.data.events[0] as CalendarEvent),
    ],
    ['another message', () => showPlainToast('Hello')],
  ])('%s sends the deletion and notifies the guests', async (_name, next) => {
    const { google, store } = await deleteMeeting();
    next(store);
    await vi.waitFor(() => expect(google.told).toEqual([{ what: 'deleted', id: 'meeting', notify: true }]));
    document.querySelector<HTMLElement>('.toast-act')?.click();
  });

  test('after signing out, it isn’t sent in the name of the next person, who sees nothing of it', async () => {
    const { google, store } = await deleteMeeting();
    forgetPerson();
    store.replaceAll(newPlan());
    const message = 'Welcome';
    showPlainToast(message);
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect([google.told, store.data.events, toastText()]).toEqual([[], [], message]);
  });

  test('if Google refuses, the event and its task come back', async () => {
    const { google, store } = await deleteMeeting();
    google.refuse('No access');
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.waitFor(() => expect(toastText()).toBe('Couldn’t delete: No access'));
    expect([store.data.events.length, store.data.tasks.length]).toEqual([2, 1]);
  });
});
