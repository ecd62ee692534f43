import { beforeEach, expect, test, vi } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeEvent, makeHabit, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { remindersForDay } from '#plan/reminders/reminder-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { pendingAlarmCount, syncNativeAlarms } from './alarms.ts';
import { takePendingActions } from './notification-actions.ts';
import { clearStaleShownReminders } from './shown-notifications.ts';

type Records = NonNullable<Parameters<typeof makeStore>[0]>;

beforeEach(() => localStorage.clear());

const makeReminding = ({ settings, ...records }: Records): PlanStore =>
  makeStore({
    settings: { reminders: { ...reminderDefaults, enabled: true }, ...settings },
    ...records,
  });

const minuteMs = 60_000;

test.each([
  // In Berlin, the hour after two o'clock is skipped on this night, and half a year later it occurs twice.
  [
    '2026-03-28',
    ['28T22:30 Flight', '29T01:00 Night', '29T04:50 Shop', '29T07:00 Run', '29T10:00 Plan tomorrow'],
  ],
  [
    '2026-10-24',
    ['24T21:30 Flight', '25T00:30 Night', '25T05:50 Shop', '25T08:00 Run', '25T11:00 Plan tomorrow'],
  ],
])(
  'from %s on, every reminder rings once and at its time, in whichever time zone the phone is',
  async (day, rings) => {
    const sunday = `${day.slice(0, 8)}${Number(day.slice(8)) + 1}`;
    setClock(`${day}T12:00:00Z`, 'Europe/Berlin');
    const phone = openOnPhone();
    const plan = { tomorrow: { on: true, at: 12 * 60, days: [0] } };
    const store = makeReminding({
      settings: { reminders: { ...reminderDefaults, enabled: true, quietBefore: 0, plan: plan as never } },
      tasks: [
        makeTask('Shop', { scheduledFor: sunday, scheduledStart: '07:00' }),
        makeTask('Night', { remindAt: `${sunday}T02:30` }),
      ],
      habits: [makeHabit('Run', { at: '09:00', remind: true, recurrence: { kind: 'fixed', days: [0] } })],
      events: [makeEvent('Flight', sunday, { sourceId: 'orvane-local', start: '00:30', reminders: [60] })],
    });
    const rung: string[] = [];
    for (let minute = 0; minute < 24 * 60; minute++) {
      vi.setSystemTime(Date.now() + minuteMs);
      // The application is opened now and then, sometimes in the same minute as a reminder.
      if (minute % 7 === 0) await syncNativeAlarms(store);
      const at = new Date().toISOString().slice(8, 16);
      rung.push(...phone.ring().map((title) => `${at} ${title}`));
    }
    expect(rung).toEqual(rings);
  },
);

test('completing, snoozing and postponing on a notification changes the plan as of the time of the press', async () => {
  setClock('2026-04-17T08:00:00Z');
  const phone = openOnPhone();
  const at = { scheduledFor: '2026-04-17', scheduledStart: '09:10' };
  const store = makeReminding({
    tasks: ['Milk', 'Bread', 'Eggs'].map((title) => makeTask(title, at)),
    habits: [makeHabit('Run', { at: '09:00', remind: true })],
  });
  await syncNativeAlarms(store);
  vi.setSystemTime(new Date('2026-04-17T09:00:00Z'));
  expect(phone.ring().sort()).toEqual(['Bread', 'Eggs', 'Milk', 'Run']);

  phone.press('Milk', 'done');
  phone.press('Run', 'done');
  phone.press('Bread', 'snooze');
  phone.presses.unshift({ action: 'tomorrow', kind: 'task', objectId: 't-eggs', at: Date.now() });
  vi.setSystemTime(new Date('2026-04-17T09:20:00Z'));
  expect([await takePendingActions(store), await takePendingActions(store)]).toEqual([4, 0]);
  const [milk, bread, eggs] = store.data.tasks;
  expect(milk).toMatchObject({ status: 'done', doneAt: '2026-04-17T09:00:00.000Z' });
  expect(bread).toMatchObject({ scheduledFor: '2026-04-17', scheduledStart: '10:00' });
  expect(eggs?.scheduledFor).toBe('2026-04-18');
  expect(store.isHabitMarked('hb-run')).toBe(true);

  // The phone itself rings again, and only at that time.
  const rung: string[] = [];
  for (let minute = 0; minute < 120; minute++) {
    await syncNativeAlarms(store);
    vi.setSystemTime(Date.now() + minuteMs);
    rung.push(...phone.ring().map((title) => `${new Date().toISOString().slice(11, 16)} ${title}`));
  }
  expect(rung).toEqual(['10:00 Bread']);
});

