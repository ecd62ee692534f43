import { renderCalendarSidebar } from './calendar-sidebar.ts';
import '#foundation/theme.css';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { calendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { calendarBar } from '#calendar/sources/calendar-bar.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { button, choose, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';

const today = '2026-03-04';
const family: CalendarSource = { id: 'home', name: 'Family', hue: 140, enabled: true };
const work: CalendarSource = { id: 'work', name: 'Work', hue: 220, enabled: false };

const nav = document.createElement('nav');
const went: string[] = [];

beforeEach(() => {
  setClock(`${today}T10:00:00Z`);
  showOnCalendar({ cursor: undefined });
  document.body.append(nav);
  went.length = 0;
});
afterEach(() => document.body.replaceChildren());

function openSidebar(records: Parameters<typeof makeStore>[0] = {}): PlanStore {
  const sources = [{ ...family }, { ...work }];
  const store = makeStore({
    calendar: { connectedAs: null, lastSyncedAt: null, lastError: null, sources },
    ...records,
  });
  const go = (page: string) => void went.push(page);
  showInParts(nav, () => {
    const options = { store, go, sync() {}, month: true };
    return renderCalendarSidebar(options);
  });
  return store;
}

const rows = () =>
  [...nav.querySelectorAll('.cal-source')].map(
    (row) => (row.querySelector('input')?.checked ? '✓ ' : '– ') + row.textContent,
  );

test('the mini month marks days with items, and opens them', () => {
  const store = openSidebar({
    events: [makeEvent('Dinner', '2026-03-10'), makeEvent('Meeting', '2026-03-11', { sourceId: 'work' })],
    tasks: [
      makeTask('Call', { scheduledFor: '2026-03-20' }),
      makeTask('Old', { scheduledFor: '2026-03-02', status: 'done' }),
    ],
  });
  const marked = () => [...nav.querySelectorAll('.has')].map(({ textContent }) => textContent);
  expect(marked()).toEqual(['10', '20']);
  store.scheduleTask('t-call', '2026-04-02');
  press('Next month');
  expect([nav.querySelector('.mm-title')?.textContent, marked()]).toEqual(['April 2026', ['2']]);
  press('Thu Apr 2');
  expect([calendarState().cursor, went]).toEqual(['2026-04-02', ['calendar']]);
  press('Previous month');
  expect(marked()).toEqual(['10', '2']);
});

test('the mini month ignores items of other spaces', () => {
  const space = { id: 'sp-work', name: 'Work', hue: 210, order: 0, createdAt: '2024-01-01T00:00:00Z' };
  openSidebar({
    spaces: [space],
    lists: [makeList('Home'), makeList('Office', { spaceId: space.id })],
    tasks: [
      makeTask('Call', { listId: 'l-home', scheduledFor: '2026-03-20' }),
      makeTask('Report', { listId: 'l-office', scheduledFor: '2026-03-12' }),
    ],
  });
  const marked = () => {
    drawNow();
    return [...nav.querySelectorAll('.has')].map(({ textContent }) => textContent);
  };
  expect([marked(), withSpace(space.id, marked)]).toEqual([['12', '20'], ['12']]);
});

test('the checkbox of a calendar hides it, and turns on one that is off', () => {
  const store = openSidebar({ events: [makeEvent('Dinner', today)] });
  expect(rows()).toEqual(['✓ Family', '– Work', '✓ Orvane only', '✓ Your tasks']);
  for (const name of ['Show Family', 'Show Work', 'Show your tasks']) field(name).click();
  expect(rows()).toEqual(['– Family', '✓ Work', '✓ Orvane only', '– Your tasks']);
  // The calendar is only hidden, and its events are kept.
  expect(store.data.events).toHaveLength(1);
  expect(store.data.settings.calendarTasks).toBe(false);
});

test('a calendar’s name, pages, event type and colors can be set', () => {
  const lists = [makeList('Home', { features: ['calendar'], calendarId: family.id })];
  const store = openSidebar({ lists });
  const source = () => store.data.calendar.sources[0];
  press('Family Settings');
  const rename = (name: string) =>
    write('Nickname in Orvane', name).dispatchEvent(new Event('change', { bubbles: true }));
  rename(' The five of us ');
  expect(rows()[0]).toBe('✓ The five of us');
  rename('');
  expect([rows()[0], source()?.nickname]).toEqual(['✓ Family', undefined]);

  press('Events');
  press('Today');
  press('Marker');
  expect(source()).toMatchObject({
    showIn: { today: false },
    defaultType: 'marker',
    consumesCapacity: false,
  });
  press('Window');
  expect(source()).toMatchObject({ defaultType: 'window', consumesCapacity: true });
  press('Color');
  press('Muted');
  expect(source()?.taskShade).toBe('muted');
  expect(button('Muted').ariaPressed).toBe('true');
  press('General');
  // Without access to Google, turning off the sync would lose the events for good.
  expect(document.querySelector('[aria-label="Sync this calendar"]')).toBeNull();
  const canConnect = vi.spyOn(googleClient(), 'isConfigured').mockReturnValue(true);
  onTestFinished(() => canConnect.mockRestore());
  press('Events');
  press('General');
  choose('Sync this calendar', 'No');
  expect(source()?.enabled).toBe(false);
  press('Close');
});

test('the connection says if the calendars may be out of date, and can be disconnected', () => {
  const store = openSidebar();
  const shown = () => {
    const bar = calendarBar(store);
    return [
      bar.querySelector('.conn-dot')?.className.split('is-')[1],
      ...[...bar.querySelectorAll('.cal-bar-hint, .cal-source')].map(({ textContent }) => textContent),
    ];
  };
  const noGoogle = 'Not switched on in this build.';
  expect(shown()).toEqual(['off', noGoogle, 'Orvane only', 'Your tasks']);
  Object.assign(store.data.calendar, {
    connectedAs: 'ann@example.org',
    lastSyncedAt: '2026-03-03T20:00:00Z',
  });
  const snapshot = 'A snapshot. It cannot be refreshed here.';
  const calendars = ['Family', 'Work', 'Orvane only', 'Your tasks'];
  expect(shown()).toEqual(['stale', 'synced yesterday — may be out of date', snapshot, ...calendars]);
  store.data.calendar.lastError = 'Google is away.';
  expect(shown().slice(0, 2)).toEqual(['error', 'Google is away.']);

  const bar = calendarBar(store);
  document.body.append(bar);
  press('Disconnect');
  press('Disconnect Google Calendar');
  expect(shown()).toEqual(['off', noGoogle, 'Orvane only', 'Your tasks']);
});
