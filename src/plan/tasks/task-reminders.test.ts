import { afterEach, describe, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import type { ReminderRule, Task } from '#plan/document/task-types.ts';
import {
  applyReminderChoice,
  defaultReminder,
  firstReminderOffer,
  isReminderChoice,
  laterTodayChoices,
  rederiveReminder,
  reminderAtForRule,
  reminderButtonChoices,
  reminderLabel,
  reminderOffers,
} from './task-reminders.ts';

const friday = '2026-03-06';
const at = (scheduledFor: string | null, scheduledStart: string | null = null) => ({
  scheduledFor,
  scheduledStart,
});

afterEach(() => setClockPrefs());

test.each<[ReminderRule, ReturnType<typeof at>, string | null]>([
  [{ daysBefore: 1, at: '18:00' }, at('2026-03-01'), '2026-02-28T18:00'],
  [{ daysBefore: -2, at: '18:00' }, at('2026-03-01'), '2026-03-01T18:00'],
  [{ at: 'start', minutesBefore: 30 }, at('2026-03-01', '00:15'), '2026-02-28T23:45'],
  [{ at: 'start' }, at('2026-03-01'), '2026-03-01T09:00'],
  [{ at: 'start' }, at(null, '10:00'), null],
])('the rule %o reminds of %o at %s', (rule, task, stamp) => {
  expect(reminderAtForRule(task, rule)).toBe(stamp);
});

describe('a task gets another day or start', () => {
  const moved = (task: Partial<Task>) => rederiveReminder({ ...at(friday), ...task });

  test('its reminder follows its rule or its offset', () => {
    expect(moved({ remindRule: { at: '18:00', daysBefore: 1 }, remindOffset: 15 })).toEqual({
      remindAt: '2026-03-05T18:00',
    });
    expect(moved({ scheduledStart: '15:00', remindOffset: 60 })).toEqual({ remindAt: '2026-03-06T14:00' });
    expect(moved({ remindOffset: -240 })).toEqual({ remindAt: '2026-03-06T13:00' });
  });

  test('a reminder at a clock time moves to the start that the task was given', () => {
    expect(moved({ scheduledStart: '15:00', remindOffset: -240 })).toEqual({
      remindAt: '2026-03-06T15:00',
      remindOffset: 0,
    });
  });

  test('a reminder at a chosen minute stays, and so does any reminder of a task that lost its day', () => {
    expect(moved({ remindAt: '2026-03-06T08:00' })).toBeNull();
    expect(moved({ scheduledFor: null, remindRule: { at: 'start' } })).toBeNull();
    expect(moved({ scheduledFor: null, remindOffset: 15 })).toBeNull();
  });
});

describe('reminders offered', () => {
  const offers = (task: ReturnType<typeof at>, clock: string) =>
    reminderOffers(task, friday, `${friday}T${clock}:59`).map(
      ({ label, remindAt, remindOffset }) => `${label} | ${remindAt} | ${remindOffset}`,
    );

  test.each<[string, ReturnType<typeof at>, string, string[]]>([
    [
      'later today',
      at(friday),
      '11:00',
      ['13:00 | 2026-03-06T13:00 | -240', '18:00 | 2026-03-06T18:00 | -540'],
    ],
    [
      'nothing is left of today',
      at(friday),
      '19:00',
      ['In 1 hour | 2026-03-06T20:00 | null', 'Tomorrow 09:00 | 2026-03-07T09:00 | null'],
    ],
    [
      'the start has passed',
      at(friday, '08:00'),
      '08:30',
      ['In 1 hour | 2026-03-06T09:30 | null', 'Tomorrow 09:00 | 2026-03-07T09:00 | null'],
    ],
    [
      'a start ahead, with the quarter before it just past',
      at(friday, '11:10'),
      '11:00',
      ['At its time | 2026-03-06T11:10 | 0', 'In 1 hour | 2026-03-06T12:00 | null'],
    ],
    [
      'a past day',
      at('2026-03-02'),
      '23:30',
      ['In 1 hour | 2026-03-07T00:30 | null', 'Tomorrow 09:00 | 2026-03-07T09:00 | null'],
    ],
    ['no day', at(null), '14:00', ['18:00 | 2026-03-06T18:00 | null', 'In 1 hour | 2026-03-06T15:00 | null']],
    [
      'the same minute is offered once',
      at(friday),
      '17:00',
      ['18:00 | 2026-03-06T18:00 | -540', 'Tomorrow 09:00 | 2026-03-07T09:00 | null'],
    ],
  ])('%s', (_, task, clock, expected) => {
    setClockPrefs(null, '24h');
    expect(offers(task, clock)).toEqual(expected);
  });

  test('the first offer keeps its offset', () => {
    expect(firstReminderOffer(at(friday), friday, `${friday}T11:00`)).toEqual({
      remindAt: '2026-03-06T13:00',
      remindOffset: -240,
    });
  });
});

test('later today: at least half an hour ahead, and never on the next day', () => {
  const left = (clock: string) =>
    laterTodayChoices(`${friday}T${clock}`).map(({ remindAt }) => remindAt.slice(11));
  expect(left('14:30')).toEqual(['15:30', '15:00', '17:00']);
  expect(left('14:31')).toEqual(['15:31', '17:00']);
  expect(left('23:10')).toEqual([]);
});

test.each<[string, ReturnType<typeof at>, string, string, ReminderRule | null]>([
  ['a start ahead', at(friday, '15:00'), '11:00', '2026-03-06T15:00', { daysBefore: 0, at: 'start' }],
  ['a day ahead', at('2026-03-09'), '11:00', '2026-03-09T09:00', { daysBefore: 0, at: '09:00' }],
  ['a start that has passed', at(friday, '10:00'), '11:00', '2026-03-06T12:00', null],
  ['late at night', at(null), '23:30', '2026-03-07T09:00', null],
])('the reminder proposed for a new task: %s', (_, task, clock, remindAt, remindRule) => {
  expect(defaultReminder(task, friday, `${friday}T${clock}`)).toEqual({ remindAt, remindRule });
});

test('a reminder button is on for the rule it sets, and keeps a reminder to one occurrence', () => {
  const settings = { dayTimes: { evening: '19:30' } };
  for (const task of [at(friday), at(friday, '10:00')]) {
    const [first, second] = reminderButtonChoices(task, settings);
    if (!first || !second) throw new Error('Two choices are expected.');
    const reminded = {
      ...task,
      ...applyReminderChoice({ ...task, remindRule: { at: 'start', every: false } }, second),
    };
    expect(reminded.remindAt).toBe(task.scheduledStart ? '2026-03-06T09:00' : '2026-03-05T19:30');
    expect(reminded.remindRule?.every).toBe(false);
    expect(isReminderChoice(reminded, second)).toBe(true);
    expect(isReminderChoice(reminded, first)).toBe(false);
  }
  expect(applyReminderChoice(at(friday, '10:00'), { rule: { at: 'start' } }).remindRule).toEqual({
    at: 'start',
  });
});

test.each<[Partial<Task>, string]>([
  [{}, ''],
  [{ remindAt: `${friday}T09:30` }, '9:30am'],
  [{ remindAt: '2026-03-08T12:00' }, 'Sun 12pm'],
  [{ remindRule: { at: 'start' } }, 'At time'],
  [{ remindRule: { at: 'start', minutesBefore: 45 } }, '45 min before'],
  [{ remindRule: { at: 'start', minutesBefore: 90 } }, '90 min before'],
  [{ remindRule: { at: 'start', minutesBefore: 120 } }, '2 hr before'],
  [{ remindRule: { at: '18:00' } }, 'On the day 6pm'],
  [{ remindRule: { at: '09:00', daysBefore: 7 } }, 'Week before 9am'],
  [{ remindRule: { at: '09:00', daysBefore: 3 } }, '3 days before'],
])('the reminder %o reads "%s"', (task, label) => {
  expect(reminderLabel(task, friday)).toBe(label);
});
