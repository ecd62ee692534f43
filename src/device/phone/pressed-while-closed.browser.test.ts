import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { dueReminders, toldMark } from '#plan/reminders/due-reminders.ts';
import { syncNativeAlarms } from './alarms.ts';
import {
  claimReminderPresses,
  forgetPhone,
  registerPressRelay,
  startAccountRelays,
} from './pressed-while-closed.ts';

const backend = { url: 'https://backend.example', anonKey: 'public' };
const token = 'x'.repeat(20);

beforeEach(() => localStorage.clear());

/** An account that returns the given answers to procedure calls. */
function makeAccount(answers: Record<string, unknown>) {
  const rest = vi.fn(async (_method: string, path: string, _body?: unknown) => answers[path] ?? null);
  return { storedUserId: 'ann' as string | undefined, rest };
}

test('presses that the account has stored are applied once, in the order in which they were made', async () => {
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

test('"Done" on a repeating task settles no day after the one for which it had rung when it was pressed', async () => {
  setClock('2026-04-16T08:02:00Z');
  const press = { action: 'done', kind: 'task', object_id: 't-iron', pressed_at: '2026-04-14T08:05:00Z' };
  const account = makeAccount({ 'rpc/claim_reminder_presses': [press, press] });
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const iron = makeTask('Iron', { scheduledFor: '2026-04-13', scheduledStart: '08:00', repeat });
  const store = makeStore({
    settings: { reminders: { ...reminderDefaults, enabled: true } },
    tasks: [iron],
  });
  // The task itself has reminded this morning.
  for (const reminder of dueReminders(store.data, 8 * 60 + 2)) store.markNotified(toldMark(reminder));
  expect(await claimReminderPresses(store, account)).toBe(1);
  const open = store.data.tasks.filter(({ status }) => status === 'open');
  expect(open).toMatchObject([{ scheduledFor: '2026-04-15' }]);
  expect(dueReminders(store.data, 8 * 60 + 2)).toEqual([]);
});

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
  const remindAt = new Date(Date.now() + 86_400_000).toISOString().slice(0, 16);
  const store = makeStore({
    settings: { reminders: { ...reminderDefaults, enabled: true } },
    tasks: ['Milk', 'Bread'].map((title) => makeTask(title, { remindAt })),
  });
  await syncNativeAlarms(store);
  phone.shown = phone.alarms.splice(1);
  const answers = { 'rpc/register_press_device': token };
  const account = { ...makeAccount(answers), onSecured: () => {} };
  startAccountRelays(store, account, backend);
  await vi.waitFor(() => expect([phone.relay?.token, phone.alarms.length]).toEqual([token, 1]));
  await vi.waitFor(() =>
    expect(account.rest).toHaveBeenCalledWith('POST', 'rpc/register_push_device', {
      p_token: 'push-token',
      p_platform: 'android',
    }),
  );

  const isRenewedBy = async (happens: () => void) => {
    const next = `${answers['rpc/register_press_device']}+`;
    answers['rpc/register_press_device'] = next;
    happens();
    await vi.waitFor(() => expect(phone.relay?.token).toBe(next));
  };
  await isRenewedBy(() => {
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
  store.replaceAll(makePlan());
  await vi.waitFor(() => expect([phone.relay, phone.alarms, phone.shown]).toEqual([undefined, [], []]));
});
