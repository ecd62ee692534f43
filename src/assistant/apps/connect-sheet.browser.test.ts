import { afterEach, expect, test, vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { button, press, pressKey } from '#kit/screen.ts';
import { captureConnectAsk, clearPendingConnect, pendingConnectAsk } from '#shell/start/connect-ask.ts';
import { openConnectSheet } from './connect-sheet.ts';

const sync = {
  configured: true,
  email: 'ann@example.org',
  accessToken: async () => 'token',
} as unknown as AccountSync;

/** Opens the page with the request of an AI app in its address. */
function arriveWith(ask: string): void {
  const address = new URL(location.href);
  address.searchParams.set('connect', ask);
  history.replaceState(null, '', address);
  captureConnectAsk();
}

const encode = (value: object) => btoa(JSON.stringify(value));
const ask = encode({ r: 'https://ai.example/back', c: `c_${encode({ n: '<b>Ada</b>' })}` });
const sheet = () => document.querySelector('[role="dialog"]');
const problem = () => sheet()?.querySelector('[role="alert"]')?.textContent;

/** Waits until the button can be pressed. */
const readSheet = () => vi.waitFor(() => expect(button('Connect <b>Ada</b>').ariaDisabled).toBeNull());

afterEach(() => {
  removeWindows();
  clearPendingConnect();
  vi.restoreAllMocks();
});

test('an AI app gets the chosen level once the server has confirmed it', async () => {
  arriveWith(ask);
  const [here] = location.href.split('#');
  const answers = [
    Response.json({ error: 'Too many apps.' }, { status: 429 }),
    new Response('<p>Busy</p>'),
    Response.json({ redirect: 'javascript:document.body.remove()' }),
    Response.json({ redirect: `${here}#back` }),
  ];
  const asked = vi.spyOn(window, 'fetch').mockImplementation(async () => answers.shift() ?? Response.error());
  openConnectSheet(sync);
  openConnectSheet(sync);
  expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1);
  expect(sheet()?.querySelector('h2')?.textContent).toBe('Let <b>Ada</b> use your Orvane?');
  expect(sheet()?.textContent).toContain('Signed in as ann@example.org · sends you back to ai.example');
  expect(document.activeElement).toBe(button('Connect <b>Ada</b>'));

  sheet()?.querySelectorAll('input')[2]?.click();
  await readSheet();
  const tryAgain = 'Couldn’t connect right now. Try again in a minute.';
  for (const reason of ['Too many apps.', tryAgain, tryAgain]) {
    press('Connect <b>Ada</b>');
    expect(button('Cancel').matches(':disabled')).toBe(true);
    pressKey('Escape');
    await vi.waitFor(() => expect(problem()).toBe(reason));
  }
  expect(pendingConnectAsk()).toBe(ask);
  press('Connect <b>Ada</b>');
  await vi.waitFor(() => expect(location.hash).toBe('#back'));
  expect(pendingConnectAsk()).toBeUndefined();
  const [address, request] = asked.mock.lastCall ?? [];
  expect([address, new Headers(request?.headers).get('authorization')]).toEqual([
    '/api/oauth/approve',
    'Bearer token',
  ]);
  expect(JSON.parse(String(request?.body))).toEqual({ ask, allow: true, level: 'write', write: true });
});

test('a press before the person could read the sheet connects nothing', async () => {
  const asked = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.error());
  arriveWith(ask);
  openConnectSheet(sync);
  press('Connect <b>Ada</b>');
  await readSheet();
  // Another page can give this window the focus while the person is pressing keys there.
  dispatchEvent(new FocusEvent('focus'));
  press('Connect <b>Ada</b>');
  expect(asked).not.toHaveBeenCalled();
  await readSheet();
  press('Connect <b>Ada</b>');
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce());
});

test("closing the sheet sends no answer, and the request isn't shown again", () => {
  const asked = vi.spyOn(window, 'fetch');
  arriveWith(ask);
  openConnectSheet(undefined);
  expect(sheet()).toBeNull();
  openConnectSheet(sync);
  pressKey('Escape');
  openConnectSheet(sync);
  arriveWith('unreadable');
  openConnectSheet(sync);
  expect([sheet(), pendingConnectAsk(), asked.mock.calls]).toEqual([null, undefined, []]);
});
