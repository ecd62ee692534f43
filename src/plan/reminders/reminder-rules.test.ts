import { expect, test } from 'vitest';
import { addDays, minutesNow } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeHabit, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ReminderPrefs } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { dueReminders, toldMark } from './due-reminders.ts';
import { isReminderStillDue, remindersForDay } from './reminder-rules.ts';
import { nativeAlarmRoute, reminderAllowedOn, withReminderRoute } from './reminder-settings.ts';

const day = '2024-05-06';

function planWith(records: Partial<PlanDocument>, prefs: Partial<ReminderPrefs> = {}): PlanDocument {
  const reminders = { ...reminderDefaults, enabled: true, ...prefs };
  return makePlan({ ...records, settings: { reminders } as never });
}

const startingAt = (scheduledStart: string, fields: Partial<Task> = {}) =>
  makeTask(scheduledStart, { scheduledFor: day, scheduledStart, ...fields });

test('a start is announced early, but never earlier than the night ends', () => {
  const tasks = ['07:05', '07:30', '06:30', '00:05'].map((start) => startingAt(start));
  const plan = planWith({ tasks });
  const fired = Object.fromEntries(remindersForDay(plan, day).map(({ title, fireAt }) => [title, fireAt]));
  expect(fired).toEqual({ '07:05': 420, '07:30': 440, '06:30': 380, '00:05': 0 });
  expect(remindersForDay(plan, day).map(({ body }) => body)).toEqual([
    '12:05 AM — in 5 minutes',
    '6:30 AM — in 10 minutes',
    '7:05 AM — in 5 minutes',
    '7:30 AM — in 10 minutes',
  ]);
  expect(dueReminders(plan, 380, day)).toEqual([]);
  expect(dueReminders(plan, 420, day).map(({ title }) => title)).toEqual(['07:05']);
});

test('a reminder at a chosen time replaces the one at the start, and comes whatever is switched off', () => {
  const quietList = makeList('Quiet', { notify: false });
  const tasks = [
    startingAt('09:00', { id: 'other-day', remindAt: '2024-05-07T08:00' }),
    startingAt('09:00', { id: 'chosen', remindAt: `${day}T21:30`, listId: quietList.id }),
    startingAt('09:00', { id: 'quiet', listId: quietList.id }),
    startingAt('09:00', { id: 'done', status: 'done' }),
    makeTask('Call', { id: 'a&b', followUpAt: `${day}T10:00` }),
  ];
  const plan = planWith({ lists: [quietList], tasks });
  expect(remindersForDay(plan, day).map(({ key }) => key)).toEqual([
    `followup:a&b:${day}`,
    `task:chosen:${day}`,
  ]);
  expect(remindersForDay(plan, day)[0]?.url).toBe('#chat?followup=a%26b');
  expect(dueReminders(plan, 21 * 60 + 30, day)).toHaveLength(1);
});

test('a reminder shows once, until ten minutes after its task begins, and only while reminders are on', () => {
  const plan = planWith({ tasks: [startingAt('10:10')] });
  const due = (minute: number) => dueReminders(plan, minute, day).length;
  expect([599, 600, 620, 621].map(due)).toEqual([0, 1, 1, 0]);
  plan.notified = { [`task:t-10-10:${day}`]: '2024-05-06T10:00:00Z' };
  expect(due(600)).toBe(0);
  expect(dueReminders(planWith({ tasks: [startingAt('10:10')] }, { enabled: false }), 600, day)).toEqual([]);
});

test('a reminder that comes late says how long it is until its subject, or since then', () => {
  const event = makeEvent('Call', day, { sourceId: localCalendarId, start: '15:00', reminders: [1440, 60] });
  const plan = planWith({ events: [event], tasks: [makeTask('Milk', { remindAt: `${day}T14:00` })] });
  const bodiesAt = (clock: string) => {
    setClock(`${day}T${clock}:00Z`);
    const due = dueReminders(plan, minutesNow(), day).filter((each) => isReminderStillDue(plan, each));
    return due.map(({ body }) => body);
  };
  expect(bodiesAt('13:00')).toEqual(['Today, 3 PM']);
  expect(bodiesAt('14:15')).toEqual(['3 PM — in 45 minutes']);
  expect(bodiesAt('15:04')).toEqual(['3 PM — 4 minutes ago']);
  expect(bodiesAt('15:11')).toEqual([]);
});

