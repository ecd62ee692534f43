import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { eventById, isEventHidden } from '#plan/calendar/calendar-events.ts';
import type { EventSeed } from '#plan/calendar/event-form.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeTaskWindow, openTaskWindow } from '#tasks/window/task-window.ts';
import { closeEventEditor, offerUnsavedEvent, openEventEditor } from './event-editor.ts';

const monday = '2026-01-05';
const morning = { date: monday, start: '09:00', end: '10:00' };
const isOpen = () => document.querySelector('.ev-window') !== null;
const closed = () => vi.waitFor(() => expect(isOpen()).toBe(false));
const scopes = () => [...document.querySelectorAll('.scope-option')].map(({ textContent }) => textContent);
const asked = () => vi.waitFor(() => expect(scopes()).not.toEqual([]));

async function renameFollowing(title: string): Promise<void> {
  write('Title', title);
  press('Save');
  await asked();
  document.querySelectorAll<HTMLElement>('.scope-option')[1]?.click();
  press('OK');
  await closed();
}

function setTime(name: string, value: string): void {
  const time = write(name, value);
  time.dispatchEvent(new Event('change'));
}

function ownStore(): PlanStore {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Board', { secluded: true })],
    tasks: [makeTask('Slides'), makeTask('Secret', { listId: 'l-board' })],
    calendar: { connectedAs: null, sources: [workCalendar], lastSyncedAt: null, lastError: null },
  });
  googleClient().useLocal(makeLocalCalendarSource(store));
  return store;
}

function openNew(seed: EventSeed = morning): PlanStore {
  const store = ownStore();
  openEventEditor(store, { seed });
  return store;
}

async function openEvent(store: PlanStore, event: CalendarEvent | undefined): Promise<void> {
  if (!event) throw new Error('There is no event');
  openEventEditor(store, { event });
  await vi.waitFor(() => field('Title'));
}

beforeEach(() => {
  setClock('2026-01-05T08:00:00Z');
  document.body.replaceChildren();
});
afterEach(async () => {
  closeEventEditor();
  await closed();
});

