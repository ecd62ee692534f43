/*
 * Describes a record of the plan as a list of fields that an answer can change, each with its
 * current value and a reader for the new one. A lookup by kind and id finds the record, and the
 * function for that kind builds the list from the record as it is then. The readers only return a
 * value: undefined rejects what was asked, and null clears the field. Several of them also look at
 * other parts of the same answer, because a time depends on a day, a reminder on a time, and an
 * end on a start.
 */
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { durationLabel, everyWeekday, minutesOf, padClock } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { withCapital } from '#foundation/text.ts';
import { endClock, endOf, storedEnd } from '#plan/calendar/event-hours.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Goal, GoalMeasure, Pillar, PillarVision, Project, Stance } from '#plan/document/goal-types.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { stanceLabels } from '#plan/goals/pillar-words.ts';
import { userPillarId } from '#plan/goals/pillars.ts';
import { describeHabitRule } from '#plan/habits/habit-rules.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import {
  booleanValue,
  type ChangeableField,
  dayWords,
  endAsAsked,
  namesIn,
  orNone,
  pillarField,
  pillarFieldsOf,
  plainWords,
  textOf,
  timeWords,
  wholeNumber,
  yesOrNo,
} from './changeable-fields.ts';
import { zoneFields } from './changeable-zones.ts';
import {
  dayText,
  idOf,
  numberInRange,
  numberOf,
  readRepeat,
  timeText,
  weekdayList,
  writableCalendarId,
} from './proposal-fields.ts';
import { dayListText, repeatSentence } from './proposal-words.ts';
import type { ChangedKind, RawProposal } from './proposals.ts';

/** What the Assistant can change in one record. */
export interface ChangeableRecord {
  /** The current name of the record. */
  title: string;
  /** Its day, because several records can have the same name. */
  day?: DayKey | undefined;
  /**
   * Empty when nothing may be changed, as for an event whose calendar cannot be written to.
   */
  fields: readonly ChangeableField[];
}

/**
 * The keys have to be in lower case, because the answer is put in lower case before it is looked
 * up.
 */
type Word = Readonly<Record<string, string>>;

/** Reads a value for which an answer uses a certain word. */
const wordOf =
  (values: Word): ChangeableField['read'] =>
  (value) => {
    const word = typeof value === 'string' ? value.toLowerCase() : '';
    // A plain lookup would also find inherited properties, so that the word "constructor" would
    // return a function. A value that is not a string became an empty word, which none of the
    // tables has.
    return Object.hasOwn(values, word) ? values[word] : undefined;
  };

/**
 * The words of an answer stand on the left, the stored ones on the right. "Steady" is read as
 * "maintaining", but "maintaining" itself is rejected.
 */
const stances: Word = { growing: 'improving', steady: 'maintaining', resting: 'deferred' };

/**
 * Null clears the weekly hours, which is not the same as 0, a valid target. Missing texts count as
 * empty ones, so that they are written as "none".
 */
const pillarFields = (pillar: Pillar): ChangeableField[] => [
  { asked: 'name', label: 'Name', now: pillar.name, read: textOf(80) },
  { asked: 'satisfaction', label: 'Satisfaction', now: pillar.satisfaction, read: wholeNumber(1, 5) },
  {
    asked: 'desiredSatisfaction',
    label: 'Wanted',
    now: pillar.desiredSatisfaction,
    read: wholeNumber(1, 5),
  },
  {
    asked: 'stance',
    label: 'Stance',
    now: pillar.stance,
    read: wordOf(stances),
    words: (stance) => stanceLabels[stance as Stance] ?? plainWords(stance),
  },
  {
    asked: 'targetHoursPerWeek',
    label: 'Hours a week',
    now: pillar.targetHoursPerWeek,
    read: orNone(wholeNumber(0, 100)),
  },
  { asked: 'goingWell', label: 'Going well', now: pillar.goingWell ?? '', read: textOf(400) },
  { asked: 'couldImprove', label: 'Could improve', now: pillar.couldImprove ?? '', read: textOf(400) },
];

const visionFields = (vision: PillarVision, plan: PlanDocument): ChangeableField[] => {
  // A flag that was never stored counts as on; only an explicit false turns it off.
  const shown = (asked: 'showTitle' | 'showDescription' | 'showOnBoard', label: string) => ({
    asked,
    label,
    now: vision[asked] !== false,
    read: booleanValue,
    words: yesOrNo,
  });
  return [
    { asked: 'title', label: 'Title', now: vision.title, read: textOf(200) },
    { asked: 'description', label: 'Description', now: vision.description, read: textOf(1000) },
    shown('showTitle', 'Show title'),
    shown('showDescription', 'Show description'),
    shown('showOnBoard', 'Show on Vision board'),
    // Visions of the built-in pillars are on no board.
    { ...pillarField(plan, vision), read: (id) => userPillarId(plan, idOf(plan.pillars, id)) ?? undefined },
  ];
};

