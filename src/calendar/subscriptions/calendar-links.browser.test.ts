/*
 * Tests the section for calendar links in a real page: adding calendars by address, and making and
 * ending the links under which lists can be read elsewhere. `open` draws the section with a fake
 * account whose `rest` records each request and answers from a replaceable table, so a test can
 * make the backend fail midway. The recurring subject is the delay between turning a link off and
 * ending it on the backend. Until the toast with Undo is gone, the scope is only noted in local
 * storage, and tests trigger the end by removing toasts or leaving the page.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { feedsToEnd, noteFeedToEnd } from '#cloud/feed-links.ts';
import { effect } from '#foundation/ui/parts.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { button, buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderCalendarLinksSection } from './calendar-links.ts';
import { endLeftFeedLinks } from './ended-links.ts';

const address = 'Calendar address (https:// or webcal://)';
/**
 * 32 hexadecimal digits, which the section accepts as a token. Other answers, such as an error
 * text, must not become a link.
 */
const token = '0123456789abcdef'.repeat(2);

// The returned function is run by Vitest after each test. Toasts and noted scopes would otherwise
// carry over into the next one.
beforeEach(() => {
  localStorage.clear();
  return () => {
    removeToasts();
    document.body.replaceChildren();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  };
});

/** Shows the section for a plan with these links. The backend's answers can be replaced. */
function open(calendarFeeds: Record<string, string> = {}) {
  const store = makeStore({ settings: { calendarFeeds } });
  const told: string[] = [];
  const answers: Record<string, () => unknown> = { calendar_feed_new: () => token };
  const rest = async (_method: string, path: string, body: { p_scope: string }) => {
    const procedure = path.replace('rpc/', '');
    told.push(`${procedure} ${body.p_scope}`);
    // The request was recorded above before its answer is made, so failed requests are in `told`
    // too, and an answer can depend on how many there were. Procedures without an entry answer
    // null.
    return (await answers[procedure]?.()) ?? null;
  };
  const sync = { configured: true, userId: 'ann', rest } as unknown as AccountSync;
  const place = document.createElement('main');
  document.body.append(place);
  // Drawn inside an effect, so that the section follows changes of the store as it does in the
  // app.
  effect(place, () => place.replaceChildren(renderCalendarLinksSection(store, sync)));
  return { store, sync, told, answers, links: () => store.data.settings.calendarFeeds };
}

/** Presses a button in the row of a list, or in the row for all tasks. */
function pressAt(row: string, name: string): void {
  // Several rows have buttons with the same name. Without a matching row, the whole page is
  // searched.
  press(name, document.querySelector(`[role=group][aria-label="${row}"]`) ?? undefined);
}

function leave(): void {
  // Makes the page look hidden, as when a tab is closed or put in the background. The mock lasts
  // until the mocks are restored after the test.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
}

test('a calendar is added after its address was checked, and can be restored after it was deleted', async () => {
  const asked = vi.fn(async () => Response.json({ error: 'That calendar is not public.' }, { status: 502 }));
  vi.stubGlobal('fetch', asked);
  const { store } = open();
  write(address, 'https://nowhere');
  press('Add');
  expect(toastText()).toBe('Paste the calendar’s address');
  expect(document.activeElement).toBe(field(address));
  expect(asked).not.toHaveBeenCalled();

  // The spaces around the address are dropped: below, the field holds it without them. It also
  // stays there after a failure, so that it can be tried again.
  write(address, ' webcal://outlook.live.com/a.ics ');
  pressKey('Enter');
  expect(button('Checking…')).toHaveProperty('disabled', true);
  await vi.waitFor(() => expect(toastText()).toBe('That calendar is not public.'));
  expect(field(address).value).toBe('webcal://outlook.live.com/a.ics');
  expect(store.data.calendar.sources).toEqual([]);

  asked.mockImplementation(async () => Response.json({ events: [] }));
  press('Add');
  await vi.waitFor(() => expect(toastText()).toBe('Outlook added'));
  expect(store.data.calendar.sources).toMatchObject([
    { name: 'Outlook', ics: 'webcal://outlook.live.com/a.ics' },
  ]);
  // The toast is checked without waiting, since a duplicate is found before any request.
  write(address, 'webcal://outlook.live.com/a.ics');
  press('Add');
  expect(toastText()).toBe('Already added');

  press('Delete');
  expect(store.data.calendar.sources).toEqual([]);
  press('Undo');
  expect(buttonsNamed('Delete')).toHaveLength(1);
});