describe('a new event', () => {
  test('is created as typed, even without a title, in one step to undo', async () => {
    const store = openNew();
    write('Location', 'Hall');
    press('Save');
    await closed();
    expect(store.data.events).toMatchObject([
      { title: '(No title)', ...morning, location: 'Hall', reminders: [10] },
    ]);
    store.undo();
    expect(store.data.events).toEqual([]);
  });

  test('says so if the current space does not show its calendar', async () => {
    standInForGoogle();
    const store = openNew({ ...morning, calendarId: workCalendar.id });
    setCurrentSpace(store.data, store.addSpace('Studio')?.id);
    onTestFinished(() => void setCurrentSpace(store.data, 'all'));
    press('Save');
    await closed();
    expect(toastText()).toBe('Event added outside this space');
  });

  test('is discarded when its window is closed, and can be restored completely', async () => {
    const store = openNew();
    write('Title', 'Choir');
    choose('Repeat', 'Weekly on Monday');
    press('Close');
    await closed();
    expect([store.data.events, toastText()]).toEqual([[], 'Discarded']);
    press('Undo');
    expect([field('Title').value, field('Repeat').value]).toEqual(['Choir', 'WEEKLY']);
    press('Save');
    await closed();
    expect(store.data.localSeries).toMatchObject([
      { title: 'Choir', recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'] },
    ]);
  });

  test('is offered again after a restart if the application was closed before saving', async () => {
    const store = openNew({ ...morning, title: 'Choir' });
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
    hidden.mockRestore();
    const kept = { ...localStorage };
    press('Save');
    await closed();
    offerUnsavedEvent(store);
    expect(toastText()).toBeUndefined();

    for (const [key, text] of Object.entries(kept)) localStorage.setItem(key, text);
    offerUnsavedEvent(store);
    expect(toastText()).toBe('“Choir” was not saved');
    press('Open');
    expect([field('Title').value, field('Start').value]).toEqual(['Choir', '09:00']);
  });

  test('keeps its length when its start changes, and can end after midnight', async () => {
    const store = openNew({ date: monday, start: '09:00', end: '10:30' });
    setTime('Start', '22:00');
    expect(field('End').value).toBe('23:30');
    setTime('End', '01:00');
    press('Save');
    await closed();
    expect(store.data.events).toMatchObject([{ start: '22:00', end: '23:59', lateEnd: '25:00' }]);
    await openEvent(store, store.data.events[0]);
    expect([field('End').value, field('Last day').value]).toEqual(['01:00', '2026-01-06']);
    press('Close');
    await closed();
  });

  test('can begin at a time of one day and end at another a few days later', async () => {
    const store = openNew({ title: 'Wedding', date: monday, start: '15:00', end: '16:00' });
    setTime('End', '11:00');
    setTime('Last day', '2026-01-07');
    press('Save');
    await closed();
    expect(store.data.events).toMatchObject([{ start: '15:00', end: '23:59', lateEnd: '59:00' }]);
  });

  test('can last several days unless it repeats', async () => {
    const store = openNew({ title: 'Trip', date: monday, start: null });
    const lastDay = write('Last day', '2026-01-07');
    lastDay.dispatchEvent(new Event('change'));
    press('Save');
    await closed();
    expect(store.data.events.map(({ date }) => date)).toEqual([monday, '2026-01-06', '2026-01-07']);
    await openEvent(store, store.data.events[1]);
    expect(field('Last day').value).toBe('2026-01-07');
    choose('Repeat', 'Weekly on Monday');
    expect(document.querySelector('[aria-label="Last day"]')).toBeNull();
    press('Save');
    await closed();
    expect(store.data.localSeries).toMatchObject([{ title: 'Trip', date: monday }]);
    store.undo();
    store.undo();
    expect(store.data.events).toEqual([]);
  });

  test('with a custom rule takes place on the selected days up to the end date', async () => {
    const store = openNew();
    choose('Repeat', 'Custom…');
    press('Thursday');
    press('Monday');
    press('Thursday');
    choose('Ends', 'Ends after');
    press('Save');
    await closed();
    expect(store.data.localSeries[0]?.recurrence).toEqual(['RRULE:FREQ=WEEKLY;BYDAY=TH;COUNT=13']);
  });
});

describe('an event of the plan', () => {
  test('is saved when its window is closed, and left alone if nothing was changed', async () => {
    const store = ownStore();
    const event = store.addLocalEvent({ title: 'Choir', ...morning });
    await openEvent(store, event);
    press('Close');
    await closed();
    expect(store.canUndo).toBe(false);
    await openEvent(store, event);
    press('Tomorrow');
    pressKey('Escape');
    await closed();
    expect(store.data.events).toMatchObject([{ title: 'Choir', date: '2026-01-06', start: '09:00' }]);
    expect(store.data.activity?.at(-1)).toMatchObject({ kind: 'moved', from: monday, to: '2026-01-06' });
  });

  test.each([
    ['Start', '08:00', { start: '08:00', end: '09:00' }],
    ['End', '01:00', { start: '09:00', end: '23:59', lateEnd: '25:00' }],
  ])('gets a new %s on the day to which another device has moved it meanwhile', async (name, time, hours) => {
    const store = ownStore();
    const { id } = store.addLocalEvent({ title: 'Choir', ...morning });
    await openEvent(store, store.data.events[0]);
    store.updateLocalEvent(id, { title: 'Concert', date: '2026-01-08', start: '14:00', end: '15:00' });
    setTime(name, time);
    press('Save');
    await closed();
    expect(store.data.events).toMatchObject([{ title: 'Concert', date: '2026-01-08', ...hours }]);
  });

  test('keeps what was typed when it is hidden from its window', async () => {
    const store = ownStore();
    await openEvent(store, store.addLocalEvent({ title: 'Choir', ...morning }));
    write('Description', 'Ask <Anna> & <Ben>');
    press('Hide event');
    await closed();
    const [event] = store.data.events;
    expect([event && isEventHidden(store.data, event), event?.description]).toEqual([
      true,
      'Ask &lt;Anna> &amp; &lt;Ben>',
    ]);
    await openEvent(store, event);
    expect([field('Description').value, buttonsNamed('Show event').length]).toEqual([
      'Ask <Anna> & <Ben>',
      1,
    ]);
  });

  test('closes without the window that it was opened from', async () => {
    const store = ownStore();
    openTaskWindow(store, 't-slides');
    await openEvent(store, store.addLocalEvent({ title: 'Talk', ...morning }));
    pressKey('Escape');
    pressKey('Escape');
    await closed();
    expect(document.querySelector('.tw')?.ariaLabel).toBe('Slides');
    closeTaskWindow();
  });

  test('is linked to tasks immediately', async () => {
    const store = ownStore();
    const event = store.addLocalEvent({ title: 'Talk', ...morning });
    await openEvent(store, event);
    write('Title', 'Great talk');
    press('Link to this event');
    expect(buttonsNamed('SecretTask')).toEqual([]);
    press('SlidesTask');
    press('Close');
    expect(store.data.tasks[0]).toMatchObject({ eventId: event.id, scheduledStart: '09:00' });
    expect(field('Title').value).toBe('Great talk');
  });
});

describe('an event of a series', () => {
  async function openSecond(): Promise<PlanStore> {
    const store = ownStore();
    store.addLocalSeries({ title: 'Choir', ...morning, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=3'] });
    await openEvent(store, store.data.events[1]);
    return store;
  }

  test('is changed alone, unless its repetition was changed', async () => {
    const store = await openSecond();
    expect(field<HTMLSelectElement>('Repeat').selectedOptions[0]?.text).toBe('Weekly on Monday');
    write('Title', 'Concert');
    press('Save');
    await asked();
    expect(scopes()).toEqual(['This event', 'This and following events', 'All events']);
    press('Cancel');
    await vi.waitFor(() => expect(buttonsNamed('Save')[0]).toHaveProperty('disabled', false));
    choose('Repeat', 'Daily');
    press('Save');
    await asked();
    expect(scopes()).toEqual(['This and following events', 'All events']);
    press('OK');
    await closed();
    expect(store.data.localSeries).toMatchObject([
      { title: 'Choir' },
      { title: 'Concert', date: '2026-01-12' },
    ]);
  });

  test('can end its series without undoing what was changed in later events', async () => {
    const store = ownStore();
    store.addLocalSeries({ title: 'Piano', ...morning, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'] });
    const [, second, third, fourth, fifth] = store.data.events.map(({ id }) => id);
    store.updateLocalCopy(third ?? '', { description: 'Waltz' });
    store.updateLocalCopy(fourth ?? '', { date: '2026-01-27', start: '15:00', end: '16:00' });
    store.skipLocalCopy(fifth ?? '');
    await openEvent(store, eventById(store.data, second));
    choose('Ends', 'Ends after');
    press('Save');
    await asked();
    press('OK');
    await closed();
    const lessons = store.data.events.map(({ date, start, description }) => [date, start, description]);
    expect(lessons.sort().slice(0, 5)).toEqual([
      [monday, '09:00', null],
      ['2026-01-12', '09:00', null],
      ['2026-01-19', '09:00', 'Waltz'],
      ['2026-01-27', '15:00', null],
      ['2026-02-09', '09:00', null],
    ]);
    expect(store.data.localSeries).toHaveLength(2);
  });

  test('that was moved by itself gives the following ones its new title, but not its time', async () => {
    const store = ownStore();
    store.addLocalSeries({ title: 'Choir', ...morning, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=4'] });
    const [, second] = store.data.events.map(({ id }) => id);
    store.updateLocalCopy(second ?? '', { date: '2026-01-14', start: '15:00', end: '16:00' });
    await openEvent(store, eventById(store.data, second));
    await renameFollowing('Concert');
    expect(store.data.events.map(({ date, start, title }) => `${date} ${start} ${title}`).sort()).toEqual([
      `${monday} 09:00 Choir`,
      '2026-01-14 15:00 Concert',
      '2026-01-19 09:00 Concert',
      '2026-01-26 09:00 Concert',
    ]);
  });

  test('keeps an unfinished comment when it becomes part of a new series, and after Undo', async () => {
    const store = await openSecond();
    press('Comments');
    write('Comment', 'Bring the scores');
    await renameFollowing('Concert');
    const begun = async () => {
      await openEvent(store, store.data.events[1]);
      press('Comments');
      const { value } = field('Comment');
      press('Details');
      press('Close');
      await closed();
      return [store.data.events[1]?.title, value];
    };
    expect(await begun()).toEqual(['Concert', 'Bring the scores']);
    store.undo();
    expect(await begun()).toEqual(['Choir', 'Bring the scores']);
  });

  test('asks its question when the window is closed by Back, without leaving the page', async () => {
    await openSecond();
    write('Title', 'Concert');
    history.back();
    await asked();
    pressKey('Escape');
    // Then the browser has also gone back from the question.
    await vi.waitFor(() => expect([scopes(), history.state.__orvaneSpent]).toEqual([[], undefined]));
    expect(isOpen()).toBe(true);
    history.back();
    await asked();
    press('OK');
    await closed();
  });
});

describe('an event in a Google calendar', () => {
  const stored: SavedEvent = {
    id: 'meeting',
    summary: 'Meeting',
    description: '<b>Agenda</b>',
    start: { dateTime: '2026-01-05T09:00:00Z' },
    end: { dateTime: '2026-01-05T10:00:00Z' },
    attendees: [{ email: 'ada@example.org', displayName: 'Ada', responseStatus: 'accepted' }],
  };

  async function openMeeting() {
    const google = standInForGoogle(stored);
    const store = ownStore();
    store.data.events.push(makeEvent('Meeting', monday, { id: 'meeting', sourceId: workCalendar.id }));
    store.linkTaskToEvent('t-slides', 'meeting');
    await openEvent(store, store.data.events[0]);
    return { google, store };
  }

  test('invites the guests whose addresses are typed, and notifies them', async () => {
    const { google } = await openMeeting();
    await userEvent.type(field('Add guests'), 'bob@example.org nobody, ADA@example.org{Enter}');
    press('Save');
    await closed();
    expect(google.told).toEqual([{ what: 'saved', id: 'meeting', notify: true }]);
    expect(google.events.get('meeting')).toMatchObject({
      description: '<b>Agenda</b>',
      attendees: [{ email: 'ada@example.org', responseStatus: 'accepted' }, { email: 'bob@example.org' }],
    });
  });

  test('keeps the answers and guests that have come while its window is open', async () => {
    const { google, store } = await openMeeting();
    const attendees = [
      { email: 'ada@example.org', responseStatus: 'declined' },
      { email: 'eve@example.org' },
    ];
    google.events.set('meeting', { ...stored, attendees });
    store.patchEvent('meeting', { title: 'Large meeting' });
    await userEvent.type(field('Add guests'), 'bob@example.org{Enter}');
    press('Save');
    await closed();
    expect(google.events.get('meeting')?.attendees).toEqual([...attendees, { email: 'bob@example.org' }]);
  });

  test('isn’t saved without a guest whose address is mistyped', async () => {
    const { google } = await openMeeting();
    await userEvent.type(field('Add guests'), 'bob@example eve@example.org');
    await userEvent.click(button('Save'));
    await expect
      .poll(() => document.querySelector('.ev-error')?.textContent)
      .toContain('“bob@example” is not');
    expect([field('Add guests').value, google.told]).toEqual(['bob@example', []]);
    await userEvent.type(field('Add guests'), '.org');
    await userEvent.click(button('Save'));
    await closed();
    const invited = google.events.get('meeting')?.attendees?.map(({ email }) => email);
    expect(invited).toEqual(['ada@example.org', 'eve@example.org', 'bob@example.org']);
  });

  test('keeps its moment when the plan changes to another time zone while its window is open', async () => {
    setClock('2026-01-05T08:00:00Z', 'Europe/Zurich');
    const { google, store } = await openMeeting();
    // The question about it is answered outside the window.
    field('Title').blur();
    store.updateSettings({ timeZone: 'America/New_York' });
    await expect.poll(() => [field('Start').value, field('End').value]).toEqual(['04:00', '05:00']);
    setTime('End', '06:30');
    press('Save');
    await closed();
    const zone = { timeZone: 'America/New_York' };
    expect(google.events.get('meeting')).toMatchObject({
      start: { dateTime: '2026-01-05T09:00:00Z' },
      end: { dateTime: '2026-01-05T06:30:00', ...zone },
    });
  });

  test('is shown as soon as it was created, before the next sync', async () => {
    standInForGoogle();
    const store = ownStore();
    const seed = { title: 'Lunch', date: monday, start: '12:00', end: '13:00', calendarId: workCalendar.id };
    openEventEditor(store, { seed });
    press('Save');
    await closed();
    expect(store.data.events).toMatchObject([
      { title: 'Lunch', sourceId: 'work', date: monday, start: '12:00' },
    ]);
  });

  test('can move to the plan’s own calendar with its task and reminder, and its guests are told', async () => {
    const { google, store } = await openMeeting();
    choose('Calendar', 'Orvane only');
    press('Save');
    await closed();
    expect([...google.events]).toEqual([]);
    const moved = store.data.events.find(({ sourceId }) => sourceId !== workCalendar.id);
    expect([moved?.title, store.data.tasks[0]?.eventId]).toEqual(['Meeting', moved?.id]);
    expect(moved?.reminders).toEqual(workCalendar.defaultReminders);
    expect(google.told.filter(({ notify }) => notify)).toEqual([
      { what: 'deleted', id: 'meeting', notify: true },
    ]);
  });

  test('can come from the plan’s own calendar, and then invites guests', async () => {
    const { google, store } = await openMeeting();
    press('Close');
    await closed();
    const { id } = store.addLocalEvent({ title: 'Lunch', date: monday, start: '12:00', end: '13:00' });
    await openEvent(
      store,
      store.data.events.find((event) => event.id === id),
    );
    choose('Calendar', 'Work');
    await userEvent.type(field('Add guests'), 'bob@example.org{Enter}');
    press('Save');
    await closed();
    expect([...google.events.values()].at(-1)).toMatchObject({
      summary: 'Lunch',
      attendees: [{ email: 'bob@example.org' }],
    });
  });

  test('stays open with the reason if it can’t be saved, until it is closed again', async () => {
    const { google } = await openMeeting();
    write('Title', 'Review');
    google.refuse('No access');
    press('Save');
    await vi.waitFor(() => expect(document.querySelector('.ev-error')?.textContent).toBe('No access'));
    expect(field('Title').value).toBe('Review');
    press('Close');
    await closed();
    expect(toastText()).toBe('Discarded');
  });
});
