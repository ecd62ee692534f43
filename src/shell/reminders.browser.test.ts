/*
 * Runs reminders against a real store with a fixed clock, and answers them through the buttons
 * that appear. The screens that would open are replaced by recorders, so the tests can check what
 * was opened, and in which order relative to the change of address.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { localNotices } from '#device/notices.ts';
import { openCards } from '#device/reminder-card.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerOpeners } from './openers.ts';
import { showReminders } from './reminders.ts';

const shown = () => openCards().map(({ textContent }) => textContent);
// Cards and toasts left in the page would otherwise be found by the next test.
afterEach(() => document.body.replaceChildren());

test('a reminder opens its task after the move to its page, which closes open windows', async () => {
  setClock('2026-04-16T09:00:00Z');
  const happened: string[] = [];
  const leave = () => happened.push(`left for ${location.hash}`);
  // Added before any reminder is opened, so it runs ahead of the listener that opens the task, as
  // the shell's own does.
  addEventListener('hashchange', leave);
  onTestFinished(() => removeEventListener('hashchange', leave));
  registerOpeners({ openTaskWindow: (_store, id) => happened.push(`opened ${id}`) });

  const store = makeStore({
    tasks: ['Milk', 'Bread'].map((title) => makeTask(title, { remindAt: '2026-04-16T09:00' })),
  });
  store.setReminders({ enabled: true });
  location.hash = 'tasks';
  // The hashchange event arrives later. Taking it out of the record here leaves only what the
  // reminders cause.
  await vi.waitFor(() => expect(happened.splice(0)).toEqual(['left for #tasks']));
  showReminders(store, {});
  press('Milk');
  await vi.waitFor(() => expect(happened).toEqual(['left for #today', 'opened t-milk']));
  // The address is already #today, so no hashchange will come and the task must open at once. That
  // is why nothing is awaited here.
  press('Bread');
  expect(happened.at(-1)).toBe('opened t-bread');
});

test('the reminder of an event opens its day in the calendar', async () => {
  setClock('2026-04-16T09:00:00Z');
  const setCalendarCursor = vi.fn();
  registerOpeners({ setCalendarCursor });
  // Reminders count in minutes before the start: 5 * 1440 is five days, so an event on 21 April at
  // 09:00 is due on 16 April at 09:00, which is now.
  const fields = { sourceId: 'orvane-local', start: '09:00', reminders: [5 * 1440] };
  const store = makeStore({ events: [makeEvent('Hearing', '2026-04-21', fields)] });
  store.setReminders({ enabled: true });
  showReminders(store, {});
  // The press is repeated until the button exists.
  await vi.waitFor(() => press('Open'));
  expect(setCalendarCursor).toHaveBeenCalledWith('2026-04-21');
  await vi.waitFor(() => expect(location.hash).toBe('#calendar'));
});

test('a reminder that comes due while the terms are shown waits until they are accepted', async () => {
  setClock('2026-04-16T09:00:00Z');
  const store = makeStore({ tasks: [makeTask('Dentist', { remindAt: '2026-04-16T09:00' })] });
  store.setReminders({ enabled: true });
  const { classList } = document.documentElement;
  classList.add('is-gated');
  // The class is on the root element, which clearing the body doesn't reset.
  onTestFinished(() => classList.remove('is-gated'));
  showReminders(store, {});
  // It must not be recorded as notified either, or it would count as shown before anybody saw it.
  expect([shown(), store.data.notified]).toEqual([[], {}]);
  classList.remove('is-gated');
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining('Dentist')]));
});

test('of two events of the same minute, both are under the bell until one is opened', async () => {
  setClock('2026-04-16T09:00:00Z');
  // A reminder of 0 minutes is due at the start itself.
  const fields = { sourceId: 'orvane-local', start: '09:00', reminders: [0] };
  const store = makeStore({
    events: ['Call', 'Lunch'].map((title) => makeEvent(title, '2026-04-16', fields)),
  });
  store.setReminders({ enabled: true });
  showReminders(store, {});
  await vi.waitFor(() => expect(toastText()).toContain('Lunch'));
  const waiting = () => localNotices.items.map(({ text }) => text);
  expect(waiting()).toHaveLength(2);
  // The toast is about Lunch, so this answers only that one and Call keeps waiting.
  press('Open');
  expect(waiting()).toEqual([expect.stringContaining('Call')]);
});
