import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import {
  addDays,
  clockText,
  dayNameShort,
  daysBetween,
  minutesOf,
  nowStamp,
  shiftStamp,
  stampBefore,
  todayKey,
} from '#foundation/dates.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { ReminderRule, Task } from '#plan/document/task-types.ts';
import { possibleDay } from '#plan/typing/possible-days.ts';
import { dayTimesOf, shortClock } from './day-times.ts';

type TimedTask = Pick<Task, 'scheduledFor' | 'scheduledStart'>;
type RemindedTask = TimedTask & Pick<Task, 'remindAt' | 'remindRule' | 'remindOffset'>;

/** The time of day at which a task without a start time is reminded. */
export const defaultReminderClock: ClockTime = '09:00';

/** Minutes before its start at which a task can be reminded. */
export const reminderOffsets: readonly { offset: number; label: string }[] = [
  { offset: 0, label: 'At its time' },
  { offset: 15, label: '15 minutes before' },
  { offset: 60, label: '1 hour before' },
  { offset: 1440, label: '1 day before' },
];

/** Times at which a task without a start can be reminded on its day. */
export const quickReminderClocks: readonly ClockTime[] = ['09:00', '13:00', '18:00'];

/** Reminders that follow the task's day. The first one is for tasks with a start. */
export const reminderRuleChoices: readonly { id: string; label: string; daysBefore: number }[] = [
  { id: 'start', label: 'At its time', daysBefore: 0 },
  { id: 'd0', label: 'On the day', daysBefore: 0 },
  { id: 'd1', label: '1 day before', daysBefore: 1 },
  { id: 'd7', label: '1 week before', daysBefore: 7 },
];

/** Times offered for a reminder later today. */
export const laterTodayClocks: readonly ClockTime[] = ['13:00', '15:00', '17:00'];

/** A reminder that can be chosen with one press. */
export interface ReminderOffer {
  key: string;
  label: string;
  remindAt: MinuteStamp;
  /** Kept on a task with a day, so that the reminder follows it. */
  remindOffset: number | null;
}

/** A reminder rule on a button. */
export interface ReminderChoice {
  key: string;
  label: string;
  rule: ReminderRule;
}

/** A reminder with the rule it follows, if any. */
export interface RuledReminder {
  remindAt: MinuteStamp | null;
  remindRule: ReminderRule | null;
}

const startOn = (day: DayKey, start: ClockTime | null): MinuteStamp =>
  `${day}T${start ?? defaultReminderClock}`;

/** The minute at which a rule reminds of a task, or none for a task without a day. */
export function reminderAtForRule(task: TimedTask, rule: ReminderRule): MinuteStamp | null {
  if (!task.scheduledFor) return null;
  if (rule.at === 'start') {
    return stampBefore(startOn(task.scheduledFor, task.scheduledStart), rule.minutesBefore ?? 0);
  }
  const day = possibleDay(addDays(task.scheduledFor, -Math.max(0, rule.daysBefore ?? 0)));
  return day && `${day}T${rule.at}`;
}

/** The reminder fields that change with a task's new day or start, or null when the reminder stays as it is. */
export function rederiveReminder(task: RemindedTask): Pick<Task, 'remindAt' | 'remindOffset'> | null {
  if (task.remindRule) {
    const remindAt = reminderAtForRule(task, task.remindRule);
    return remindAt === null ? null : { remindAt };
  }
  if (task.remindOffset == null || !task.scheduledFor) return null;
  const base = startOn(task.scheduledFor, task.scheduledStart);
  // A negative offset stands for a clock time on a day without a start. Once the task has a start, the reminder moves
  // there.
  if (task.remindOffset < 0 && task.scheduledStart) return { remindAt: base, remindOffset: 0 };
  return { remindAt: stampBefore(base, task.remindOffset) };
}

/** Whether a task reminds at another minute than its rule says, because somebody has put its reminder off. */
export const isPutOff = (task: RemindedTask): boolean =>
  Boolean(task.remindRule && task.remindAt) &&
  task.remindAt !== reminderAtForRule(task, task.remindRule as ReminderRule);

/** The rule that reminds of every occurrence of a task at the time at which the task itself reminds, if it does. */
export function ruleOfReminder(task: RemindedTask): ReminderRule | null {
  const { scheduledFor: day, scheduledStart: start, remindAt, remindOffset } = task;
  if (!day || !remindAt) return null;
  // After its start, a task may remind once, but not each time.
  if (start && (remindOffset || remindAt >= startOn(day, start))) {
    return { daysBefore: 0, at: 'start', ...(remindOffset && { minutesBefore: remindOffset }) };
  }
  return { daysBefore: Math.max(0, daysBetween(remindAt.slice(0, 10), day)), at: remindAt.slice(11, 16) };
}

function offsetsFor(task: TimedTask, day: DayKey, today: DayKey, now: MinuteStamp) {
  if (task.scheduledStart) return reminderOffsets;
  const clocks = quickReminderClocks.filter(
    (clock) => day > today || (day === today && clock > now.slice(11)),
  );
  return clocks.map((clock) => ({
    offset: minutesOf(defaultReminderClock) - minutesOf(clock),
    label: clockText(clock),
  }));
}

