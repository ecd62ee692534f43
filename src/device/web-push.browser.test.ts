/*
 * Runs subscribing and unsubscribing against a fake push manager, permission question and account.
 * The variable `here` holds the browser's subscription: subscribing sets it, unsubscribing empties
 * it and getSubscription returns it, so the reported state follows from it. Several tests make the
 * account fail after the browser has subscribed, and check that no subscription stays behind.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { subscribePush, unsubscribePush, webPushState } from './web-push.ts';

const subscription = {
  endpoint: 'https://push.example/a?b',
  toJSON: () => ({ endpoint: subscription.endpoint, keys: { p256dh: 'key', auth: 'secret' } }),
  unsubscribe: vi.fn(async () => {
    here = null;
  }),
};
let here: typeof subscription | null = null;
const subscribe = vi.fn(async () => {
  here = subscription;
  return subscription;
});
const ask = vi.fn(async () => 'granted');
const rest = vi.fn(async (): Promise<unknown> => null);
const ann = { userId: 'ann', rest };

beforeEach(() => {
  here = null;
  vi.clearAllMocks();
  // Clearing the mocks forgets their calls but keeps what they return, so a rejection set by an
  // earlier test has to be replaced here.
  rest.mockResolvedValue(null);
  const worker = { pushManager: { subscribe, getSubscription: async () => here } };
  vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue(worker as never);
  vi.spyOn(navigator.serviceWorker, 'register').mockResolvedValue(worker as never);
  vi.spyOn(navigator.serviceWorker, 'ready', 'get').mockResolvedValue(worker as never);
  vi.stubGlobal('Notification', { permission: 'default', requestPermission: ask });
  Object.assign(buildConfig, { pushPublicKey: 'public' });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    Object.assign(buildConfig, { pushPublicKey: '' });
  });
});

test('a browser can be subscribed for the account, and unsubscribed again', async () => {
  expect(await webPushState(ann)).toBe('off');
  expect(await subscribePush(ann)).toEqual({ state: 'on' });
  expect(subscribe).toHaveBeenCalledWith({ userVisibleOnly: true, applicationServerKey: 'public' });
  expect(rest).toHaveBeenCalledWith(
    'POST',
    'push_subscriptions?on_conflict=user_id,endpoint',
    { endpoint: subscription.endpoint, p256dh: 'key', auth: 'secret', tz: expect.any(String) },
    'resolution=merge-duplicates,return=minimal',
  );
  expect(await webPushState(ann)).toBe('on');
  // The DELETE now fails, yet the browser must still end up unsubscribed, because that failure is
  // swallowed.
  rest.mockRejectedValue(new Error('Offline'));
  expect(await unsubscribePush(rest)).toEqual({ state: 'off' });
  expect(rest).toHaveBeenLastCalledWith(
    'DELETE',
    'push_subscriptions?endpoint=eq.https%3A%2F%2Fpush.example%2Fa%3Fb',
  );
  expect(await webPushState(ann)).toBe('off');
});

test('if the account refuses the subscription, the browser is unsubscribed', async () => {
  // The message has 204 characters. It is cut to 140, so after the four of “No. ” there is room
  // for 136 of the x's.
  rest.mockRejectedValue(Object.assign(new Error(`No. ${'x'.repeat(200)}`), { status: 403 }));
  const { state, error } = await subscribePush(ann);
  expect([state, here]).toEqual(['off', null]);
  expect(error).toMatch(/^The server refused the subscription \(403\)\. No\. x{136}$/);
});

test('if the account can’t be reached, this isn’t reported as a refusal, and nothing is stored', async () => {
  // A status of 0 counts as no status, so the error is thrown on instead of becoming a refusal,
  // but only after the browser is unsubscribed.
  rest.mockRejectedValueOnce(Object.assign(new Error('Failed to fetch'), { status: 0 }));
  await expect(subscribePush(ann)).rejects.toThrow('Failed to fetch');
  expect(here).toBeNull();
  const leaving = { userId: 'ann' as string | undefined, rest };
  // The request succeeds, but the user is gone by the time it returns. The user id is read again
  // afterwards, which gives 'signed-out' instead of 'on'.
  rest.mockImplementationOnce(async () => {
    leaving.userId = undefined;
    return null;
  });
  expect([(await subscribePush(leaving)).state, here]).toEqual(['signed-out', null]);
});

// The number is how often the person is asked: 0 where an obstacle is found beforehand, 1 where
// the answer itself ends the attempt.
test.each([
  ['without a key', () => Object.assign(buildConfig, { pushPublicKey: '' }), 'unconfigured', 0],
  ['where it is blocked', () => vi.stubGlobal('Notification', { permission: 'denied' }), 'denied', 0],
  ['if the question is ignored', () => ask.mockResolvedValueOnce('default'), 'off', 1],
  ['if the person refuses', () => ask.mockResolvedValueOnce('denied'), 'denied', 1],
])('there is no subscription %s', async (_, arrange, state, questions) => {
  arrange();
  expect(await subscribePush(ann)).toEqual({ state, error: expect.stringMatching(/\.$/) });
  expect([ask.mock.calls.length, subscribe.mock.calls.length]).toEqual([questions, 0]);
});

test('signed-out people aren’t asked', async () => {
  expect((await subscribePush({ ...ann, userId: null })).state).toBe('signed-out');
  expect(ask).not.toHaveBeenCalled();
});
