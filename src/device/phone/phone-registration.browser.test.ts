/*
 * Checks, against a simulated phone and a fake account, when the phone is given a press relay,
 * when that relay is renewed and when it is taken away. The registration code remembers in module
 * state whom it last gave a relay, and clearing the storage doesn't reset that, so the tests use
 * different people: with the same one, the second test would get no first relay.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { syncNativeAlarms } from './alarms.ts';
import { forgetPhone, keepPhoneRegistered, registerPressRelay } from './phone-registration.ts';

const backend = { url: 'https://backend.example', anonKey: 'public' };
/**
 * Exactly the shortest accepted length, so cutting off one character leaves 19 and is refused.
 */
const token = 'x'.repeat(20);

beforeEach(() => localStorage.clear());

/** An account that returns the given answers to procedure calls. */
function makeAccount(answers: Record<string, unknown>) {
  // Answers are looked up at each call, so a test can change them later.
  const rest = vi.fn(async (_method: string, path: string, _body?: unknown) => answers[path] ?? null);
  return { storedUserId: 'ann' as string | undefined, rest };
}

test('a phone only gets a relay with a valid token', async () => {
  const phone = openOnPhone();
  const registerWith = (answer: string) =>
    registerPressRelay(
      { ...makeAccount({ 'rpc/register_press_device': answer }), storedUserId: 'bob' },
      backend,
    );
  await registerWith(token.slice(1));
  expect(phone.relay).toBeUndefined();
  await registerWith(token);
  expect(phone.relay).toEqual({ ...backend, token });
});

test('a phone gets a new relay whenever the application is opened, and signing out ends it', async () => {
  const phone = openOnPhone();
  // A UTC time that is read as local: even at UTC+14 it is still 10 hours ahead.
  const remindAt = new Date(Date.now() + 86_400_000).toISOString().slice(0, 16);
  const store = makeStore({
    settings: { reminders: { ...reminderDefaults, enabled: true } },
    tasks: ['Milk', 'Bread'].map((title) => makeTask(title, { remindAt })),
  });
  await syncNativeAlarms(store);
  // Moves the second alarm to the shown notifications, so one stays pending.
  phone.shown = phone.alarms.splice(1);
  const answers = { 'rpc/register_press_device': token };
  const account = { ...makeAccount(answers), onSecured: () => {} };
  keepPhoneRegistered(store, account, backend);
  await vi.waitFor(() => expect([phone.relay?.token, phone.alarms.length]).toEqual([token, 1]));
  await vi.waitFor(() =>
    expect(account.rest).toHaveBeenCalledWith('POST', 'rpc/register_push_device', {
      p_token: 'push-token',
      p_platform: 'android',
    }),
  );

  const isRenewedBy = async (happens: () => void) => {
    // Each token is one character longer, so the old relay can't satisfy the wait.
    const next = `${answers['rpc/register_press_device']}+`;
    answers['rpc/register_press_device'] = next;
    happens();
    await vi.waitFor(() => expect(phone.relay?.token).toBe(next));
  };
  await isRenewedBy(() => {
    // Hiding the page forgets who has the relay; without that, the return would skip registration.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    hidden.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
  });
  // The previous relay has just become invalid.
  await isRenewedBy(() => account.onSecured());

  await forgetPhone(account.rest);
  expect(account.rest).toHaveBeenCalledWith('POST', 'rpc/forget_press_device', {});
  expect(account.rest).toHaveBeenCalledWith('DELETE', 'push_devices?token=eq.push-token');
  account.storedUserId = undefined;
  // Replacing the plan notifies the store's subscriber, which then notices that the user is gone.
  store.replaceAll(makePlan());
  await vi.waitFor(() => expect([phone.relay, phone.alarms, phone.shown]).toEqual([undefined, [], []]));
});
