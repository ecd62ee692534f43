import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, dayNameShort, daysBetween, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { plural } from '#foundation/text.ts';
import { derivedInOrder } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { shownInPlaces, tasksOfDay } from '#plan/tasks/task-queries.ts';
import { dayWordInText } from './day-words.ts';

/** A task that is suggested for a day, and why. */
export interface OfferedTask {
  readonly task: Task;
  readonly why: string;
}

/** The tasks of a day, and those that could be added to it. */
export interface DayPlan {
  readonly day: readonly Task[];
  /** Tasks left from days that have passed, those of the latest day first. */
  readonly overdue: readonly OfferedTask[];
  /** The best matches come first. */
  readonly suggested: readonly OfferedTask[];
}

/** For how many days an undated task counts as new. */
export const newDays = 7;
/** How many days before its deadline a task is suggested. */
const deadlineDays = 3;

// The units for ages, the largest first: the number of days from which each is used, and how many days it has.
const ageUnits: readonly (readonly [from: number, days: number, unit: string])[] = [
  [365, 365, 'year'],
  [60, 30, 'month'],
  [14, 7, 'week'],
];

/** The age of something in words: 13 days, 2 weeks, 2 months, 1 year. */
export function ageWords(days: number): string {
  const [, length, unit] = ageUnits.find(([from]) => days >= from) ?? [0, 1, 'day'];
  return plural(Math.round(days / length), unit);
}

/**
 * Returns a function that tells whether the person may be asked about a task: it must be shown both among the tasks and
 * in Clean up.
 */
export const isAskedAbout = (plan: PlanDocument): ((task: Task) => boolean) =>
  shownInPlaces(plan, 'tasks', 'cleanup');

/** Since when a task is left over, in words. */
function leftOverText(scheduledFor: DayKey, today: DayKey): string {
  const days = daysBetween(scheduledFor, today);
  if (days > 1) return `Overdue · ${days} days`;
  return days === 1 ? 'From yesterday' : 'From today';
}

/**
 * The settings of a planner on which its suggestions depend. Planners that differ only in other settings share them.
 */
type OfferChoices = Omit<PlanViewConfig, 'on' | 'span' | 'todayShows'>;

/** Whether a task is on the boards and pillars from which a planner draws. */
function passesPlanView(
  plan: PlanDocument,
  { boards, boardIds = [], pillarIds = [] }: OfferChoices,
  task: Task,
): boolean {
  if (boards === 'pick' && !boardIds.includes(task.listId)) return false;
  return pillarIds.length === 0 || pillarIds.includes(resolveTaskPillar(plan, task) ?? '');
}

/** How well a task fits; the lowest number comes first. */
const levels = { left: 1, due: 2, high: 3, recent: 4, old: 5, someday: 6 } as const;

/** A suggested task with the values by which it is sorted. */
interface Offer extends OfferedTask {
  readonly kind: 'overdue' | 'suggested';
  readonly level: number;
  /** Within a level, the latest day comes first; for deadlines, the next one does. */
  readonly date: DayKey;
}

type Suggestion = Pick<Offer, 'why' | 'level' | 'date'>;

function compareOffers(a: Offer, b: Offer): number {
  if (a.level !== b.level) return a.level - b.level;
  return a.level === levels.due ? compareKeys(a.date, b.date) : compareKeys(b.date, a.date);
}

/** Computes the text for each day only once, because many tasks have the same day. */
function cachedByDay(say: (day: DayKey) => string): (day: DayKey) => string {
  const said = new Map<DayKey, string>();
  return (day) => {
    const text = said.get(day) ?? say(day);
    said.set(day, text);
    return text;
  };
}

/**
 * Returns a function that tells whether a task fits a day, why, and how well. Ages are as of today, whatever day is
 * planned.
 */
function suggestionFor(day: DayKey, today: DayKey): (task: Task) => Suggestion | undefined {
  const firstAhead = day < today ? today : day;
  const firstNew = addDays(day, -newDays);
  const lastDeadline = addDays(day, deadlineDays);
  const dayWord = dayWordInText(day);
  const whyLeft = cachedByDay((date) => leftOverText(date, today));
  const whyUndated = cachedByDay((made) =>
    made >= today ? 'New · no date' : `No date · ${ageWords(daysBetween(made, today))}`,
  );
  return (task) => {
    const { scheduledFor, deadline, createdAt } = task;
    if (scheduledFor && scheduledFor < firstAhead) {
      return { why: whyLeft(scheduledFor), level: levels.left, date: scheduledFor };
    }
    if (deadline && deadline >= day && deadline <= lastDeadline) {
      const why = `Due ${deadline === day ? dayWord : dayNameShort(deadline)}`;
      return { why, level: levels.due, date: deadline };
    }
    const isHigh = impactOf(task) === 'high';
    if (scheduledFor && !isHigh) return undefined;
    const date = createdAt ? dateKeyOf(createdAt) : day;
    if (isHigh) return { why: 'High impact', level: levels.high, date };
    return { why: whyUndated(date), level: date >= firstNew ? levels.recent : levels.old, date };
  };
}

const offersFor = derivedInOrder((plan, day: DayKey, choices: OfferChoices) => {
  const today = todayKey();
  const suggestionOf = suggestionFor(day, today);
  const isOnToday = shownInPlaces(plan, 'today');
  const isAsked = isAskedAbout(plan);
  const offerOf = (task: Task): Suggestion | undefined => {
    const { scheduledFor, reviewOff } = task;
    if (reviewOff) {
      if (!choices.someday || !isOnToday(task)) return undefined;
      return { why: 'Someday', level: levels.someday, date: '' };
    }
    if (scheduledFor && scheduledFor < today) {
      return choices.overdue && isOnToday(task) ? suggestionOf(task) : undefined;
    }
    if (!(scheduledFor ? choices.suggested : choices.noDate)) return undefined;
    const suggestion = suggestionOf(task);
    return suggestion && isAsked(task) ? suggestion : undefined;
  };
  return {
    entryOf: (task: Task): Offer | undefined => {
      if (task.status !== 'open' || task.scheduledFor === day) return undefined;
      const offer = offerOf(task);
      if (!offer || !passesPlanView(plan, choices, task)) return undefined;
      const { why, level, date } = offer;
      const isOverdue = level === levels.left && date < today;
      return { task, kind: isOverdue ? 'overdue' : 'suggested', why, level, date };
    },
    compare: compareOffers,
    keysOf: ({ kind }: Offer) => [kind],
  };
});

/** Whether a planner lists a task among the planned ones. People can choose to see only some lists and pillars. */
export function isListedAsPlanned(plan: PlanDocument, config: PlanViewConfig, task: Task): boolean {
  return config.todayShows === 'all' || passesPlanView(plan, config, task);
}

/** The tasks of a day, and those that could be added to it, by the settings of a planner. */
export function dayPlanOf(plan: PlanDocument, config: PlanViewConfig, day: DayKey): DayPlan {
  const { on: _on, span: _span, todayShows: _todayShows, ...choices } = config;
  const onDay = tasksOfDay(plan, day).filter((task) => isListedAsPlanned(plan, config, task));
  const { groups } = offersFor(plan, plan.tasks, day, choices);
  return { day: onDay, overdue: groups.get('overdue') ?? [], suggested: groups.get('suggested') ?? [] };
}
