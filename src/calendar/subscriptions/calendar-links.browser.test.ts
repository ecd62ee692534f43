import { beforeEach, expect, test, vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { feedsToEnd, noteFeedToEnd } from '#cloud/feed-links.ts';
import { keepFilled } from '#foundation/ui/parts.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { button, buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderCalendarLinksSection } from './calendar-links.ts';
import { endLeftFeedLinks } from './ended-links.ts';

const address = 'Calendar address (https:// or webcal://)';
const token = '0123456789abcdef'.repeat(2);

beforeEach(() => {
  localStorage.clear();
  return () => {
    removeToasts();
    document.body.replaceChildren();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  };
});

/** The section over a plan with these links, and what the backend is told; its answers can be replaced. */
function open(calendarFeeds: Record<string, string> = {}) {
  const store = makeStore({ settings: { calendarFeeds } });
  const told: string[] = [];
  const answers: Record<string, () => unknown> = { calendar_feed_new: () => token };
  const rest = async (_method: string, path: string, body: { p_scope: string }) => {
    const procedure = path.replace('rpc/', '');
    told.push(`${procedure} ${body.p_scope}`);
    return (await answers[procedure]?.()) ?? null;
  };
  const sync = { configured: true, userId: 'ann', rest } as unknown as AccountSync;
  const place = document.createElement('main');
  document.body.append(place);
  keepFilled(place, () => place.replaceChildren(renderCalendarLinksSection(store, sync)));
  return { store, sync, told, answers, links: () => store.data.settings.calendarFeeds };
}

/** Presses a button in the row of a list, or of all tasks. */
function pressAt(row: string, name: string): void {
  press(name, document.querySelector(`[role=group][aria-label="${row}"]`) ?? undefined);
}

function leave(): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
}

test('a calendar is added once its address has answered, and comes back after it was deleted', async () => {
  const asked = vi.fn(async () => Response.json({ error: 'That calendar is not public.' }, { status: 502 }));
  vi.stubGlobal('fetch', asked);
  const { store } = open();
  write(address, 'https://nowhere');
  press('Add');
  expect(toastText()).toBe('Paste the calendar’s address');
  expect(document.activeElement).toBe(field(address));
  expect(asked).not.toHaveBeenCalled();

  write(address, ' webcal://outlook.live.com/a.ics ');
  pressKey('Enter');
  expect(button('Checking…')).toHaveProperty('disabled', true);
  await vi.waitFor(() => expect(toastText()).toBe('That calendar is not public.'));
  expect(field(address).value).toBe('webcal://outlook.live.com/a.ics');
  expect(store.calendar.sources).toEqual([]);

  asked.mockImplementation(async () => Response.json({ events: [] }));
  press('Add');
  await vi.waitFor(() => expect(toastText()).toBe('Outlook added'));
  expect(store.calendar.sources).toMatchObject([{ name: 'Outlook', ics: 'webcal://outlook.live.com/a.ics' }]);
  write(address, 'webcal://outlook.live.com/a.ics');
  press('Add');
  expect(toastText()).toBe('Already added');

  press('Delete');
  expect(store.calendar.sources).toEqual([]);
  press('Undo');
  expect(buttonsNamed('Delete')).toHaveLength(1);
});

test('a link is stored only when the backend has given a proper one', async () => {
  const { answers, links, told } = open();
  answers.calendar_feed_new = () => 'No such procedure';
  press('Get a link');
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t make a link. Try again.'));
  expect(links()).toEqual({});
  answers.calendar_feed_new = () => token;
  const { length } = told;
  pressAt('Inbox', 'Get a link');
  press('Making…');
  await vi.waitFor(() => expect(toastText()).toBe('Link made'));
  expect(told.slice(length)).toEqual(['calendar_feed_new l-inbox']);
  expect(links()).toEqual({ 'l-inbox': `${location.origin}/api/cal/local/${token}.ics` });
});

test('a link that is turned off ends when the time to take that back is over, or the page is left', async () => {
  const { sync, links, told, answers } = open({ all: 'link' });
  button('Turn off').focus();
  press('Turn off');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('All tasks');
  expect(links()).toEqual({});
  press('Undo');
  expect(links()).toEqual({ all: 'link' });
  removeToasts();
  expect(told).toEqual([]);

  answers.calendar_feed_off = () => Promise.reject(new TypeError('Failed to fetch'));
  press('Turn off');
  const undo = button('Undo');
  removeToasts();
  undo.click();
  expect(links()).toEqual({});
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t turn it off. Try again.'));
  expect(links()).toEqual({ all: 'link' });

  // A closing page breaks off what it has sent.
  press('Turn off');
  leave();
  await vi.waitFor(() => expect(told).toHaveLength(2));
  expect(links()).toEqual({});
  expect(feedsToEnd(sync)).toEqual(['all']);
});

test('a new link is not ended by what was turned off before it', async () => {
  const { links, told, answers } = open({ all: 'link' });
  pressAt('All tasks', 'Turn off');
  pressAt('All tasks', 'Get a link');
  leave();
  await vi.waitFor(() => expect(toastText()).toBe('Link made'));
  expect(told).toEqual(['calendar_feed_new all']);
  expect(links()?.all).toContain(token);

  // Where none could be made, the old one still has to end.
  pressAt('All tasks', 'Turn off');
  answers.calendar_feed_new = () => null;
  pressAt('All tasks', 'Get a link');
  await vi.waitFor(() => expect(told.slice(1)).toEqual(['calendar_feed_new all', 'calendar_feed_off all']));
  expect(links()).toEqual({});
});

test('a link that was turned off as the page closed ends at the next start', async () => {
  const { store, sync, told, answers } = open({ all: 'link', 'l-inbox': 'link' });
  pressAt('All tasks', 'Turn off');
  expect(feedsToEnd(sync)).toEqual(['all']);
  // It can still be taken back here.
  await endLeftFeedLinks(store, sync);
  press('Undo');
  expect(feedsToEnd(sync)).toEqual([]);

  for (const scope of ['l-inbox', 'l-a', 'l-b']) noteFeedToEnd(sync, scope, true);
  await endLeftFeedLinks(store, { ...sync, userId: 'bob' });
  expect(told).toEqual([]);
  answers.calendar_feed_off = () => {
    if (told.length === 1) throw new TypeError('Failed to fetch');
  };
  // The Inbox has a link again, and what fails is tried the next time.
  await endLeftFeedLinks(store, sync);
  expect(told).toEqual(['calendar_feed_off l-a', 'calendar_feed_off l-b']);
  expect(feedsToEnd(sync)).toEqual(['l-a']);
});
