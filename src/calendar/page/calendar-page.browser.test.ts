import '#foundation/theme.css';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { setCalendarCursor, showOnCalendar } from '#calendar/calendar-state.ts';
import { openEventEditor } from '#calendar/events/event-editor.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { addDays, longDateLabel } from '#foundation/dates.ts';
import { followPageWidth } from '#foundation/ui/screen-mode.ts';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeHabit, type makePlan, makeTask } from '#kit/plans.ts';
import { buttonsNamed, choose, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { emptySyncFacts } from '#plan/sync/sync-facts.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderCalendarPage } from './calendar-page.ts';

// A Wednesday.
const today = '2026-03-04';
const home = { id: 'home', name: 'Family', hue: 140, enabled: true, writable: true };

const main = document.createElement('main');
const openNew = vi.fn();

beforeEach(async () => {
  await screen.viewport(1400, 900);
  setClock(`${today}T10:00:00Z`);
  showOnCalendar({ view: 'week', layout: 'schedule', cursor: undefined });
  registerOpeners({ openNew });
  openNew.mockClear();
  document.body.append(main);
});
afterEach(() => document.body.replaceChildren());

function makeCalendar(records: Parameters<typeof makePlan>[0] = {}): PlanStore {
  const store = makeStore({
    calendar: { connectedAs: null, lastSyncedAt: null, lastError: null, sources: [home] },
    ...records,
  });
  googleClient().useLocal(makeLocalCalendarSource(store));
  return store;
}

const open = (store: PlanStore, sync?: AccountSync) =>
  showInParts(main, () => renderCalendarPage({ store, query: '', sync }));
const title = () => document.querySelector('h1')?.textContent;
const cellOf = (day: string) =>
  document.querySelector<HTMLElement>(`.cal-cell[data-date="${day}"]`) as HTMLElement;
const textsOf = (root: ParentNode, selector: string) =>
  [...root.querySelectorAll(selector)].map(({ textContent }) => textContent);
const chooseView = (view: string) => choose('View', view);
const chipsOn = (day: string) => textsOf(cellOf(day), '.cal-chip-title');

test('the buttons of the bar move by the period that is shown', () => {
  const store = makeCalendar();
  open(store);
  const shown = [title()];
  const steps = [
    () => press('Next week'),
    () => chooseView('Month'),
    () => press('Previous month'),
    () => chooseView('Day'),
    () => press('Next day'),
    () => chooseView('4 days'),
    () => press('Next 4 days'),
    () => press('Today'),
  ];
  for (const step of steps) {
    step();
    shown.push(title());
  }
  expect(shown).toEqual([
    'Mar 2–8',
    'Mar 9–15',
    'March 2026',
    'February 2026',
    'Wednesday Feb 11th',
    'Thursday Feb 12th',
    'Feb 12–15',
    'Feb 16–19',
    'Mar 4–7',
  ]);
});

test('without weekends a week has five days and a month thirty, but the title still names the whole week', () => {
  const store = makeCalendar({ settings: { calendarWeekends: false } });
  open(store);
  expect([title(), document.querySelectorAll('.tg-day').length]).toEqual(['Mar 2–8', 5]);
  chooseView('Month');
  expect(textsOf(document, '.cal-cell-head')).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri']);
  expect(document.querySelectorAll('.cal-cell')).toHaveLength(30);
});

test('a month shows how many items don’t fit, and its days can be opened', async () => {
  // At this height, a day has room for three items.
  await screen.viewport(1400, 690);
  const at = (hour: number) => makeEvent(`At ${hour}`, today, { start: `${hour}:00`, end: `${hour}:30` });
  const store = makeCalendar({
    events: [10, 11, 12, 13, 14].map(at),
    tasks: [makeTask('One', { scheduledFor: today }), makeTask('Two', { scheduledFor: today })],
  });
  open(store);
  chooseView('Month');
  const shown = () => textsOf(cellOf(today), '.cal-chip-title, .day-tasks-chip, .cal-more');
  await expect.poll(shown).toEqual(['At 10', '2 tasks', '+4 more']);
  press('+4 more');
  expect(title()).toBe('Wednesday Mar 4th');
});

test('a day shows what has a time before everything else, and the morning after a night', async () => {
  const night = makeEvent('Ward nights', '2026-03-03', { start: '20:00', end: '23:59', lateEnd: '30:30' });
  const trip = makeEvent('Trip', today, { start: null, end: null, allDay: true });
  const store = makeCalendar({
    events: [trip, night],
    tasks: [makeTask('Run', { scheduledFor: today, scheduledStart: '06:00' })],
    habits: [makeHabit('Read'), makeHabit('Stretch', { at: '07:30' })],
  });
  open(store);
  for (const view of ['Schedule', 'Month']) {
    chooseView(view);
    await expect
      .poll(() => textsOf(cellOf(today), '.cal-chip'))
      .toEqual(['until 6:30 AM Ward nights', '6 AM Run', '7:30 AM Stretch', 'Read', 'Trip']);
  }
});

test('items can be moved to another day by dragging and by keyboard, and a refusal of the calendar is shown', async () => {
  const store = makeCalendar({
    tasks: [makeTask('Call', { scheduledFor: today, scheduledStart: '09:30' })],
    events: [
      makeEvent('Lunch', today, { sourceId: localCalendarId, start: '12:00', end: '13:00' }),
      makeEvent('Party', today, { start: '20:00', end: '22:00' }),
    ],
  });
  open(store);
  chooseView('Month');
  const chip = (name: string) => buttonsNamed(name).at(-1) as HTMLElement;
  drag(chip('9:30 AM · Call'), cellOf('2026-03-06'));
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-06', scheduledStart: '09:30' });

  chip('12 PM · Lunch').focus();
  pressKey('ArrowDown', { altKey: true });
  await expect.poll(() => chipsOn('2026-03-11')).toEqual(['Lunch']);
  expect(store.data.events[0]).toMatchObject({ date: '2026-03-11', start: '12:00', end: '13:00' });
  expect(store.threadOf('event', store.data.events[0]?.id ?? '')?.history).toMatchObject([{ what: 'Day' }]);
  store.undo();
  expect(store.data.events[0]?.date).toBe(today);

  // In the schedule, the name of a day stands for its cell.
  chooseView('Schedule');
  drag(chip('9:30 AM · Call'), document.querySelector('.cal-cell-head') as Element);
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-02', scheduledStart: '09:30' });
  // There is no day before the first one, and the browser must not go back a page instead.
  const back = new KeyboardEvent('keydown', {
    key: 'ArrowLeft',
    altKey: true,
    bubbles: true,
    cancelable: true,
  });
  expect(cellOf('2026-03-02').querySelector('.cal-chip')?.dispatchEvent(back)).toBe(false);

  // This calendar isn't reachable.
  drag(chip('8 PM · Party'), cellOf('2026-03-05'));
  await expect.poll(() => buttonsNamed('Dismiss')).toHaveLength(1);
  press('Dismiss');
});

test('the days of a month are one tab stop, which follows the arrow keys', () => {
  open(makeCalendar());
  chooseView('Month');
  const stops = () => [...document.querySelectorAll<HTMLElement>('.cal-day[tabindex="0"]')];
  expect(stops()).toEqual([cellOf(today).querySelector('.cal-day')]);
  stops()[0]?.focus();
  pressKey('ArrowDown');
  expect(cellOf('2026-03-11').contains(document.activeElement)).toBe(true);
  expect(stops()).toEqual([document.activeElement]);
});

test('an event that becomes a series when it is saved has the focus afterwards, and keeps it when another one is made', async () => {
  const store = makeCalendar({
    events: [makeEvent('Choir', today, { sourceId: localCalendarId, start: '12:00', end: '13:00' })],
  });
  open(store);
  chooseView('Week');
  document.querySelector<HTMLElement>('.tg-open')?.focus();
  openEventEditor(store, { event: store.data.events[0] as CalendarEvent });
  await vi.waitFor(() => choose('Repeat', 'Daily'));
  write('Title', 'Choir ');
  press('Save');
  await expect.poll(() => buttonsNamed('Choir12 PM–1 PM').length).toBeGreaterThan(1);
  const focused = () => document.activeElement?.closest<HTMLElement>('[data-date]')?.dataset.date;
  await expect.poll(focused).toBe(today);
  expect(document.activeElement?.textContent).toContain('Choir');

  openEventEditor(store, { seed: { date: today, start: '15:00', end: '16:00' } });
  write('Title', 'Yoga');
  press('Save');
  await expect.poll(() => buttonsNamed('Yoga3 PM–4 PM').length).toBe(1);
  expect(document.activeElement?.textContent).toContain('Choir');
});

test('pressing an empty place in a day creates an item there', () => {
  open(makeCalendar());
  chooseView('Month');
  cellOf('2026-03-12').click();
  expect(openNew.mock.lastCall?.[1]).toMatchObject({
    kind: 'event',
    order: ['event', 'task'],
    slot: { date: '2026-03-12', allDay: true },
  });
});

test('the hours start at the current time even after another view was scrolled', async () => {
  setClock(`${today}T19:00:00Z`);
  main.style.cssText = 'height: 500px; overflow: auto';
  onTestFinished(() => main.removeAttribute('style'));
  open(makeCalendar());
  const isNowInSight = () => {
    const now = document.querySelector('.tg-now')?.getBoundingClientRect();
    return now !== undefined && now.top > 0 && now.bottom < 500;
  };
  chooseView('Month');
  chooseView('Week');
  await expect.poll(isNowInSight).toBe(true);
  main.scrollTop = 0;
  press('Next week');
  press('Previous week');
  // Going to another week keeps the scroll position of the hours.
  await new Promise((resolve) => setTimeout(resolve));
  expect(main.scrollTop).toBe(0);
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe(title());
});

test('a narrow page shows a day instead of the week, unless the week was chosen there', async () => {
  followPageWidth(document.body);
  const drawAnew = open(makeCalendar());
  const becomes = async (width: number, shown: string) => {
    await screen.viewport(width, 900);
    const titleNow = () => {
      drawAnew();
      return title();
    };
    await expect.poll(titleNow).toBe(shown);
  };
  await becomes(700, 'Wednesday Mar 4th');
  await becomes(1400, 'Mar 2–8');
  await becomes(700, 'Wednesday Mar 4th');
  chooseView('Week');
  expect(title()).toBe('Mar 2–8');
  chooseView('Day');
});

test('in the schedule, a day is a list in which items can be completed', () => {
  const store = makeCalendar({
    tasks: [makeTask('Call', { scheduledFor: today, scheduledStart: '09:30' })],
    habits: [makeHabit('Read')],
    events: [makeEvent('Trip', today, { start: null, end: null, allDay: true })],
  });
  open(store);
  chooseView('Schedule');
  press('Open Wednesday Mar 4th');
  expect(textsOf(document, '.cal-row')).toEqual([
    '9:30 AMCallTask',
    'sometimeReadHabit',
    'all dayTripFamily',
  ]);
  press('Mark done');
  press('Mark for this day');
  expect(store.data.tasks[0]?.status).toBe('done');
  expect(store.data.habitEntries).toMatchObject([{ habitId: 'hb-read', date: today, state: 'done' }]);
  const habitTick = 'Read — marked for today. Press again to mark it missed.';
  expect([buttonsNamed('Mark not done'), buttonsNamed(habitTick)].flat()).toHaveLength(2);
  chooseView('Schedule');
  expect(title()).toBe('Mar 2–8');
  expect(chipsOn(today)).toContain('Trip');
});

test('the panel beside the calendar shows the tasks for the visible days', () => {
  const on = (name: string, scheduledFor: string | null, scheduledStart: string | null = null) =>
    makeTask(name, { scheduledFor, scheduledStart });
  const store = makeCalendar({
    tasks: [
      on('Now', today),
      on('Timed', today, '12:00'),
      on('Long ago', '2026-02-10'),
      on('Yesterday', '2026-03-03'),
      on('Friday', '2026-03-06'),
      on('Next week', '2026-03-10'),
      on('Some day', null),
    ],
  });
  open(store);
  const panel = () =>
    [...document.querySelectorAll('.cal-tasks-part')].map((part) =>
      [part.getAttribute('aria-label'), ...textsOf(part, '.title-t')].join(' '),
    );
  expect(panel()).toEqual([
    'Today Now',
    'Overdue Yesterday Long ago',
    'This week Friday',
    'No date Some day',
  ]);
  setCalendarCursor('2026-03-07');
  chooseView('4 days');
  expect(panel()[2]).toBe('Next days Next week');
  press('Hide');
  expect(document.querySelector('.cal-tasks')).toBeNull();
  press('Calendar Settings');
  choose('Tasks', 'Yes');
  expect(panel()).toHaveLength(4);
  press('Close');
});

test('a search finds events in all calendars, and opens their week', async () => {
  // In another time zone, a found event is shown at the same time as on the calendar.
  setClock(`${today}T10:00:00Z`, 'Asia/Tokyo');
  const store = makeCalendar({
    events: [
      makeEvent('Dentist', '2027-06-10', { sourceId: localCalendarId, start: '15:00', end: '16:00' }),
      makeEvent('Lunch', today, { sourceId: localCalendarId }),
      // The calendar of this event isn't reachable.
      makeEvent('Dental fair', '2026-05-01'),
    ],
  });
  store.ensureLocalCalendar();
  open(store);
  chooseView('Month');
  press('Calendar choices');
  write('Search events', 'dent');
  pressKey('Enter');
  await expect
    .poll(() => textsOf(document, '.cal-hit'))
    .toEqual(['Thursday Jun 10th, 2027 · 3 PMDentistOrvane only']);
  document.querySelector<HTMLElement>('.cal-hit')?.click();
  expect(title()).toBe('Jun 7–13 2027');
  expect(textsOf(document, '.cal-hit')).toEqual([]);
  expect(document.activeElement?.textContent).toContain('Dentist');
  write('Search events', 'zebra');
  pressKey('Enter');
  await expect.poll(() => textsOf(document, '.cal-hits')).toEqual(['Nothing found']);
  pressKey('Escape');
  expect(document.querySelector<HTMLElement>('.cal-hits')?.hidden).toBe(true);
  press('Hide calendar choices');
});

test('a search that finds many events shows those around today', async () => {
  const days = Array.from({ length: 60 }, (_, week) => addDays(today, 7 * (week - 50)));
  const sourceId = localCalendarId;
  const store = makeCalendar({ events: days.map((day) => makeEvent('Choir', day, { id: day, sourceId })) });
  store.ensureLocalCalendar();
  open(store);
  press('Calendar choices');
  write('Search events', 'choir');
  pressKey('Enter');
  await expect.poll(() => textsOf(document, '.cal-hit')).toHaveLength(40);
  expect(textsOf(document, '.cal-hit-when').at(-1)).toContain(longDateLabel(days.at(-1) ?? ''));
  expect(textsOf(document, '.cal-hits-none')).toEqual(['and 20 more, further from today']);
  pressKey('Escape');
  press('Hide calendar choices');
});

test('connecting Google Calendar is offered only once, where that is possible', async () => {
  const canConnect = vi.spyOn(googleClient(), 'isConfigured').mockReturnValue(true);
  onTestFinished(() => canConnect.mockRestore());
  const store = makeCalendar();
  // The account's plan may say that Google is already connected.
  const facts = { ...emptySyncFacts };
  const drawAnew = open(store, { configured: true, facts } as AccountSync);
  const offers = () => buttonsNamed('Connect Google Calendar');
  await new Promise((resolve) => setTimeout(resolve));
  expect(offers()).toEqual([]);
  facts.lastSyncedAt = '2026-03-04T08:00:00Z';
  drawAnew();
  await expect.poll(() => document.activeElement?.textContent).toBe('Connect Google Calendar');
  press('Not now');
  await expect.poll(() => store.data.settings.calendarInviteSeen).toBe(true);
  drawAnew();
  await new Promise((resolve) => setTimeout(resolve));
  expect(offers()).toEqual([]);
});
