import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeHabit, makePlan, makeTask } from '#kit/plans.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { Task } from '#plan/document/task-types.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { dueReminders, missedReminders, openReminder } from './due-reminders.ts';
import { remindersForDay } from './reminder-rules.ts';
import { subjectTimeText } from './reminder-texts.ts';

test('a reminder was missed if it came due while nobody looked, was shown nowhere and still matters', () => {
  setClock('2026-04-16T10:00:00Z');
  const remindedAt = (remindAt: string, fields = {}) =>
    makeTask(remindAt, { id: remindAt, remindAt, ...fields });
  const tasks = [
    remindedAt('2026-04-15T17:59'),
    remindedAt('2026-04-15T20:00'),
    remindedAt('2026-04-16T08:00'),
    remindedAt('2026-04-16T08:30', { status: 'done' }),
    remindedAt('2026-04-16T09:00'),
    // It is not too late to be shown.
    remindedAt('2026-04-16T09:50'),
    makeTask('Asleep', { scheduledFor: '2026-04-16', scheduledStart: '05:00' }),
  ];
  const habits = [makeHabit('Run', { at: '19:00', remind: true })];
  const plan = makePlan({
    tasks,
    habits,
    settings: { reminders: { ...reminderDefaults, enabled: true } } as never,
  });
  plan.notified = { 'task:2026-04-16T09:00:2026-04-16': '2026-04-16T09:00:00Z' };
  const missed = missedReminders(plan, new Date('2026-04-15T18:00:00Z'), new Date());
  expect(missed.map(({ objectId }) => objectId)).toEqual(['hb-run', '2026-04-15T20:00', '2026-04-16T08:00']);

  // After a longer absence, people are told of their tasks, but only of the last day’s habits.
  const longAgo = remindedAt('2026-04-11T12:00');
  const sinceWeeks = missedReminders(
    { ...plan, tasks: [longAgo] },
    new Date('2026-03-01T12:00:00Z'),
    new Date(),
  );
  expect(sinceWeeks.map(({ objectId }) => objectId)).toEqual([longAgo.id, 'hb-run']);

  const waits = () => missed.map(({ key }) => openReminder(plan, key, new Date()) !== undefined);
  expect(waits()).toEqual([true, true, true]);
  plan.tasks[1] = remindedAt('2026-04-15T20:00', { remindAt: '2026-04-17T20:00' });
  plan.tasks[2] = remindedAt('2026-04-16T08:00', { remindAt: '2026-04-16T10:30' });
  expect(waits()).toEqual([true, false, false]);
  plan.tasks[2] = remindedAt('2026-04-16T08:00', { status: 'done' });
  expect(waits()).toEqual([true, false, false]);
});

test('reminders that nobody has answered tell when something is, and stay open until they were seen and it is over', () => {
  const day = '2026-04-16';
  const own = { sourceId: 'orvane-local' };
  const plan = makePlan({
    tasks: [makeTask('Draft', { scheduledFor: day, scheduledStart: '09:00' })],
    habits: [makeHabit('Run', { at: '09:30', remind: true, remindOffset: 15 })],
    events: [
      makeEvent('Call', day, { ...own, start: '10:00', reminders: [10] }),
      makeEvent('Hearing', '2026-04-18', { ...own, start: '11:00', end: '13:00', reminders: [2880] }),
      makeEvent('Fair', '2026-04-17', { ...own, start: null, reminders: [1440] }),
    ],
    settings: { reminders: { ...reminderDefaults, enabled: true } },
  });
  setClock(`${day}T12:00:00Z`);
  const reminders = remindersForDay(plan, day);
  expect(Object.fromEntries(reminders.map((each) => [each.title, subjectTimeText(each)]))).toEqual({
    Draft: '9 AM',
    Run: '9:30 AM',
    Call: '10 AM',
    Hearing: 'Sat Apr 18, 11 AM',
    Fair: 'Fri Apr 17',
  });
  const openOn = (date: string, isSeen = true) =>
    reminders
      .filter(({ key }) => openReminder(plan, key, new Date(`${date}T12:00:00Z`), isSeen))
      .map((r) => r.title);
  // The call is over.
  expect(openOn(day).sort()).toEqual(['Draft', 'Fair', 'Hearing', 'Run']);
  expect(openOn('2026-04-18').sort()).toEqual(['Draft', 'Hearing']);
  expect(openOn('2026-04-20')).toEqual(['Draft']);
  expect(openOn('2026-04-20', false)).toHaveLength(5);
  // After some days away, what lies ahead is not missed, but still due.
  const missed = missedReminders(plan, new Date(`${day}T06:00:00Z`), new Date('2026-04-18T08:00:00Z'));
  expect(missed.map(({ title }) => title)).toEqual(['Draft', 'Fair', 'Run']);
  expect(dueReminders(plan, 8 * 60, '2026-04-18', day).map(({ title }) => title)).toEqual(['Hearing']);
});

