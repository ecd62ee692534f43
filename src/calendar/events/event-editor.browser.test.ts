import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { field, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeEventEditor, openEventEditor } from './event-editor.ts';

const rerender = vi.fn();
const monday = '2026-01-05';
const isOpen = () => document.querySelector('.ev-window') !== null;
const settled = () => vi.waitFor(() => expect(isOpen()).toBe(false));

function ownStore(): PlanStore {
  const store = makeStore({ tasks: [makeTask('Slides')] });
  googleClient().useLocal(makeLocalCalendarSource(store));
  return store;
}

beforeEach(() => {
  setClock('2026-01-05T08:00:00Z');
  document.body.replaceChildren();
});
afterEach(() => closeEventEditor());

test('a new event is made with what was typed, and its title can stay blank', async () => {
  const store = ownStore();
  openEventEditor(store, rerender, { seed: { date: monday, start: '09:00', end: '10:00' } });
  write('Location', 'Hall');
  press('Save');
  await settled();
  expect(store.events).toMatchObject([
    { title: '(No title)', date: monday, start: '09:00', end: '10:00', location: 'Hall', reminders: [10] },
  ]);
  store.undo();
  expect(store.events).toEqual([]);
});

test('a new event that is closed is discarded, and comes back whole', async () => {
  const store = ownStore();
  openEventEditor(store, rerender, {});
  write('Title', 'Choir');
  press('Close');
  await settled();
  expect([store.events, toastText()]).toEqual([[], 'Discarded']);
  press('Undo');
  expect(field('Title').value).toBe('Choir');
});
