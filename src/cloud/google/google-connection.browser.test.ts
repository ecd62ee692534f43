/*
 * Checks how the Google client obtains, renews and gives up access, with the server, Google and
 * the consent window replaced. `open` creates a client whose requests get prepared answers, chosen
 * by the last part of the path, and notes them in `asked`. `popup` takes the place of the window,
 * and `answerInPopup` sends the message with which it reports the result. Tests can change the
 * link and the plan in `stored` without telling the client. `asked` and `popup` are shared and
 * made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GoogleCalendarClient } from './calendar-client.ts';
import { GoogleTasksClient } from './tasks-client.ts';

/**
 * The permissions are separated by spaces, as in Google's answers. A test below removes the one
 * for tasks together with the space before it, so that one can't come first.
 */
const scope = ['calendar.events', 'calendar.calendarlist.readonly', 'tasks']
  .map((name) => `https://www.googleapis.com/auth/${name}`)
  .join(' ');

/**
 * A function instead of a response, because a body can be read only once and the last answer may
 * be needed repeatedly.
 */
type Answer = () => Response | Promise<Response>;

const json =
  (body: object, status = 200) =>
  () =>
    Response.json(body, { status });
const token = (access_token: string) => json({ access_token, expires_in: 3600, scope });

/**
 * The requests to the application's server and to Google in order, each with the last part of the path and the token.
 */
let asked: string[];
let popup: { closed: boolean; location: { href: string }; close(): void };

/** Creates a client whose server and Google return these answers. The last one of each is repeated. */
function open(answers: Record<string, Answer | Answer[]>, link: string | null = 'link') {
  // The client reads and writes this object through the functions below, so tests see what it
  // saves and can switch the plan or the link behind its back.
  const stored = { link, plan: 'ann' };
  vi.stubGlobal('fetch', async (address: string | URL, { headers = {} }: RequestInit = {}) => {
    const { pathname } = new URL(address, location.href);
    const name = pathname.split('/').at(-1) ?? '';
    // `Bearer one` gives `one`, so a request for the calendars is noted as `calendarList one`. A
    // request without this header is noted by its name alone.
    const [, used] = (new Headers(headers).get('authorization') ?? '').split(' ');
    asked.push(used ? `${name} ${used}` : name);
    const answer = answers[name];
    // `fetch` also rejects with a `TypeError` when there is no network. The request has already
    // been noted by then.
    if (!answer) throw new TypeError(`No network for ${name}`);
    // Takes answers from the front while more than one is left. With `one` and `two`, the third
    // request gets `two` again.
    return (Array.isArray(answer) ? (answer.length > 1 ? answer.shift() : answer[0]) : answer)?.();
  });
  const client = new GoogleCalendarClient('client-id');
  client.useServer({
    plan: () => stored.plan,
    load: () => stored.link,
    save: (changed) => {
      stored.link = changed;
    },
    headers: async () => ({}),
  });
  return { client, stored };
}

/**
 * `data` is spread last, so a test can replace the granted permissions. The listeners have run
 * when this returns.
 */
const answerInPopup = (data: object, origin = location.origin) =>
  window.dispatchEvent(
    new MessageEvent('message', { origin, data: { type: 'orvane-google', scope, ...data } }),
  );

