import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { surroundings } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { buttonsNamed, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeEventPopover, openEvent, openEventPopover } from './event-popover.ts';

const today = '2026-01-05';
const popover = () => document.querySelector<HTMLElement>('.ep');
const says = (row: string) =>
  document.querySelector<HTMLElement>(`.ep-row[aria-label="${row}"]`)?.textContent;

/** Opens the popover of an event whose element is at a certain position on the page. */
function open(
  event: Partial<CalendarEvent> = {},
  { tasks = [], place = 'left: 100px; top: 100px' }: { tasks?: Task[]; place?: string } = {},
): PlanStore {
  const store = makeStore({
    events: [makeEvent('Talk', today, { id: 'talk', sourceId: workCalendar.id, ...event })],
    calendar: { connectedAs: 'me', sources: [workCalendar], lastSyncedAt: null, lastError: null },
    tasks,
  });
  const box = document.createElement('button');
  box.style.cssText = `position: fixed; width: 80px; height: 40px; ${place}`;
  document.body.append(box);
  const [shown] = store.data.events;
  if (shown) openEventPopover(store, shown, { el: box });
  return store;
}

beforeEach(async () => {
  await page.viewport(1280, 800);
  setClock('2026-01-05T08:00:00Z');
  document.body.replaceChildren();
});
afterEach(closeEventPopover);

test('the popover is beside the event, on the side with enough room, and completely visible', () => {
  const { innerWidth, innerHeight } = window;
  open({}, { place: 'right: 20px; bottom: 10px' });
  const { right, bottom } = popover()?.getBoundingClientRect() ?? new DOMRect();
  expect([Math.round(right), Math.round(bottom)]).toEqual([innerWidth - 110, innerHeight - 12]);
});

describe('text from outside', () => {
  test('is shown as plain text, and only a place or a meeting is a link', () => {
    open({
      location: 'javascript:alert(1)',
      meetLink: 'javascript:alert(2)',
      description:
        '<img src=x onerror="alert(3)">Agenda:<br>https://example.org/a?b=1, then lunch &amp; coffee',
      attendees: Array.from({ length: 11 }, (_, at) => ({
        name: `Guest ${at}`,
        email: null,
        response: 'accepted',
      })),
    });
    const links = [...document.querySelectorAll<HTMLAnchorElement>('.ep a')].map(({ href }) => href);
    expect(links).toEqual(['https://www.google.com/maps/search/?api=1&query=javascript%3Aalert(1)']);
    expect(says('Description')).toBe('Agenda:\nhttps://example.org/a?b=1, then lunch & coffee');
    expect([says('Video'), document.querySelectorAll('.ep img').length]).toEqual([undefined, 0]);
    expect(says('Guests')).toMatch(/^11 guests · 11 yes.*Guest 7.*and 3 more$/);
  });
});

test('details that only the calendar knows appear a moment later', async () => {
  standInForGoogle(
    { id: 'talk', recurringEventId: 'talks', reminders: { useDefault: true } },
    { id: 'talks', recurrence: ['RRULE:FREQ=DAILY'] },
  );
  open();
  await vi.waitFor(() => expect(says('Notifications')).toBe('30 minutes before'));
  await vi.waitFor(() => expect(popover()?.textContent).toContain('Daily'));

  // The plan only stores the part of such an event before midnight.
  const night = { start: { dateTime: '2026-01-05T22:00:00' }, end: { dateTime: '2026-01-06T03:30:00' } };
  standInForGoogle({ id: 'talk', ...night });
  open({ start: '22:00', end: '23:59' });
  await vi.waitFor(() => expect(popover()?.textContent).toContain('Until Tuesday Jan 6th, 3:30 AM'));
});

describe('the tasks of an event', () => {
  const now = { scheduledFor: today };

  test('are found by their day or by text, and a new task gets the typed text as its title', async () => {
    const store = open({}, { tasks: [makeTask('Slides', now), makeTask('Call Ada')] });
    press('Link a task');
    const found = () => [...document.querySelectorAll('.ep-option')].map((each) => each.textContent);
    expect(found()).toEqual(['SlidesInbox']);
    write('Find a task to link', 'call');
    expect(found()).toEqual(['Call AdaInbox']);
    // Something else causes a redraw while the person moves the focus to the result.
    surroundings.note();
    pressKey('ArrowDown');
    await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Call AdaInbox'));
    expect(field('Find a task to link').value).toBe('call');
    write('Find a task to link', 'Print handouts');
    pressKey('Enter');
    expect(store.tasksOfEvent('talk').map(({ title }) => title)).toEqual(['Print handouts']);
    expect(popover()).toBeNull();
  });

  test('are offered from a secluded list on its own page only', () => {
    const store = open(
      {},
      { tasks: [makeTask('Slides', now), makeTask('Secret', { ...now, listId: 'l-board' })] },
    );
    store.data.lists.push(makeList('Board', { secluded: true }));
    press('Link a task');
    const found = () => [...document.querySelectorAll('.ep-option')].map((each) => each.textContent);
    expect(found()).toEqual(['SlidesInbox']);
    write('Find a task to link', 'secret');
    expect(found()).toEqual([]);
    history.replaceState(null, '', '#list?q=l-board');
    write('Find a task to link', 'secre');
    expect(found()).toEqual(['SecretBoard']);
    history.replaceState(null, '', '#');
  });

  test('are completed together with the event', () => {
    const store = open(
      {},
      { tasks: [makeTask('Slides', { eventId: 'talk', ...now, scheduledStart: '09:00' })] },
    );
    press('Mark done');
    expect(store.data.tasks).toMatchObject([{ status: 'done' }]);
  });

  test('can’t be marked as done if all are completed', () => {
    open({}, { tasks: [makeTask('Slides', { eventId: 'talk', status: 'done', doneAt: today })] });
    expect([buttonsNamed('Mark done'), buttonsNamed('Done — undo')]).toEqual([[], []]);
  });
});

test('a type that the person chooses applies to the whole series, until it is set to automatic again', () => {
  const store = open({ seriesId: 'talks' });
  expect(field<HTMLSelectElement>('Type').options[0]?.text).toBe('Automatic: Window');
  choose('Type', 'Marker');
  expect(store.data.settings.eventTypes).toEqual({ talks: 'marker' });
  closeEventPopover();
});

test('an answer to an invitation is sent to the calendar, which tells the others', async () => {
  const ada = { email: 'ada@example.org', organizer: true };
  const google = standInForGoogle({ id: 'talk', attendees: [ada, { email: 'me@example.org', self: true }] });
  open({ myResponse: 'needsAction' });
  press('Maybe');
  await vi.waitFor(() => expect(popover()).toBeNull());
  expect(google.events.get('talk')?.attendees).toMatchObject([ada, { responseStatus: 'tentative' }]);
  expect(google.told).toEqual([{ what: 'saved', id: 'talk', notify: true }]);
});

test('an event that can’t be changed opens in its popover instead of the editor', () => {
  const store = open();
  closeEventPopover();
  openEvent(store, { event: store.data.events[0] as CalendarEvent });
  expect(popover()?.textContent).toContain('View only');
  expect(buttonsNamed('Edit event')).toEqual([]);
});

test('it closes by Escape, and when its event is deleted', () => {
  open();
  pressKey('Escape');
  expect(popover()).toBeNull();
  const store = open();
  store.addTask('Slides');
  drawNow();
  expect(popover()).not.toBeNull();
  store.takeEvents(() => true);
  drawNow();
  expect(popover()).toBeNull();
});
