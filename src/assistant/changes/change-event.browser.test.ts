import { expect, test, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeEvent } from '#kit/plans.ts';
import { toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { validateChange } from '#plan/assistant/read-change.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { applyChange } from './apply-change.ts';
import { isChangeMade, takeChangeBack } from './change-event.ts';

test('an event shows its change at once, and the old values again if its calendar refuses the change or it is undone', async () => {
  setClock('2026-03-04T10:00:00Z');
  const at = (clock: string) => ({ dateTime: `2026-03-04T${clock}:00Z` });
  const lunch = { id: 'ev-lunch', summary: 'Lunch', start: at('09:00'), end: at('10:00') };
  const google = standInForGoogle(lunch);
  const updateEvent = vi.spyOn(googleClient(), 'updateEvent');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const calendar = { connectedAs: null, sources: [workCalendar], lastSyncedAt: null, lastError: null };
  const store = makeStore({ calendar, events: [makeEvent('Lunch', '2026-03-04', { sourceId: 'work' })] });
  const change = validateChange(store, {
    kind: 'event',
    id: 'ev-lunch',
    set: { title: 'Tea', start: '15:00' },
  });
  if (!change) throw new Error('Nothing is offered.');
  const apply = () => store.batch('Made the change', () => applyChange(store, change));

  updateEvent.mockRejectedValueOnce(new Error('No.'));
  apply();
  expect(isChangeMade(store, change)).toBe(true);
  await expect.poll(toastText).toBe('Couldn’t save that. Please try again.');
  expect(store.data.events).toMatchObject([{ title: 'Lunch', start: '09:00', end: '10:00' }]);
  expect(isChangeMade(store, change)).toBe(false);

  updateEvent.mockResolvedValueOnce({ id: 'ev-lunch' });
  apply();
  const told = { title: 'Tea', date: '2026-03-04', start: '15:00', end: '16:00' };
  expect(isChangeMade(store, change)).toBe(true);
  await vi.waitFor(() => expect(updateEvent).toHaveBeenLastCalledWith('work', 'ev-lunch', told));

  // Undoing steps of the plan alone doesn't change the event back.
  await expect.poll(() => store.data.events[0]?.title).toBe('Tea');
  expect(store.undo()).toBeUndefined();
  expect(store.data.events).toMatchObject([{ title: 'Tea', start: '15:00' }]);
  google.events.set('ev-lunch', { ...lunch, summary: 'Tea', start: at('15:00'), end: at('16:00') });
  await takeChangeBack(store, change);
  expect(store.data.events).toMatchObject([{ title: 'Lunch', start: '09:00', end: '10:00' }]);
  expect(google.events.get('ev-lunch')).toMatchObject(lunch);
});

test('a calendar gets a long title back whole, even if the page is closed before it was sent', async () => {
  setClock('2026-03-04T10:00:00Z');
  const summary = `Lunch${' and tea'.repeat(200)}`;
  const at = (clock: string) => ({ dateTime: `2026-03-04T${clock}:00Z` });
  const google = standInForGoogle({ id: 'ev-lunch', summary, start: at('09:00'), end: at('10:00') });
  const calendar = { connectedAs: null, sources: [workCalendar], lastSyncedAt: null, lastError: null };
  const events = importGoogleEvent(google.events.get('ev-lunch') ?? {}, 'work', '');
  const store = makeStore({ calendar, events });
  const change = validateChange(store, { kind: 'event', id: 'ev-lunch', set: { title: 'Tea' } });
  if (!change) throw new Error('Nothing is offered.');
  vi.spyOn(googleClient(), 'updateEvent').mockResolvedValue({ id: 'ev-lunch' });
  store.batch('Made the change', () => applyChange(store, change));
  await expect.poll(() => store.data.events[0]?.title).toBe('Tea');

  vi.spyOn(googleClient(), 'saveRaw').mockReturnValue(new Promise(() => {}));
  void takeChangeBack(store, change);
  const isLeft = () => Object.values(localStorage).join().includes(`"changes":{"title":"${summary}"}`);
  await expect.poll(isLeft).toBe(true);
});
