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

/** A task that is offered for a day, and why. */
export interface OfferedTask {
  readonly task: Task;
  readonly why: string;
}

/** What a day holds, and what could be put on it. */
export interface DayPlan {
  readonly day: readonly Task[];
  /** What was left on days that have passed, the last of them first. */
  readonly overdue: readonly OfferedTask[];
  /** The most fitting first. */
  readonly suggested: readonly OfferedTask[];
}

/** For how many days an undated task counts as new. */
export const newDays = 7;
/** How many days ahead a deadline brings its task forward. */
const deadlineDays = 3;

// From how many days on an age is told in a unit, the largest first, and how many days that has.
const ageUnits: readonly (readonly [from: number, days: number, unit: string])[] = [
  [365, 365, 'year'],
  [60, 30, 'month'],
  [14, 7, 'week'],
];

/** How long something has lain, in words: 13 days, 2 weeks, 2 months, 1 year. */
export function ageWords(days: number): string {
  const [, length, unit] = ageUnits.find(([from]) => days >= from) ?? [0, 1, 'day'];
  return plural(Math.round(days / length), unit);
}

/** Tells about which tasks the person may be asked: those that neither the tasks nor Clean up leave out. */
export const isAskedAbout = (plan: PlanDocument): ((task: Task) => boolean) =>
  shownInPlaces(plan, 'tasks', 'cleanup');

/** From which day a task would be taken. */
function leftWhy(scheduledFor: DayKey, today: DayKey): string {
  const days = daysBetween(scheduledFor, today);
  if (days > 1) return `Overdue · ${days} days`;
  if (days === 1) return 'From yesterday';
  return days === 0 ? 'From today' : `From ${dayNameShort(scheduledFor)}`;
}

/** What of a planner's choices counts for what it offers: planners that differ in the rest share it. */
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

/** How well a task fits, the best first: what is left comes before deadlines, and so on. */
const levels = { left: 1, due: 2, high: 3, recent: 4, old: 5, someday: 6 } as const;

/** A task as it is offered. */
interface Offer extends OfferedTask {
  readonly kind: 'overdue' | 'suggested';
  readonly level: number;
  /** Within a level the latest day comes first; of deadlines, the next. */
  readonly date: DayKey;
}

type Suggestion = Pick<Offer, 'why' | 'level' | 'date'>;

function compareOffers(a: Offer, b: Offer): number {
  if (a.level !== b.level) return a.level - b.level;
  return a.level === levels.due ? compareKeys(a.date, b.date) : compareKeys(b.date, a.date);
}

/** Says something of each day once: many tasks share theirs. */
function saidOnce(say: (day: DayKey) => string): (day: DayKey) => string {
  const said = new Map<DayKey, string>();
  return (day) => {
    const text = said.get(day) ?? say(day);
    said.set(day, text);
    return text;
  };
}

/** Tells why a task would fit a day, if it does, and how well. Ages are told as of today, whatever day is planned. */
function suggestionFor(day: DayKey, today: DayKey): (task: Task) => Suggestion | undefined {
  const firstAhead = day < today ? today : day;
  const firstNew = addDays(day, -newDays);
  const lastDeadline = addDays(day, deadlineDays);
  const whyLeft = saidOnce((date) => leftWhy(date, today));
  const whyUndated = saidOnce((made) =>
    made >= today ? 'New · no date' : `No date · ${ageWords(daysBetween(made, today))}`,
  );
  return (task) => {
    const { scheduledFor, deadline, createdAt } = task;
    if (scheduledFor && scheduledFor < firstAhead) {
      return { why: whyLeft(scheduledFor), level: levels.left, date: scheduledFor };
    }
    if (deadline && deadline >= day && deadline <= lastDeadline) {
      const why = `Due ${deadline === today ? 'today' : dayNameShort(deadline)}`;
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

/** What a day holds and what could be put on it, as a planner chooses its tasks. */
export function dayPlanOf(plan: PlanDocument, config: PlanViewConfig, day: DayKey): DayPlan {
  const { on: _on, span: _span, todayShows, ...choices } = config;
  const onDay = tasksOfDay(plan, day).filter(
    (task) => todayShows === 'all' || passesPlanView(plan, choices, task),
  );
  const { groups } = offersFor(plan, plan.tasks, day, choices);
  return { day: onDay, overdue: groups.get('overdue') ?? [], suggested: groups.get('suggested') ?? [] };
}
