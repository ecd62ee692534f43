import { beforeEach, expect, test, vi } from 'vitest';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import {
  claimReminderPresses,
  forgetPushDevice,
  registerPressRelay,
  startAccountRelays,
} from './account-relays.ts';
import { syncNativeAlarms } from './alarms.ts';

const backend = { url: 'https://backend.example', anonKey: 'public' };
const token = 'x'.repeat(20);

beforeEach(() => localStorage.clear());

/** Somebody's account, which answers each procedure with what a test gives it. */
function makeAccount(answers: Record<string, unknown>) {
  const rest = vi.fn(async (_method: string, path: string, _body?: unknown) => answers[path] ?? null);
  return { storedUserId: 'ann' as string | undefined, rest };
}

test('presses that the account has kept are done once, in the order in which they were made', async () => {
  const press = (action: string, pressed_at: string) => ({
    action,
    kind: 'task',
    object_id: 't-milk',
    pressed_at,
  });
  const rows = [
    press('undo', '2026-04-17T09:02:00Z'),
    press('snooze', '2026-04-17T09:03:00Z'),
    press('done', '2026-04-17T09:01:00Z'),
  ];
  const account = makeAccount({ 'rpc/claim_reminder_presses': rows });
  const store = makeStore({ tasks: [makeTask('Milk')] });
  const both = [claimReminderPresses(store, account), claimReminderPresses(store, account)];
  expect([await Promise.all(both), store.data.tasks[0]?.status]).toEqual([[2, 0], 'open']);
  vi.spyOn(document, 'hidden', 'get').mockReturnValueOnce(true);
  expect([await claimReminderPresses(store, account), account.rest.mock.calls.length]).toEqual([0, 1]);
});

test('a phone gets a relay only with a token that can be one', async () => {
  const phone = openOnPhone();
  await registerPressRelay(makeAccount({ 'rpc/register_press_device': token.slice(1) }), backend);
  expect(phone.relay).toBeUndefined();
  await registerPressRelay(makeAccount({ 'rpc/register_press_device': token }), backend);
  expect(phone.relay).toEqual({ ...backend, token });
});

test('whoever signs out takes along what the phone does for them', async () => {
  const phone = openOnPhone();
  const remindAt = new Date(Date.now() + 86_400_000).toISOString().slice(0, 16);
  const store = makeStore({
    settings: { reminders: { ...reminderDefaults, enabled: true } },
    tasks: ['Milk', 'Bread'].map((title) => makeTask(title, { remindAt })),
  });
  await syncNativeAlarms(store);
  phone.shown = phone.alarms.splice(1);
  const account = makeAccount({ 'rpc/register_press_device': token });
  startAccountRelays(store, account, backend);
  await vi.waitFor(() => expect([phone.relay?.token, phone.alarms.length]).toEqual([token, 1]));
  await vi.waitFor(() =>
    expect(account.rest).toHaveBeenCalledWith('POST', 'rpc/register_push_device', {
      p_token: 'push-token',
      p_platform: 'android',
    }),
  );
  await forgetPushDevice(account.rest);
  expect(account.rest).toHaveBeenCalledWith('DELETE', 'push_devices?token=eq.push-token');
  account.storedUserId = undefined;
  store.replaceAll(makePlan());
  await vi.waitFor(() => expect([phone.relay, phone.alarms, phone.shown]).toEqual([undefined, [], []]));
});