test.each<[situation: string, task: Partial<Task>, when: string, asItRings: string]>([
  ['an hour later', { scheduledFor: '2026-04-16', scheduledStart: '15:00' }, '3 PM', '3 PM — in 60 minutes'],
  [
    'on the next day',
    { scheduledFor: '2026-04-17', scheduledStart: '09:00' },
    'Fri Apr 17, 9 AM',
    'Tomorrow, 9 AM',
  ],
  ['at no time of this day', { scheduledFor: '2026-04-16' }, '2 PM', 'Now, 2 PM'],
  ['at no time of the next day', { scheduledFor: '2026-04-17' }, 'Fri Apr 17', 'Tomorrow'],
  [
    'overdue, or its reminder was put off',
    { scheduledFor: '2026-04-14', scheduledStart: '09:00' },
    '2 PM',
    'Now, 2 PM',
  ],
  ['on no day', {}, '2 PM', 'Now, 2 PM'],
])('a reminder at 2 PM tells when its task is: %s', (_, fields, when, asItRings) => {
  const tasks = [makeTask('Dentist', { remindAt: '2026-04-16T14:00', ...fields })];
  setClock('2026-04-14T16:00:00Z');
  const [reminder] = remindersForDay(makePlan({ tasks }), '2026-04-16');
  expect([reminder && subjectTimeText(reminder), reminder?.body]).toEqual([when, asItRings]);
});

test('whoever comes back after some days sees what is still for today', () => {
  const on = (day: string, fields: Partial<Task>) => ({
    scheduledFor: day,
    remindAt: `${day}T09:00`,
    ...fields,
  });
  const plan = makePlan({
    tasks: [
      makeTask(
        'Take iron',
        on('2026-04-17', { repeat: { unit: 'day', n: 1, from: 'scheduled' }, remindRule: { at: '09:00' } }),
      ),
      makeTask('Water the plants', on('2026-04-18', {})),
      makeTask('Pay the rent', on('2026-04-20', {})),
    ],
    settings: { reminders: { ...reminderDefaults, enabled: true } },
  });
  setClock('2026-04-20T11:30:00Z');
  const due = dueReminders(plan, 11 * 60 + 30, '2026-04-20', '2026-04-17');
  expect(due.map(({ title, body }) => [title, body])).toEqual([
    ['Pay the rent', 'Today, 9 AM'],
    ['Take iron', 'Today, 9 AM'],
  ]);
  const missed = missedReminders(plan, new Date('2026-04-17T16:00:00Z'), new Date());
  expect(missed.map(({ title }) => title)).toEqual(['Water the plants']);
});

test('after weeks without anybody, what is still ahead or on no day is told, unless a device has shown it', () => {
  const remindAt = '2026-02-01T09:00';
  const plan = makePlan({
    tasks: [
      makeTask('Cancel the insurance', { remindAt, scheduledFor: '2026-04-30' }),
      makeTask('Call Ann', { remindAt }),
      makeTask('Buy a sledge', { remindAt, scheduledFor: '2026-02-03' }),
      makeTask('Vote', { remindAt, scheduledFor: '2026-04-30', status: 'done' }),
    ],
    settings: { reminders: { ...reminderDefaults, enabled: true } },
  });
  setClock('2026-02-17T11:30:00Z');
  const told = () => {
    const due = dueReminders(plan, 11 * 60 + 30, '2026-02-17', '2026-01-26');
    const missed = missedReminders(plan, new Date('2026-01-27T16:00:00Z'), new Date());
    return { due, missed };
  };
  const titles = () => Object.values(told()).map((reminders) => reminders.map(({ title }) => title));
  expect(titles()).toEqual([['Cancel the insurance'], ['Call Ann']]);
  const marks = plan.tasks.map(({ id }) => `task:${id}~540:2026-02-01`);
  const ofEarlierTime = marks[0]?.replace('02-01', '01-20') ?? '';
  plan.notified = Object.fromEntries([...marks, ofEarlierTime].map((mark) => [mark, '2026-02-01T09:00:00Z']));
  upgradePlan(plan);
  expect(Object.keys(plan.notified)).toEqual(marks.slice(0, 2));
  expect(titles()).toEqual([[], []]);
});