beforeEach(() => {
  localStorage.clear();
  asked = [];
  // A new object is needed because `closed` stays true once a window was closed.
  popup = {
    closed: false,
    location: { href: '' },
    close() {
      this.closed = true;
    },
  };
  // The function looks up `popup` when it is called, so it returns the window of the current test.
  vi.spyOn(window, 'open').mockImplementation(() => popup as unknown as Window);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('access is renewed by the server, once for all waiting requests, and again if Google refuses it', async () => {
  const { client } = open({
    token: [token('one'), token('two')],
    calendarList: [json({}, 401), json({ items: [{ id: 'work' }] })],
    lists: json({ items: [] }),
  });
  // Both calls start before the server has answered, yet `asked` has a single `token` before the
  // first request to Google.
  await Promise.all([client.connect(false), client.connect(false)]);
  expect(await client.listCalendars(false)).toEqual([{ id: 'work' }]);
  await new GoogleTasksClient(client).lists();
  // The refused `one` leads to a second `token`, and the calendars are asked for again with `two`.
  // The request for the task lists then uses `two` without another renewal.
  expect(asked).toEqual(['token', 'calendarList one', 'token', 'calendarList two', 'lists two']);
  expect(window.open).not.toHaveBeenCalled();
});

test('access is considered expired before Google ends it, and is renewed some minutes earlier', async () => {
  // Just the date is replaced, so real timers go on while the test moves the clock.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The answer doesn't say how long access lasts, so the client has to assume a duration.
  const { client } = open({ token: json({ access_token: 'one' }) });
  expect(await client.renewQuietly()).toBe(true);
  vi.setSystemTime(Date.now() + 55 * 60_000);
  expect([client.isConnected(), client.isFresh()]).toEqual([true, false]);
  // `Date.now()` already includes the 55 minutes, so this is minute 59. At 55, access was still
  // usable but due for renewal.
  vi.setSystemTime(Date.now() + 4 * 60_000);
  expect(client.isConnected()).toBe(false);
});

test('access that was granted for one plan isn’t used for the next one', async () => {
  const { client, stored } = open({ token: [token('of Ann'), token('of Bob')] });
  await client.connect(false);
  // The client isn't told of the change and still holds the token of the first plan. It has to
  // notice by itself that the plan is another one.
  Object.assign(stored, { plan: 'bob', link: null });
  expect(client.isConnected()).toBe(false);
  await expect(client.token(false)).rejects.toMatchObject({ name: 'NeedsConsentError' });
  stored.link = 'of Bob';
  expect(await client.token(false)).toBe('of Bob');
});

test('the person connects in a separate window, and only messages from the page’s own origin are accepted', async () => {
  // Intervals run only when the test advances them, so it decides how much time passes before and
  // after the window closes.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { client, stored } = open({ start: json({ url: 'https://accounts.example/ask' }) }, null);
  const connecting = client.connect();
  await expect.poll(() => popup.location.href).toBe('https://accounts.example/ask');
  // If this message were accepted, `stolen` would end up as the link and the token below.
  answerInPopup({ link: 'stolen', access_token: 'stolen' }, 'https://elsewhere.example');
  // The window closes itself, and its last message arrives a little later.
  vi.advanceTimersByTime(600);
  popup.close();
  // Time passes with the window already closed and no result yet. The client must not give up at
  // once, or the message that follows would come too late.
  vi.advanceTimersByTime(200);
  answerInPopup({ link: 'new', access_token: 'one', expires_in: 3600 });
  await connecting;
  // No answer for `token` was prepared, so the token must come from the message itself.
  expect([stored.link, await client.token(), popup.closed]).toEqual(['new', 'one', true]);
  expect(client.hasEverConnected()).toBe(true);
});

// The first two cases fail before the window gets an address and need no action. The others get a
// working `start`, and their action then ends the attempt.
test.each<[string, Record<string, Answer>, (() => void) | undefined, string]>([
  ['there is no network', {}, undefined, 'No network'],
  ['the server fails', { start: json({ error: 'Out of order' }, 500) }, undefined, 'Out of order'],
  ['the window is closed', {}, () => popup.close(), 'was closed'],
  ['consent is refused', {}, () => answerInPopup({ error: 'You said no' }), 'You said no'],
  [
    'a permission wasn’t granted',
    {},
    () => answerInPopup({ link: 'new', access_token: 'one', scope: scope.replace(/ \S+tasks/, '') }),
    '“Create, edit and delete your tasks”',
  ],
])('nothing is stored and the window is closed if %s', async (_, answers, act, message) => {
  const start = json({ url: 'https://accounts.example/ask' });
  const { client, stored } = open(act ? { start } : answers, null);
  // The expectation is attached before the action, so that the rejection is already handled when
  // it comes.
  const connecting = expect(client.connect()).rejects.toThrow(message);
  if (act) {
    // The window must have been sent to the consent page before it is closed or answers.
    await expect.poll(() => popup.location.href).not.toBe('');
    act();
  }
  await connecting;
  expect([stored.link, client.isConnected(), client.hasEverConnected()]).toEqual([null, false, false]);
  expect(popup.closed).toBe(true);
});

test('an expired link is deleted, and only the person can create a new one', async () => {
  const { client, stored } = open({ token: json({}, 410) });
  await expect(client.connect(false)).rejects.toMatchObject({ name: 'NeedsConsentError' });
  expect([stored.link, client.canRenewSilently()]).toEqual([null, false]);
  expect(await client.renewQuietly()).toBe(false);
  // The refused link was the only one, so `renewQuietly` gives up without asking the server again.
  expect(asked).toEqual(['token']);
});

test('without a server part for Google, the person is asked on the page, but only after a press', async () => {
  const requestAccessToken = vi.fn();
  // Calls back as soon as access is requested, as if the person had agreed at once.
  const initTokenClient = vi.fn((options: { callback(answer: object): void }) => ({
    requestAccessToken: () => {
      requestAccessToken();
      options.callback({ access_token: 'from the page', expires_in: 3599, scope });
    },
  }));
  const revoke = vi.fn();
  vi.stubGlobal('google', { accounts: { oauth2: { initTokenClient, revoke } } });
  // A page with status 404 instead of JSON is how a server without this part answers.
  const { client } = open({ token: () => new Response('<html>', { status: 404 }), revoke: json({}) });
  await expect(client.connect(false)).rejects.toMatchObject({ name: 'NeedsConsentError' });
  expect(requestAccessToken).not.toHaveBeenCalled();
  expect(await client.token()).toBe('from the page');
  // The server was asked by the first attempt alone. `client.token()` goes straight to Google's
  // own script.
  expect(asked).toEqual(['token']);
  client.disconnect();
  expect(revoke).toHaveBeenCalledWith('from the page');
  expect([client.isConnected(), client.hasEverConnected()]).toEqual([false, false]);
});

test('access with a missing permission is dropped, so that the next attempt asks for all of them', async () => {
  const refusal = { error: { message: 'Request had insufficient authentication scopes.' } };
  const { client, stored } = open({ token: token('one'), tasks: json(refusal, 403) });
  await expect(new GoogleTasksClient(client).changed('list')).rejects.toMatchObject({ name: 'ScopeError' });
  // The link has to go together with the token, because it would only bring new access with the
  // same missing permission.
  expect([stored.link, client.isConnected()]).toEqual([null, false]);
});

test('a change doesn’t wait indefinitely for the person, who can still connect later', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { client } = open({ start: json({ url: 'https://accounts.example/ask' }) }, null);
  const saving = expect(client.saveRaw('work', null, {})).rejects.toThrow('then save again');
  // The asynchronous form lets promises settle between the timers, which the steps before and
  // after the time limit need.
  await vi.advanceTimersByTimeAsync(6_000);
  await saving;
  // The save has failed, but the attempt to connect outlives it. The window still gets its
  // address, and a later answer still counts.
  await expect.poll(() => popup.location.href).not.toBe('');
  answerInPopup({ link: 'new', access_token: 'one' });
  await expect.poll(() => client.isConnected()).toBe(true);
});