test('a link is only stored if the backend has returned a valid one', async () => {
  const { answers, links, told } = open();
  answers.calendar_feed_new = () => 'No such procedure';
  press('Get a link');
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t make a link. Try again.'));
  expect(links()).toEqual({});
  answers.calendar_feed_new = () => token;
  const { length } = told;
  pressAt('Inbox', 'Get a link');
  // A press while the link is being made must not ask for a second one. The slice below leaves out
  // the failed first attempt and holds just one request.
  press('Making…');
  await vi.waitFor(() => expect(toastText()).toBe('Link made'));
  expect(told.slice(length)).toEqual(['calendar_feed_new l-inbox']);
  expect(links()).toEqual({ 'l-inbox': `${location.origin}/api/cal/local/${token}.ics` });
});

test('a link that is turned off is ended when that can no longer be undone, or when the page is closed', async () => {
  const { sync, links, told, answers } = open({ all: 'link' });
  button('Turn off').focus();
  press('Turn off');
  // The pressed button disappears with the link, so the focus has to move to its row rather than
  // get lost.
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('All tasks');
  expect(links()).toEqual({});
  press('Undo');
  expect(links()).toEqual({ all: 'link' });
  removeToasts();
  expect(told).toEqual([]);

  answers.calendar_feed_off = () => Promise.reject(new TypeError('Failed to fetch'));
  press('Turn off');
  // The button is kept from before the toast goes. Clicking it afterwards must not bring the link
  // back, because its end is already being requested.
  const undo = button('Undo');
  removeToasts();
  undo.click();
  expect(links()).toEqual({});
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t turn it off. Try again.'));
  expect(links()).toEqual({ all: 'link' });

  // A closing page aborts its requests.
  press('Turn off');
  leave();
  // The first request is the one that failed above, the second comes from leaving. That one fails
  // as well, yet the link stays off and its scope stays noted for the next start.
  await vi.waitFor(() => expect(told).toHaveLength(2));
  expect(links()).toEqual({});
  expect(feedsToEnd(sync)).toEqual(['all']);
});

test('a new link isn’t ended by turning off the previous one', async () => {
  const { links, told, answers } = open({ all: 'link' });
  pressAt('All tasks', 'Turn off');
  pressAt('All tasks', 'Get a link');
  leave();
  await vi.waitFor(() => expect(toastText()).toBe('Link made'));
  // The backend is only asked for a new link. A request to turn off the scope would also end the
  // link just made.
  expect(told).toEqual(['calendar_feed_new all']);
  expect(links()?.all).toContain(token);

  // If no new link could be created, the old one still has to be ended.
  pressAt('All tasks', 'Turn off');
  answers.calendar_feed_new = () => null;
  pressAt('All tasks', 'Get a link');
  await vi.waitFor(() => expect(told.slice(1)).toEqual(['calendar_feed_new all', 'calendar_feed_off all']));
  expect(links()).toEqual({});
});

test('a link that was turned off while the page was closed is ended at the next start', async () => {
  const { store, sync, told, answers } = open({ all: 'link', 'l-inbox': 'link' });
  pressAt('All tasks', 'Turn off');
  expect(feedsToEnd(sync)).toEqual(['all']);
  // On this page, it can still be undone.
  await endLeftFeedLinks(store, sync);
  press('Undo');
  expect(feedsToEnd(sync)).toEqual([]);

  for (const scope of ['l-inbox', 'l-a', 'l-b']) noteFeedToEnd(sync, scope, true);
  // Noted scopes belong to the account that turned them off, so another user's start sends
  // nothing.
  await endLeftFeedLinks(store, { ...sync, userId: 'bob' });
  expect(told).toEqual([]);
  answers.calendar_feed_off = () => {
    // Only the first request fails. `l-a` is therefore still noted at the end, while `l-b` goes
    // through; `l-inbox` is skipped because the plan still has a link for it.
    if (told.length === 1) throw new TypeError('Failed to fetch');
  };
  // The Inbox has a new link, and what fails is tried again next time.
  await endLeftFeedLinks(store, sync);
  expect(told).toEqual(['calendar_feed_off l-a', 'calendar_feed_off l-b']);
  expect(feedsToEnd(sync)).toEqual(['l-a']);
});