/**
 * Several words lead to the same status. "released" is left out on purpose of the lookup: an
 * answer that gives it as the stage is rejected, so a goal cannot be deleted this way.
 */
const goalStages: Word = {
  goal: 'active',
  active: 'active',
  standard: 'active',
  someday: 'dormant',
  dream: 'dormant',
  achieved: 'achieved',
};

/**
 * This has more entries than an answer can ask for, because the current status has to be put in
 * words, too.
 */
const stageLabels: Word = {
  active: goalCategoryLabels.goal,
  dormant: goalCategoryLabels.dream,
  someday: goalCategoryLabels.dream,
  achieved: goalCategoryLabels.achieved,
  released: 'Deleted',
};

/**
 * For a goal that is being maintained, both "goal" and "standard" are read as the value that the
 * field already shows, "active". The last fields depend on how the goal is measured.
 */
const goalFields = (goal: Goal, plan: PlanDocument): ChangeableField[] => [
  { asked: 'title', label: 'Title', now: goal.title, read: textOf(200) },
  {
    asked: 'stage',
    field: 'status',
    label: 'Stage',
    // A goal that is being maintained counts as active, too.
    now: goal.status === 'maintaining' ? 'active' : goal.status,
    read: wordOf(goalStages),
    words: (status) => stageLabels[String(status)] ?? plainWords(status),
  },
  { asked: 'why', label: 'Why', now: goal.why ?? '', read: textOf(600) },
  {
    asked: 'showOnBoard',
    label: 'Show on Vision board',
    now: goal.showOnBoard !== false,
    read: booleanValue,
  },
  { asked: 'targetDate', label: 'Target date', now: goal.targetDate, read: orNone(dayText) },
  pillarField(plan, goal),
  ...measureFields(goal.measure),
];

const farthest = 1_000_000_000;

/**
 * The kind of measure decides which names an answer can use: `done` for a binary one, `now` and
 * `target` for a rating or an amount. Both `done` and `now` end up in `measureNow`, once as a flag
 * and once as a number.
 */
function measureFields(measure: GoalMeasure): ChangeableField[] {
  if (measure.kind === 'criteria') return [];
  if (measure.kind === 'binary') {
    const { done } = measure;
    return [
      { asked: 'done', field: 'measureNow', label: 'Done', now: done, read: booleanValue, words: yesOrNo },
    ];
  }
  const { current, target } = measure;
  // These two halves are not complete fields yet. The kind of measure adds the reader and the
  // words below, and the aim also gets its label there.
  const now = { asked: 'now', field: 'measureNow', label: 'Now', now: current };
  const aim = { asked: 'target', field: 'measureTarget', now: target };
  if (measure.kind === 'state') {
    const rating = { read: wholeNumber(1, 5), words: (value: unknown) => `${value} of 5` };
    return [
      { ...now, ...rating },
      { ...aim, ...rating, label: 'Aiming for' },
    ];
  }
  // Amounts may be negative. An empty unit is dropped before joining, so 5 is written as "5 km"
  // with a unit and as "5" without one, not with a trailing space.
  const amount = {
    read: (value: unknown) => numberOf(value, -farthest, farthest),
    words: (value: unknown) => [value, measure.unit].filter((part) => part !== '').join(' '),
  };
  return [
    { ...now, ...amount },
    { ...aim, ...amount, label: 'Target' },
  ];
}

/** How a task repeats, reduced to what an answer can say. */
const shownRepeat = ({ repeat }: Task): RepeatRule | null =>
  repeat
    ? {
        unit: repeat.unit,
        n: repeat.n,
        from: 'scheduled',
        ...(repeat.days?.length && { days: repeat.days }),
      }
    : null;

