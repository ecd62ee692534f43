import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { registerBoardPieces } from '#boards/board-pieces.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeList } from '#kit/plans.ts';
import { button, choose, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderBoardEvents } from './board-events.ts';
import { renderBoardFeatureBlock } from './board-features.ts';

registerBoardPieces({ renderBoardEvents });

const today = '2026-03-10';
const club: CalendarSource = { id: 'club', name: 'Chess club', hue: 0, enabled: true };
const calendar = { connectedAs: null, sources: [club], lastSyncedAt: null, lastError: null };

beforeEach(() => {
  setClock(`${today}T09:00:00Z`);
  onTestFinished(() => document.body.replaceChildren());
});

function openEvents(records: Parameters<typeof makeStore>[0] = {}): PlanStore {
  const home = makeList('Home', { features: ['calendar'], calendarId: 'club' });
  const store = makeStore({ lists: [home], calendar, ...records });
  googleClient().useLocal(makeLocalCalendarSource(store));
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(
    main,
    () => renderBoardFeatureBlock(store, 'list', home.id, 'events') ?? document.createElement('p'),
  );
  return store;
}

const rows = () => [...document.querySelectorAll('.board-event')].map(({ textContent }) => textContent);

test('a board shows events that are linked to it and those of its own calendar, for the next months', () => {
  openEvents({
    events: [
      makeEvent('Yesterday', '2026-03-09', { sourceId: 'club' }),
      makeEvent('Match', '2026-03-12', { sourceId: 'club', start: '19:00', end: '21:00' }),
      ...['2026-03-12', '2026-03-13'].map((day) =>
        makeEvent('Tournament', day, { id: `t::${day}`, sourceId: 'club', start: null, allDay: true }),
      ),
      makeEvent('Plumber', today, { sourceId: 'orvane-local', boardId: 'l-home', start: '08:00' }),
      makeEvent('Of another list', today, { sourceId: 'orvane-local' }),
      makeEvent('Far off', '2026-07-09', { sourceId: 'club' }),
    ],
  });
  expect(rows()).toEqual([
    'today · 8 AMPlumberOrvane only',
    'in 2 daysTournamentChess club',
    'in 2 days · 7 PMMatchChess club',
  ]);
});

test('a new event goes to the plan’s own calendar if the calendar of the board is read-only', async () => {
  const store = openEvents();
  press('+ Event');
  await expect.poll(() => document.activeElement).toBe(field('Title'));
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(field('Title'));
  await userEvent.keyboard('Late train');
  write('Time', '23:30').dispatchEvent(new Event('change'));
  choose('Duration', '1.5 h');
  press('Add to calendar');
  await expect.poll(rows).toEqual(['today · 11:30 PMLate trainOrvane only']);
  expect(store.data.events).toMatchObject([
    { title: 'Late train', date: today, start: '23:30', end: '23:59', boardId: 'l-home' },
  ]);
  await vi.waitFor(() => expect(document.activeElement).toBe(button('+ Event')));
  expect(store.undo()).toBe('Added an event');
  expect(store.data.events).toEqual([]);
});

test('if a calendar refuses an event, the error is shown and the typed text stays', async () => {
  const store = openEvents();
  const create = () => {
    throw new Error('No room for it.');
  };
  googleClient().useLocal({ ...makeLocalCalendarSource(store), create });
  press('+ Event');
  await userEvent.keyboard('Dinner{Enter}');
  await expect.poll(() => document.querySelector('[role="alert"]')?.textContent).toBe('No room for it.');
  expect([field('Title').value, store.data.events]).toEqual(['Dinner', []]);
  press('Cancel');
  expect(document.querySelector('[role="alert"]')).toBeNull();
});