test.each([
  ['takes its own reminder along', { scheduledStart: '20:00' }, '2026-04-18T18:00'],
  ['takes its own reminder along without a start', { scheduledStart: null }, '2026-04-18T18:00'],
  ['reminds at its start again if it was put off to after it', { scheduledStart: '15:00' }, null],
])('a task that is postponed to tomorrow on a notification %s', async (_, start, remindAt) => {
  setClock('2026-04-17T18:01:00Z');
  const phone = openOnPhone();
  const own = { scheduledFor: '2026-04-17', remindAt: '2026-04-17T18:00' };
  const store = makeReminding({ tasks: [makeTask('Milk', { ...own, ...start })] });
  phone.presses = [{ action: 'tomorrow', kind: 'task', objectId: 't-milk', at: Date.now() }];
  await takePendingActions(store);
  expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-04-18', ...start, remindAt }]);
});

test('a weekly task that is postponed to tomorrow on a notification comes next on its own day of the week', async () => {
  setClock('2026-04-17T18:01:00Z');
  const phone = openOnPhone();
  const repeat = { unit: 'week', n: 1, from: 'scheduled' } as const;
  const store = makeReminding({ tasks: [makeTask('Milk', { scheduledFor: '2026-04-17', repeat })] });
  phone.presses = [{ action: 'tomorrow', kind: 'task', objectId: 't-milk', at: Date.now() }];
  await takePendingActions(store);
  expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-04-18' }]);
  expect(store.skipTarget('t-milk')).toBe('2026-04-24');
});

test('a task that was snoozed and then moved to another day doesn’t ring on the old day', async () => {
  setClock('2026-04-17T08:00:00Z');
  const phone = openOnPhone();
  const at = { scheduledFor: '2026-04-17', scheduledStart: '09:10' };
  const store = makeReminding({ tasks: ['Milk', 'Bread', 'Eggs'].map((title) => makeTask(title, at)) });
  await syncNativeAlarms(store);
  vi.setSystemTime(new Date('2026-04-17T09:00:00Z'));
  for (const title of phone.ring()) phone.press(title, 'snooze');
  await takePendingActions(store);
  store.moveToDay(['t-milk'], '2026-04-18');
  store.scheduleTask('t-bread', '2026-06-01', null);
  await syncNativeAlarms(store);
  expect(phone.ring(Date.parse('2026-04-17T23:59:00Z'))).toEqual(['Eggs']);
  expect(phone.alarms.map(({ key }) => key)).toEqual(['task:t-milk:2026-04-18']);
});

test('a repeating task rings every day, and "Done" settles the days for which it has rung', async () => {
  setClock('2026-04-13T07:00:00Z');
  const phone = openOnPhone();
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const remindRule = { daysBefore: 0, at: '08:00' };
  const iron = makeTask('Iron', {
    scheduledFor: '2026-04-13',
    remindAt: '2026-04-13T08:00',
    remindRule,
    repeat,
  });
  const store = makeReminding({ tasks: [iron] });
  await syncNativeAlarms(store);
  const ringOn = (day: number) => {
    vi.setSystemTime(new Date(`2026-04-${day}T08:05:00Z`));
    return phone.ring();
  };
  const open = () =>
    store.data.tasks.filter(({ status }) => status === 'open').map((task) => task.scheduledFor);
  expect([ringOn(13), ringOn(14), ringOn(15)]).toEqual([['Iron'], ['Iron'], ['Iron']]);
  phone.press('Iron', 'done');
  await takePendingActions(store);
  expect(open()).toEqual(['2026-04-16']);
  phone.presses = [{ action: 'undo', kind: 'task', objectId: iron.id, at: Date.now() }];
  await takePendingActions(store);
  // It was done for that day.
  expect(open()).toEqual(['2026-04-15']);

  // Another device has ticked off an earlier day, but the phone was closed and still rings for the first task.
  store.scheduleTask(iron.id, '2026-04-13');
  store.toggleTaskDone(iron.id);
  expect(open()).toEqual(['2026-04-15']);
  const press = { action: 'done', kind: 'task', objectId: iron.id, at: Date.now() };
  phone.presses = [press, press];
  await takePendingActions(store);
  expect(open()).toEqual(['2026-04-16']);

  // It rings again in an hour, and still on the next day.
  await syncNativeAlarms(store);
  expect(ringOn(16)).toEqual(['Iron']);
  phone.press('Iron', 'snooze');
  await takePendingActions(store);
  await syncNativeAlarms(store);
  vi.setSystemTime(new Date('2026-04-16T09:05:00Z'));
  expect([phone.ring(), ringOn(17)]).toEqual([['Iron'], ['Iron']]);
});