const taskFields = (task: Task, plan: PlanDocument): ChangeableField[] => [
  { asked: 'title', label: 'Title', now: task.title, read: textOf(200) },
  {
    asked: 'scheduledFor',
    label: 'Day',
    now: task.scheduledFor,
    read: orNone(dayText),
    words: dayWords,
  },
  {
    asked: 'time',
    field: 'scheduledStart',
    label: 'Time',
    now: task.scheduledStart,
    read: orNone((value, { scheduledFor, repeat }) => {
      // A null day in the answer takes the day away, so a time given with it is rejected even if
      // the answer also asks for a repeat. A day that is missing or not valid leaves the task's
      // own day in force.
      const day = scheduledFor === null ? null : (dayText(scheduledFor) ?? task.scheduledFor);
      // A time needs a day. A task without a day gets one when it begins to repeat.
      return day || (scheduledFor !== null && readRepeat(repeat)) ? timeText(value) : undefined;
    }),
    words: timeWords,
  },
  { asked: 'notify', label: 'Notification', now: taskNotifies(plan, task), read: booleanValue },
  { asked: 'starred', label: 'Priority Pin', now: Boolean(task.starred), read: booleanValue },
  {
    asked: 'estimateMin',
    label: 'Duration',
    now: task.estimateMin,
    read: wholeNumber(5, 480),
    words: (minutes) => durationLabel(Number(minutes)),
  },
  ...pillarFieldsOf(plan, task),
  {
    asked: 'eventId',
    label: 'Linked to',
    now: task.eventId,
    read: orNone((value) => idOf(plan.events, value, 200)),
    words: namesIn(plan.events),
  },
  {
    asked: 'goalId',
    label: 'Vision',
    now: task.goalId,
    read: (value) => idOf(plan.goals, value),
    words: namesIn(plan.goals),
  },
  {
    asked: 'repeat',
    label: 'Repeat',
    now: shownRepeat(task),
    read: orNone(readRepeat),
    // The label already says that this is about repeating, so the first word of the sentence is
    // cut off and the rest gets a capital.
    words: (rule) => (rule ? withCapital(repeatSentence(rule as RepeatRule).replace('Repeats ', '')) : 'No'),
  },
  {
    asked: 'done',
    label: 'Done',
    now: task.status === 'done',
    // Only true is accepted. With false the value is undefined, so a task that is done cannot be
    // opened again through this field.
    read: (value) => value === true || undefined,
    line: 'Mark done',
  },
];

/** The new rule of a habit. If it says the same as the old one, the old rule itself is returned. */
function askedRecurrence(habit: Habit, days: unknown, times: unknown): HabitRecurrence | undefined {
  const rule = habit.recurrence;
  // Carried over when a rule changes between fixed days and a quota, so that a habit done twice a
  // day stays so. If there is no such number, spreading this adds nothing.
  const onADay = rule && 'timesPerDay' in rule && { timesPerDay: rule.timesPerDay };
  const chosen = weekdayList(days);
  const number = numberInRange(times, 1, 7);
  // A habit to keep down gets another limit. It must never become something to do.
  if (rule?.kind === 'limit') return number ? { ...rule, atMost: number, per: 'week' } : undefined;
  // Named days win over a number: two valid days with a number of 3 give a rule for those two
  // days. The number 7 alone means every weekday, so a quota made here is for 1 to 6 times a week.
  if (chosen.length || number === 7) {
    const fixed = chosen.length ? chosen : [...everyWeekday];
    // The days are compared as joined text, so their order counts as well.
    const isSame = rule?.kind === 'fixed' && rule.days.join() === fixed.join();
    return isSame ? rule : { kind: 'fixed', days: fixed, ...onADay };
  }
  if (!number) return undefined;
  // The period has to match, too. A quota of 3 a week stays the same object when 3 is asked, while
  // the same number for another period becomes a weekly quota.
  const isSame = rule?.kind === 'quota' && rule.times === number && rule.per === 'week';
  return isSame ? rule : { kind: 'quota', times: number, per: 'week', ...onADay };
}

function recurrenceWords(habit: Habit, rule: HabitRecurrence | null): string {
  // A habit without a rule falls back on its older-style count; 0 or a missing count reads as 7.
  if (!rule) return `${habit.timesPerWeek || 7}× a week`;
  if (rule.kind === 'quota') return `${rule.times}× a ${rule.per}`;
  if (rule.kind !== 'fixed') return describeHabitRule(rule);
  return rule.days.length === 7 ? 'Every day' : dayListText(rule.days);
}

const habitFields = (habit: Habit, plan: PlanDocument): ChangeableField[] => [
  { asked: 'label', label: 'Name', now: habit.label, read: textOf(200) },
  {
    asked: 'days',
    field: 'recurrence',
    label: 'Days',
    now: habit.recurrence,
    // One rule is made from both values, so a number of times is enough when the answer names no
    // days.
    read: (days, { timesPerWeek }) => askedRecurrence(habit, days, timesPerWeek),
    words: (rule) => recurrenceWords(habit, rule as HabitRecurrence | null),
  },
  { asked: 'time', field: 'at', label: 'Time', now: habit.at, read: orNone(timeText), words: timeWords },
  {
    asked: 'remind',
    label: 'Reminder',
    now: Boolean(habit.remind),
    read: (value, asked) => {
      // Without a time of day, no reminder would ever come.
      const at = asked.time === null ? null : (timeText(asked.time) ?? habit.at);
      // Turning a reminder off needs no time. For a habit at 07:00, an answer with a null time and
      // a reminder of true is rejected, but with false it is accepted.
      return at || value === false ? booleanValue(value, asked) : undefined;
    },
  },
  ...pillarFieldsOf(plan, habit),
];

