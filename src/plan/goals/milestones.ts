import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, daysBetween } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { withUnit } from '#foundation/text.ts';
import type { Goal, GoalMilestone, QuantityMeasure } from '#plan/document/goal-types.ts';
import { isPast, withoutDust } from './goal-measures.ts';

/** One mark between the start and the target of a number measure. */
export interface MeasureMilestone {
  /** Rounded to one decimal. */
  value: number;
  label: string;
  reached: boolean;
}

/** A milestone as it is shown. */
export interface MilestoneState extends GoalMilestone {
  reached: boolean;
  /** Calculated from the measure, because the goal has no milestones of its own. */
  auto: boolean;
  pinned: boolean;
}

/** One date of a goal on a calendar. */
export interface GoalDateMark {
  day: DayKey;
  goal: Goal;
  title: string;
  kind: 'goal' | 'milestone';
  reached: boolean;
  pinned: boolean;
}

// Keeps a step that is far too small from making endless marks.
const mostMarks = 1000;

/** Where the marks of a measure lie, from its start on and never past its target. */
function markPositions({ start, target, milestoneStep }: QuantityMeasure): number[] {
  const distance = Math.abs(target - start);
  const step = milestoneStep ?? distance / 5;
  const count = Math.round(distance / step);
  if (!(step > 0) || !(count <= mostMarks)) return [];
  const direction = Math.sign(target - start);
  return Array.from({ length: count }, (_, index) =>
    withoutDust(start + direction * step * (index + 1)),
  ).filter((position) => isPast(target, position, { start, target }));
}

/** A number rounded to one decimal. */
export const oneDecimal = (value: number) => Math.round(value * 10) / 10;

function markLabel(measure: QuantityMeasure, position: number): string {
  return withUnit(oneDecimal(position), measure.unit);
}

/** The evenly spaced marks between the start and the target of a number measure, including the target. */
export function measureMilestones({ measure }: Pick<Goal, 'measure'>): MeasureMilestone[] {
  if (measure.kind !== 'quantity') return [];
  return markPositions(measure).map((position) => ({
    value: oneDecimal(position),
    label: markLabel(measure, position),
    reached: isPast(measure.current, position, measure),
  }));
}

/** The milestones of a goal that has none of its own: the marks before its target, with evenly spaced dates. */
export function autoMilestones(goal: Goal): GoalMilestone[] {
  const { measure, targetDate } = goal;
  if (measure.kind !== 'quantity') return [];
  const before = markPositions(measure).filter(
    (position) =>
      !isPast(position, measure.target, measure) && !isPast(oneDecimal(position), measure.target, measure),
  );
  const created = goal.createdAt ? dateKeyOf(goal.createdAt) : null;
  const days = created && targetDate ? daysBetween(created, targetDate) : 0;
  return before.map((position, index) => ({
    id: `auto-${index + 1}`,
    title: markLabel(measure, position),
    date:
      created && days > 0 ? addDays(created, Math.round((days * (index + 1)) / (before.length + 1))) : null,
    value: oneDecimal(position),
    done: false,
  }));
}

/** Whether the measure of a goal has reached a value. */
export function measureReachesValue({ measure }: Pick<Goal, 'measure'>, value: number): boolean {
  return measure.kind === 'quantity' && isPast(measure.current, value, measure);
}

/** The milestones of a goal as they are shown: its own, else the automatic ones. */
export function milestonesOf(goal: Goal): MilestoneState[] {
  return (goal.milestones ?? autoMilestones(goal)).map((milestone) => ({
    ...milestone,
    reached:
      goal.measure.kind === 'quantity' && typeof milestone.value === 'number'
        ? measureReachesValue(goal, milestone.value)
        : milestone.done,
    auto: !goal.milestones,
    pinned: goal.pinnedMilestones?.includes(milestone.id) ?? false,
  }));
}

/** Copies of a goal's milestones to change: automatic ones become its own and keep their ids, so pins stay. */
export function copyMilestonesOf(goal: Goal): GoalMilestone[] {
  return (goal.milestones ?? autoMilestones(goal)).map((milestone) => ({ ...milestone }));
}

/** What to reach next: the pinned milestone, else the earliest dated one, else the first. */
export function nextMilestone(goal: Goal): MilestoneState | null {
  const ahead = milestonesOf(goal).filter(({ reached }) => !reached);
  const dated = ahead.filter(({ date }) => date).sort((a, b) => compareKeys(a.date ?? '', b.date ?? ''));
  return ahead.find(({ pinned }) => pinned) ?? dated[0] ?? ahead[0] ?? null;
}

/** The target dates and milestones of goals between two days, both included. */
export function goalDatesInRange(goals: readonly Goal[], first: DayKey, last: DayKey): GoalDateMark[] {
  const inRange = (day: DayKey | null | undefined): day is DayKey => !!day && day >= first && day <= last;
  const marks: GoalDateMark[] = [];
  for (const goal of goals) {
    if (goal.archivedAt) continue;
    if (inRange(goal.targetDate)) {
      marks.push({
        day: goal.targetDate,
        goal,
        title: goal.title,
        kind: 'goal',
        reached: false,
        pinned: false,
      });
    }
    for (const { date, title, reached, pinned } of milestonesOf(goal)) {
      if (inRange(date)) marks.push({ day: date, goal, title, kind: 'milestone', reached, pinned });
    }
  }
  const rank = (mark: GoalDateMark) => (mark.pinned ? 0 : mark.kind === 'goal' ? 1 : 2);
  return marks.sort((a, b) => compareKeys(a.day, b.day) || rank(a) - rank(b));
}