test('a reminder that is put off or changed after it was shown is shown again, whatever other devices have noted', () => {
  const task = makeTask('Call', { remindAt: `${day}T10:00` });
  const plan = planWith({ tasks: [task] });
  const isDue = (minute: number) => dueReminders(plan, minute, day).length > 0;
  const [first] = dueReminders(plan, 600, day);
  const marks = {
    [`task:${task.id}:${day}`]: `${day}T10:01:00Z`,
    [first ? toldMark(first) : '']: `${day}T10:00:00Z`,
  };
  plan.notified = { ...marks };
  expect(isDue(601)).toBe(false);
  plan.tasks = [{ ...task, remindAt: `${day}T10:10` }];
  plan.notified = { ...marks };
  expect([isDue(609), isDue(610)]).toEqual([false, true]);
});

test('the quiet night begins after its hour', () => {
  const plan = planWith({ tasks: [startingAt('21:00'), startingAt('21:01')] }, { leadMinutes: 0 });
  // What came due before it can still be shown.
  const due = [1260, 1261].map((minute) => dueReminders(plan, minute, day).map(({ title }) => title));
  expect(due).toEqual([['21:00'], ['21:00']]);
});

test.each<[quietAfter: number, quietBefore: number, ring: string[]]>([
  [21, 7, ['07:05', '21:00']],
  [0, 7, ['00:00', '07:05', '21:00', '23:30']],
  [2, 5, ['00:00', '01:30', '05:05', '07:05', '21:00', '23:30']],
  [5, 5, ['00:00', '01:30', '03:00', '05:05', '07:05', '21:00', '23:30']],
])('with a quiet night from %i to %i, tasks ring that start at %o', (quietAfter, quietBefore, ring) => {
  const starts = ['00:00', '01:30', '03:00', '05:05', '07:05', '21:00', '23:30'];
  const plan = planWith({ tasks: starts.map((start) => startingAt(start)) }, { quietAfter, quietBefore });
  const reminders = remindersForDay(plan, day);
  const rung = reminders.filter((each) =>
    dueReminders(plan, each.fireAt, day).some(({ key }) => key === each.key),
  );
  expect(rung.map(({ title }) => title).sort()).toEqual(ring);
  // Nothing is put off to the end of a night that it isn't in.
  const early = reminders.find(({ title }) => title === '05:05')?.fireAt;
  expect(early).toBe(quietBefore === 5 && quietAfter === 2 ? 300 : 295);
});

test('what fired just before midnight can still be shown after it', () => {
  const plan = planWith({ tasks: [makeTask('Late', { remindAt: '2024-05-05T23:58' })] });
  expect([0, 8, 9].map((minute) => dueReminders(plan, minute, day).length)).toEqual([1, 1, 0]);
});

test.each<[string, Partial<CalendarEvent>, before: number, daysBefore: number, minute: number, body: string]>(
  [
    ['at the start', {}, 0, 0, 600, 'Now, 10 AM'],
    ['an hour before', {}, 60, 0, 540, '10 AM — in 1 hour'],
    ['an odd while before', {}, 90, 0, 510, '10 AM — in 90 minutes'],
    ['a day before', {}, 1440, 1, 600, 'Tomorrow, 10 AM'],
    ['two days before', {}, 2880, 2, 600, 'In 2 days, 10 AM'],
    ['over midnight', { start: '00:30' }, 60, 1, 1410, '12:30 AM — in 1 hour'],
    ['all day, that morning', { start: null, allDay: true }, 0, 0, 540, 'Today, all day'],
    ['all day, the evening before', { start: null, allDay: true }, 720, 1, 1260, 'Tomorrow, all day'],
    ['all day, the day before', { start: null, allDay: true }, 1440, 1, 540, 'Tomorrow, all day'],
    ['all day, two evenings before', { start: null, allDay: true }, 2040, 2, 1380, 'In 2 days, all day'],
  ],
)('an event of the plan itself reminds %s', (_, fields, before, daysBefore, minute, body) => {
  const event = makeEvent('Trip', day, {
    sourceId: localCalendarId,
    start: '10:00',
    reminders: [before, before],
    ...fields,
  });
  const plan = planWith({ events: [event, { ...event, id: 'google', sourceId: 'google' }] });
  const firing = addDays(day, -daysBefore);
  const found = remindersForDay(plan, firing);
  expect(found).toMatchObject([
    { key: `event:ev-trip~${before}:${firing}`, objectId: event.id, fireAt: minute, body, exact: true },
  ]);
  expect(found.every((reminder) => isReminderStillDue(plan, reminder))).toBe(true);
  event.reminders = [];
  expect(found.some((reminder) => isReminderStillDue(plan, reminder))).toBe(false);
});