const projectFields = (project: Project): ChangeableField[] => [
  { asked: 'title', label: 'Title', now: project.title, read: textOf(200) },
  { asked: 'targetDate', label: 'Target date', now: project.targetDate, read: orNone(dayText) },
  {
    asked: 'definitionOfDone',
    label: 'Done means',
    now: project.definitionOfDone ?? '',
    read: textOf(400),
  },
];

/** The new end of an event that goes on past midnight. */
function lateEndAsAsked(event: CalendarEvent, asked: RawProposal): ClockTime | undefined {
  const start = timeText(asked.start) ?? event.start ?? '';
  const end = timeText(asked.end);
  if (end) return endOf(storedEnd({ start, end })) ?? undefined;
  // The length is kept when only the start moves: from 22:00 to 23:00, the end also moves by 60
  // minutes. An unchanged start leaves the end alone.
  const minutes = minutesOf(endOf(event) ?? '') - minutesOf(event.start ?? '');
  return start === event.start ? undefined : padClock(minutesOf(start) + minutes);
}

const eventFields = (event: CalendarEvent, plan: PlanDocument): ChangeableField[] => {
  // The record is still found in this case, with its title and day, but it offers no fields.
  if (!writableCalendarId(plan, event.sourceId)) return [];
  return [
    { asked: 'title', label: 'Title', now: event.title, read: textOf(200) },
    { asked: 'date', label: 'Day', now: event.date, read: dayText, words: dayWords },
    {
      asked: 'start',
      label: 'Start',
      now: event.start,
      read: timeText,
      words: (start) => (start ? timeWords(start) : 'all day'),
    },
    {
      asked: 'end',
      label: 'End',
      now: endOf(event),
      // The value itself is not used, because a new start can move the end without the answer
      // naming one. With `true`, an event from 10:00 to 12:00 that is moved to 11:00 ends at
      // 13:00.
      read: (_, asked) => (event.lateEnd ? lateEndAsAsked(event, asked) : endAsAsked(event, asked, true)),
      words: (end) => timeWords(endClock({ end: end as ClockTime | null })),
    },
    { asked: 'location', label: 'Place', now: event.location ?? '', read: textOf(200) },
  ];
};

function changeable<Kind extends { id: string }>(
  recordsOf: (plan: PlanDocument) => readonly Kind[] | undefined,
  titleOf: (record: Kind) => string,
  fieldsOf: (record: Kind, plan: PlanDocument) => ChangeableField[],
  dayOf: (record: Kind) => DayKey | undefined = () => undefined,
): (plan: PlanDocument, id: string) => ChangeableRecord | undefined {
  // The fields are built anew at each call, so their current values come from the plan that is
  // passed in. An id without a record gives undefined.
  return (plan, id) => {
    const record = recordById(recordsOf(plan), id);
    return record && { title: titleOf(record), day: dayOf(record), fields: fieldsOf(record, plan) };
  };
}

/** Finds a record by its id, and tells what can be changed in it. */
export const changeableRecords: Readonly<
  Record<ChangedKind, (plan: PlanDocument, id: string) => ChangeableRecord | undefined>
> = {
  pillar: changeable(
    (plan) => plan.pillars,
    ({ name }) => name,
    pillarFields,
  ),
  vision: changeable(
    (plan) => plan.pillarVisions,
    ({ title }) => title || 'Vision',
    visionFields,
  ),
  goal: changeable(
    (plan) => plan.goals,
    ({ title }) => title,
    goalFields,
  ),
  task: changeable(
    (plan) => plan.tasks,
    ({ title }) => title,
    taskFields,
  ),
  habit: changeable(
    (plan) => plan.habits,
    ({ label }) => label,
    habitFields,
  ),
  project: changeable(
    (plan) => plan.projects,
    ({ title }) => title,
    projectFields,
  ),
  event: changeable(
    (plan) => plan.events,
    ({ title }) => title,
    eventFields,
    ({ date }) => date,
  ),
  block: changeable(
    (plan) => plan.timeBlocks,
    ({ name }) => name || 'Dedicated zone',
    zoneFields,
  ),
};
