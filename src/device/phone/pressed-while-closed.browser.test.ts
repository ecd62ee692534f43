import { expect, test, vi } from 'vitest';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { dueReminders, toldMark } from '#plan/reminders/due-reminders.ts';
import { claimReminderPresses } from './pressed-while-closed.ts';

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
  const [done, ...open] = sortedBy(store.data.tasks, ({ status }) => status, compareKeys);
  expect(open).toMatchObject([{ scheduledFor: '2026-04-15', status: 'open' }]);
  // The press is the person's, but it wasn't made here, where Ctrl+Z would take it back.
  expect(done?.history?.map(({ how }) => how)).toContain('Marked done');
  expect(store.canUndo).toBe(false);
  expect(dueReminders(store.data, 8 * 60 + 2)).toEqual([]);
});