test('a habit reminds on its days until it is skipped; once done the reminder no longer applies', () => {
  const habit = makeHabit('Stretch', { at: '08:00', remind: true, remindOffset: 15 });
  const plan = planWith({ habits: [habit, { ...habit, id: 'hb-let-go', status: 'released' }] });
  const [reminder, ...others] = remindersForDay(plan, day);
  expect(others).toEqual([]);
  expect(reminder).toMatchObject({ atMinutes: 480, fireAt: 465, exact: true });
  const stillDue = () => reminder && isReminderStillDue(plan, reminder);
  expect(stillDue()).toBe(true);
  plan.habitEntries = [{ habitId: habit.id, date: day, state: 'done' }];
  expect(remindersForDay(plan, day)).toHaveLength(1);
  expect(stillDue()).toBe(false);
  plan.habitEntries = [{ habitId: habit.id, date: day, state: 'skipped' }];
  expect(remindersForDay(plan, day)).toEqual([]);
});

test('a recap reminds at its hour, and applies while it is due and was not run that day', () => {
  setClock(`${day}T18:05:00Z`);
  const recap = {
    id: 'rc-1',
    name: 'Daily close',
    cadence: 'daily' as const,
    anchor: null,
    hourOfDay: 18,
    enabled: true,
    steps: [],
    lastRunAt: null as string | null,
    order: 0,
  };
  const recaps = [recap, { ...recap, id: 'rc-2', hourOfDay: 0 }];
  expect(remindersForDay(planWith({ recaps }), day)).toEqual([]);
  const plan = planWith({ recaps }, { recaps: true });
  const [reminder] = dueReminders(plan, 18 * 60, day);
  expect(reminder?.key).toBe(`recap:rc-1:${day}`);
  expect(reminder && isReminderStillDue(plan, reminder)).toBe(true);
  recap.lastRunAt = `${day}T09:00:00Z`;
  expect(reminder && isReminderStillDue(plan, reminder)).toBe(false);
});

test('a reminder to plan applies until the planning is done', () => {
  const plan = planWith({}, { plan: { tomorrow: { on: true, at: 1140 } } });
  const [reminder] = dueReminders(plan, 1145, day);
  expect(reminder).toMatchObject({
    key: `plan:tomorrow:${day}`,
    body: "You haven't planned tomorrow yet. Tap to plan.",
    url: '#planner?q=tomorrow',
  });
  expect(reminder && isReminderStillDue(plan, reminder)).toBe(true);
  plan.settings.plannedDays = ['2024-05-07'];
  expect(reminder && isReminderStillDue(plan, reminder)).toBe(false);
});

test('the watch shows only what the phone shows', () => {
  const routed = (phone: boolean, watch: boolean) => {
    const where = withReminderRoute({ plan: { phone } }, 'plan', 'watch', watch);
    const plan = planWith({}, { where });
    return [nativeAlarmRoute(plan, 'recap'), reminderAllowedOn(plan, 'plan', 'watch')];
  };
  expect(routed(true, true)).toEqual(['both', true]);
  expect(routed(true, false)).toEqual(['phone', false]);
  expect(routed(false, true)).toEqual([null, false]);
  expect(nativeAlarmRoute(makePlan(), 'task')).toBe('both');
});
