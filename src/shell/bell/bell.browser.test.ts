import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/theme.css';
import type { AccountSync } from '#cloud/engines.ts';
import { localNotices, setServerNotices, setShareInvites } from '#device/notices.ts';
import { showReminderCard } from '#device/reminder-card.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { buttonsNamed, press, pressKey } from '#kit/screen.ts';
import { startShell } from '#kit/started-shell.ts';
import { makeStore } from '#kit/stores.ts';
import { taskReminders } from '#plan/reminders/reminded-tasks.ts';
import { emptySyncFacts, type SyncFacts } from '#plan/sync/sync-facts.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';

const pages = ['today', 'notes', 'calendar', 'settings', 'profile'];
registerPages(Object.fromEntries(pages.map((id) => [id, () => makeDiv('view')])));

beforeEach(() => page.viewport(1200, 800));

/** Starts the application for a signed-in person. Returns the functions that change its sync state. */
function start() {
  const changes = new Trigger();
  let facts: SyncFacts = { ...emptySyncFacts, configured: true, connected: true };
  const run = vi.fn(async () => {});
  const sync = {
    run,
    status: { detail: '' },
    get facts() {
      track(changes);
      return facts;
    },
  } as unknown as AccountSync;
  const store = makeStore({ tasks: [makeTask('Milk')], settings: { betaNoticeSeen: true } });
  localNotices.forget();
  const shell = startShell('today', store, { sync });
  onTestFinished(() => {
    shell.go('profile');
    shell.root.remove();
  });
  const turn = (to: Partial<SyncFacts>) => {
    facts = { ...facts, ...to };
    changes.note();
    drawNow();
  };
  return { shell, store, run, turn };
}

const bell = () => document.querySelector<HTMLElement>('.rail-bell');
const panel = () => document.querySelector('.bell');
const rows = () => [...document.querySelectorAll('.bell-text')].map((row) => row.firstChild?.textContent);
const notice = (id: string, link: string | null = null) => ({
  id,
  type: 'mention',
  text: id,
  link,
  createdAt: `2026-03-0${id.length}T10:00:00Z`,
});

test('a sync problem is shown by the bell, can be retried there, and disappears when it is solved', async () => {
  const { run, turn } = start();
  expect(bell()?.title).toBe('Notifications — nothing new');
  turn({ lastError: 'Busy.' });
  await expect.poll(() => bell()?.title).toBe('Notifications — something needs fixing');
  bell()?.click();
  await expect.poll(rows).toEqual(['Sync with your account failed. Busy.']);
  press('Retry');
  expect(run).toHaveBeenCalledOnce();
  turn({ lastError: null });
  await expect.poll(rows).toEqual([]);
  expect(panel()?.textContent).toContain('Nothing new.');
  expect(bell()?.title).toBe('Notifications — nothing new');
});

test("a redraw without any changes doesn't read the sync state again", () => {
  const { store, turn } = start();
  const asked = vi.spyOn(store, 'gtaskCopiesToAsk');
  store.addTask('Bread');
  drawNow();
  expect(asked.mock.calls.length).toBeLessThan(2);
  asked.mockClear();
  turn({ lastError: 'Busy.' });
  expect(asked).toHaveBeenCalledOnce();
});

test('notices can be opened, read and dismissed by keyboard, and the focus moves on to the next one', async () => {
  start();
  const opened = vi.fn();
  registerOpeners({ openTaskWindow: (_store, id) => opened(id) });
  for (const id of ['a', 'bb', 'ccc']) localNotices.add(notice(id, 'task:t-milk'));
  await expect.poll(() => bell()?.textContent).toBe('Notifications3');
  bell()?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(rows).toEqual(['ccc', 'bb', 'a']);
  await expect.poll(() => document.activeElement).toBe(panel());

  buttonsNamed('Dismiss “bb”')[0]?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(rows).toEqual(['ccc', 'a']);
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Dismiss “a”');

  pressKey('Escape');
  expect(panel()).toBeNull();
  await expect.poll(() => document.activeElement).toBe(bell());
  bell()?.click();
  await expect.poll(rows).toHaveLength(2);
  document.querySelector<HTMLElement>('.bell-open')?.click();
  await expect.poll(() => opened.mock.calls).toEqual([['t-milk']]);
  expect([panel(), localNotices.unread]).toEqual([null, 1]);
});

test('a notice from the account is marked as read there, and an invitation stays until it is answered', async () => {
  start();
  const markRead = vi.fn();
  const respond = vi.fn();
  setServerNotices({
    list: () => [{ ...notice('far'), readAt: null }],
    markRead,
  });
  setShareInvites({ list: () => [{ id: 's', text: 'Ben wants to share “Trip” with you' }], respond });
  onTestFinished(() => {
    setServerNotices(undefined);
    setShareInvites(undefined);
  });
  bell()?.click();
  await expect.poll(rows).toEqual(['Ben wants to share “Trip” with you', 'far']);
  expect(buttonsNamed('Dismiss “far”')).toEqual([]);
  press('Accept');
  expect(respond).toHaveBeenCalledWith('s', true);
  press('Mark all read');
  expect(markRead).toHaveBeenCalledWith();
});

test('on a phone, the notices open in a sheet, from the account menu', async () => {
  await page.viewport(390, 800);
  start();
  localNotices.add(notice('a'));
  await expect.poll(() => document.querySelector('.pbar-face .rail-dot')).not.toBeNull();
  press('You and the app');
  press('Notifications');
  await expect.poll(rows).toEqual(['a']);
  press('Mark all read');
  await expect.poll(() => buttonsNamed('Mark all read')).toEqual([]);
  press('Close');
  await expect.poll(() => document.querySelector('.pbar-face .rail-dot')).toBeNull();
});

test('on a phone, the account menu and the notices are in front of the reminders that wait', async () => {
  await page.viewport(390, 800);
  const { store } = start();
  for (const title of ['Bread', 'Eggs', 'Salt']) store.addTask(title, { remindAt: '2026-03-10T09:00' });
  for (const reminder of taskReminders(store.data, '2026-03-10')) showReminderCard(store, reminder, () => {});
  const isInFront = (last: Element | undefined) => {
    const { left = 0, top = 0, height = 0 } = last?.getBoundingClientRect() ?? {};
    return document.elementFromPoint(left + 20, top + height / 2)?.closest('button, .rc-card') === last;
  };
  press('You and the app');
  expect(isInFront([...document.querySelectorAll('.psheet-row')].at(-1))).toBe(true);
  press('Notifications');
  await expect.poll(() => isInFront(buttonsNamed('Notification Settings')[0])).toBe(true);
});

test('a reminder under the bell can be answered from there, by keyboard as well', async () => {
  const { store } = start();
  setClock('2026-03-10T10:00:00Z');
  store.updateTask('t-milk', { remindAt: '2026-03-10T09:00' });
  localNotices.add(notice('Milk', 'reminder:task:t-milk:2026-03-10'));
  await expect.poll(() => bell()?.textContent).toBe('Notifications1');
  bell()?.click();
  await expect.poll(rows).toEqual(['Milk']);
  document.querySelector<HTMLElement>('.bell-open')?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement?.closest('.rc-card')?.ariaLabel).toBe('Reminder: Milk');
  press('1 hour');
  expect(store.data.tasks[0]?.remindAt).toBe('2026-03-10T11:00');
  expect(panel()).toBeNull();
});