test('what a phone learns of too late for its warning rings at once, if it has not rung for it', async () => {
  setClock('2026-04-17T14:00:00Z');
  const phone = openOnPhone();
  const oven = makeTask('Oven', { scheduledFor: '2026-04-17', scheduledStart: '14:15' });
  const store = makeReminding({ tasks: [oven] });
  store.setReminders({ leadMinutes: 30 });
  await syncNativeAlarms(store);
  expect(phone.alarms.map(({ body }) => body)).toEqual(['2:15 PM — in 15 minutes']);
  expect(phone.ring()).toEqual(['Oven']);
  vi.setSystemTime(new Date('2026-04-17T14:05:00Z'));
  await syncNativeAlarms(store);
  expect(phone.ring()).toEqual([]);
});

test('"Done" soon after midnight marks a habit for the evening on which it rang', async () => {
  setClock('2026-04-17T21:00:00Z');
  const phone = openOnPhone();
  const store = makeReminding({ habits: [makeHabit('Read', { at: '22:00', remind: true })] });
  await syncNativeAlarms(store);
  vi.setSystemTime(new Date('2026-04-18T00:10:00Z'));
  expect(phone.ring()).toEqual(['Read']);
  phone.press('Read', 'done');
  await takePendingActions(store);
  const marked = ['2026-04-17', '2026-04-18'].map((day) => store.isHabitMarked('hb-read', day));
  expect(marked).toEqual([true, false]);
});

test('a press that is undone or arrives too late changes nothing else', async () => {
  setClock('2026-04-17T09:00:00Z');
  const phone = openOnPhone();
  const store = makeReminding({ tasks: [makeTask('Milk', { scheduledFor: '2026-04-17' })] });
  const press = (action: string, minutesAgo: number) => ({
    action,
    kind: 'task',
    objectId: 't-milk',
    at: Date.now() - minutesAgo * minuteMs,
  });
  phone.presses = [press('undo', 1), press('done', 2), press('snooze', 90), press('focus', 3)];
  expect(await takePendingActions(store)).toBe(2);
  expect(store.data.tasks).toMatchObject([{ status: 'open', scheduledFor: '2026-04-17', doneAt: null }]);
  phone.presses = [press('done', 0)];
  vi.spyOn(document, 'hidden', 'get').mockReturnValueOnce(true);
  expect(await takePendingActions(store)).toBe(0);
  expect(phone.presses).toHaveLength(1);
});

test('alarms follow the time zone, and are removed if the person no longer allows notifications', async () => {
  setClock('2026-04-17T06:00:00Z');
  const phone = openOnPhone();
  const store = makeReminding({ tasks: [makeTask('Milk', { remindAt: '2026-04-17T12:00' })] });
  const times = () => phone.alarms.map(({ at }) => new Date(at).toISOString().slice(11, 16));
  await syncNativeAlarms(store);
  await syncNativeAlarms(store);
  expect(times()).toEqual(['12:00']);
  expect(phone.calls.filter((call) => call === 'Reminders.schedule')).toHaveLength(1);
  setClockPrefs('America/New_York');
  await syncNativeAlarms(store);
  expect([times(), await pendingAlarmCount()]).toEqual([['16:00'], 1]);
  phone.permission = 'denied';
  await syncNativeAlarms(store);
  expect(await pendingAlarmCount()).toBe(0);
});

test('notifications disappear from the phone when they were closed, or their task completed or moved, elsewhere', async () => {
  setClock('2026-04-17T08:59:00Z');
  const phone = openOnPhone();
  const titles = ['Done', 'Moved', 'Later', 'Open'];
  const remindAt = '2026-04-17T09:00';
  const remindRule = { daysBefore: 0, at: '09:00' };
  const dayBefore = { ...remindRule, daysBefore: 1 };
  const store = makeReminding({
    tasks: [
      ...titles.map((title) => makeTask(title, { scheduledFor: '2026-04-17', remindAt, remindRule })),
      makeTask('Tomorrow', { scheduledFor: '2026-04-18', remindAt, remindRule: dayBefore }),
    ],
    habits: [makeHabit('Run', { at: '09:00', remind: true })],
    events: ['Shift', 'Call'].map((title) =>
      makeEvent(title, '2026-04-17', {
        sourceId: 'orvane-local',
        start: '09:10',
        end: '14:00',
        reminders: [10],
      }),
    ),
  });
  await syncNativeAlarms(store);
  vi.setSystemTime(new Date('2026-04-17T09:30:00Z'));
  phone.ring();
  store.toggleTaskDone('t-done');
  store.moveToDay(['t-moved'], '2026-04-18');
  store.updateTask('t-later', { remindAt: '2026-04-17T11:00' });
  store.setHabitState('hb-run', 'done');
  const shift = remindersForDay(store.data, '2026-04-17').find(({ title }) => title === 'Shift');
  if (shift) store.closeReminder(shift);
  await clearStaleShownReminders(store);
  expect(phone.shown.map(({ title }) => title)).toEqual(['Open', 'Tomorrow', 'Call']);
});
