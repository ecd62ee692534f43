import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, dayNameShort, daysBetween, todayKey } from '#foundation/dates.ts';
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
const newDays = 7;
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

/** Whether a task is on the boards and pillars from which a planner draws. */
function passesPlanView(
  plan: PlanDocument,
  { boards, boardIds = [], pillarIds = [] }: OfferChoices,
  task: Task,
): boolean {
  if (boards === 'pick' && !boardIds.includes(task.listId)) return false;
  return pillarIds.length === 0 || pillarIds.includes(resolveTaskPillar(plan, task) ?? '');
}

/** A task as it is offered; what has a smaller rank comes first. */
interface Offer extends OfferedTask {
  readonly rank: number;
  readonly kind: 'overdue' | 'suggested';
}

/** Has the later of two days come first within a level, or the earlier one. */
const rankOf = (level: number, day: DayKey, isEarlierFirst = false) =>
  level * 1e9 + Number(day.replaceAll('-', '')) * (isEarlierFirst ? 1 : -1);

/** Tells why a task would fit a day, if it does, and how well. Ages are told as of today, whatever day is planned. */
function suggestionFor(day: DayKey, today: DayKey): (task: Task) => Omit<Offer, 'kind' | 'task'> | undefined {
  const firstNew = addDays(day, -newDays);
  const lastDeadline = addDays(day, deadlineDays);
  return (task) => {
    const { scheduledFor, deadline, createdAt } = task;
    if (scheduledFor && scheduledFor < day) {
      return { why: leftWhy(scheduledFor, today), rank: rankOf(1, scheduledFor) };
    }
    if (deadline && deadline >= day && deadline <= lastDeadline) {
      const why = `Due ${deadline === today ? 'today' : dayNameShort(deadline)}`;
      return { why, rank: rankOf(2, deadline, true) };
    }
    const isHigh = impactOf(task) === 'high';
    if (scheduledFor && !isHigh) return undefined;
    const made = createdAt ? dateKeyOf(createdAt) : day;
    if (isHigh) return { why: 'High impact', rank: rankOf(3, made) };
    const why = made >= today ? 'New · no date' : `No date · ${ageWords(daysBetween(made, today))}`;
    return { why, rank: rankOf(made >= firstNew ? 4 : 5, made) };
  };
}

/** What of a planner's choices counts for what it offers: planners that differ in the rest share it. */
type OfferChoices = Omit<PlanViewConfig, 'on' | 'span' | 'todayShows'>;

const offersFor = derivedInOrder((plan, day: DayKey, config: OfferChoices) => {
  const today = todayKey();
  const suggestionOf = suggestionFor(day, today);
  const isOnToday = shownInPlaces(plan, 'today');
  const isAsked = isAskedAbout(plan);
  const offerOf = (task: Task): Omit<Offer, 'task'> | undefined => {
    const { scheduledFor, reviewOff } = task;
    if (reviewOff) {
      if (!config.someday || !isOnToday(task)) return undefined;
      return { kind: 'suggested', why: 'Someday', rank: Number.MAX_SAFE_INTEGER };
    }
    if (scheduledFor && scheduledFor < today) {
      if (!config.overdue || !isOnToday(task)) return undefined;
      return { kind: 'overdue', why: leftWhy(scheduledFor, today), rank: rankOf(0, scheduledFor) };
    }
    if (!(scheduledFor ? config.suggested : config.noDate)) return undefined;
    const suggestion = suggestionOf(task);
    return suggestion && isAsked(task) ? { kind: 'suggested', ...suggestion } : undefined;
  };
  return {
    entryOf: (task: Task): Offer | undefined => {
      if (task.status !== 'open' || task.scheduledFor === day) return undefined;
      const offer = offerOf(task);
      return offer && passesPlanView(plan, config, task) ? { task, ...offer } : undefined;
    },
    compare: (a: Offer, b: Offer) => a.rank - b.rank,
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