/** One or two suitable reminders for a task that are still ahead. */
export function reminderOffers(
  task: TimedTask,
  today: DayKey = todayKey(),
  now: MinuteStamp = nowStamp(),
): ReminderOffer[] {
  const minute = now.slice(0, 16);
  const day = task.scheduledFor ?? today;
  const offers = offsetsFor(task, day, today, minute)
    .map(({ offset, label }) => ({
      key: `o${offset}`,
      label,
      remindAt: stampBefore(startOn(day, task.scheduledStart), offset),
      remindOffset: task.scheduledFor ? offset : null,
    }))
    .filter(({ remindAt }) => remindAt > minute);

  const fallbacks: ReminderOffer[] = [
    { key: 'hour', label: 'In 1 hour', remindAt: shiftStamp(minute, 60), remindOffset: null },
    {
      key: 'tomorrow',
      label: `Tomorrow ${clockText(defaultReminderClock)}`,
      remindAt: startOn(addDays(today, 1), null),
      remindOffset: null,
    },
  ];
  for (const fallback of fallbacks) {
    if (!offers.some(({ remindAt }) => remindAt === fallback.remindAt)) offers.push(fallback);
  }
  return offers.slice(0, 2);
}

/** The first reminder that fits a task. */
export function firstReminderOffer(
  task: TimedTask,
  today: DayKey = todayKey(),
  now: MinuteStamp = nowStamp(),
): Pick<ReminderOffer, 'remindAt' | 'remindOffset'> {
  const [first] = reminderOffers(task, today, now);
  return {
    remindAt: first?.remindAt ?? startOn(addDays(today, 1), null),
    remindOffset: first?.remindOffset ?? null,
  };
}

/** The reminders that are left for today: in an hour, then at round times. */
export function laterTodayChoices(now: MinuteStamp = nowStamp()): { label: string; remindAt: MinuteStamp }[] {
  const today = now.slice(0, 10);
  const soonest = minutesOf(now.slice(11, 16)) + 30;
  const inAnHour = shiftStamp(now, 60);
  return [
    { label: 'In 1 hour', remindAt: inAnHour },
    ...laterTodayClocks
      .filter((clock) => minutesOf(clock) >= soonest)
      .map((clock) => ({ label: clockText(clock), remindAt: `${today}T${clock}` })),
  ].filter(({ remindAt }) => remindAt.startsWith(today));
}

/** The reminder proposed for a new task. */
export function defaultReminder(
  task: TimedTask,
  today: DayKey = todayKey(),
  now: MinuteStamp = nowStamp(),
): RuledReminder {
  const { scheduledFor: day, scheduledStart: start } = task;
  if (day && start && startOn(day, start) > now.slice(0, 16)) {
    return { remindAt: startOn(day, start), remindRule: { daysBefore: 0, at: 'start' } };
  }
  if (day && day > today) {
    return { remindAt: startOn(day, null), remindRule: { daysBefore: 0, at: defaultReminderClock } };
  }
  const [later] = laterTodayChoices(now);
  return { remindAt: later?.remindAt ?? startOn(addDays(today, 1), null), remindRule: null };
}

/** The two reminders that a task's reminder buttons offer. */
export function reminderButtonChoices(
  task: TimedTask,
  settings: Pick<PlanSettings, 'dayTimes'>,
): ReminderChoice[] {
  if (task.scheduledStart) {
    return [
      { key: 'start', label: 'At time', rule: { daysBefore: 0, at: 'start' } },
      { key: 'hour', label: '1 hr before', rule: { daysBefore: 0, at: 'start', minutesBefore: 60 } },
    ];
  }
  const { morning, evening } = dayTimesOf(settings);
  return [
    { key: 'morning', label: 'Morning of', rule: { daysBefore: 0, at: morning } },
    { key: 'evening', label: 'Day before', rule: { daysBefore: 1, at: evening } },
  ];
}

/** Whether a task already has the reminder of a choice. */
export function isReminderChoice(
  task: Pick<Task, 'remindRule'>,
  choice: Pick<ReminderChoice, 'rule'>,
): boolean {
  const { remindRule: own } = task;
  const { rule } = choice;
  if (!own || own.at !== rule.at) return false;
  return rule.at === 'start'
    ? (own.minutesBefore ?? 0) === (rule.minutesBefore ?? 0)
    : (own.daysBefore ?? 0) === (rule.daysBefore ?? 0);
}

/** The reminder fields of a task after a choice; a reminder for this occurrence only stays one. */
export function applyReminderChoice(
  task: TimedTask & Pick<Task, 'remindRule'>,
  choice: Pick<ReminderChoice, 'rule'>,
): RuledReminder {
  const remindRule: ReminderRule = {
    ...choice.rule,
    ...(task.remindRule?.every === false && { every: false }),
  };
  return { remindAt: reminderAtForRule(task, remindRule), remindRule };
}

const daysBeforeWords = new Map([
  [0, 'On the day'],
  [1, 'Day before'],
  [7, 'Week before'],
]);

function ruleLabel({ at, daysBefore = 0, minutesBefore = 0 }: ReminderRule): string {
  if (at !== 'start') {
    const words = daysBeforeWords.get(daysBefore);
    return words ? `${words} ${shortClock(at)}` : `${daysBefore} days before`;
  }
  if (!minutesBefore) return 'At time';
  return minutesBefore % 60 ? `${minutesBefore} min before` : `${minutesBefore / 60} hr before`;
}

/** A task's reminder in a few words, or nothing. */
export function reminderLabel(
  task: Pick<Task, 'remindAt' | 'remindRule'>,
  today: DayKey = todayKey(),
): string {
  if (task.remindRule) return ruleLabel(task.remindRule);
  if (!task.remindAt) return '';
  const day = task.remindAt.slice(0, 10);
  const clock = shortClock(task.remindAt.slice(11, 16) || defaultReminderClock);
  return day === today ? clock : `${dayNameShort(day)} ${clock}`;
}
