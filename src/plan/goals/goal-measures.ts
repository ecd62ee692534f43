import { dateKeyOf, todayKey } from '#foundation/dates.ts';
import { withUnit } from '#foundation/text.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';

type Measured = Pick<Goal, 'measure'>;

/** The ways to measure a goal, as they are offered. */
export const measureKinds: readonly {
  id: GoalMeasure['kind'];
  label: string;
  example: string;
  blurb: string;
}[] = [
  {
    id: 'quantity',
    label: 'A number to move',
    example: '232 lb → 180 lb',
    blurb:
      'Something you can read off: weight, miles, pounds saved. Works in either direction — put the bigger number in Target to go up, the smaller one to come down.',
  },
  {
    id: 'binary',
    label: 'Done or not done',
    example: 'Passed the exam',
    blurb:
      'All or nothing, where being 60% of the way there would not mean anything. The honest choice for most one-off achievements.',
  },
  {
    id: 'criteria',
    label: 'A list that must be true',
    example: 'Four things I could name',
    blurb:
      'For a goal you can describe but not count — what would have to be true for this to be real? You decide when it is, not the checkboxes.',
  },
  {
    id: 'state',
    label: 'A rating, 1 to 5',
    example: 'How I feel about it: 2 → 4',
    blurb:
      'For the goals that are about how something feels rather than what it counts. The same scale the pillars are rated on.',
  },
];

/** Where a number measure stands between its start and its target. */
export interface MeasureProgress {
  start: number;
  current: number;
  target: number;
  unit: string;
  /** 0 to 1. */
  pct: number;
  reached: boolean;
  /** It is a running sum. */
  total: boolean;
}

/** A rating as it is stored: a whole number from 1 to 5. */
export function heldRating(value: number): number {
  return Math.min(5, Math.max(1, Math.round(value)));
}

/** Where a number measure began, or none for the other kinds. */
export function measureStart(measure: GoalMeasure): number | undefined {
  return 'start' in measure ? measure.start : undefined;
}

/** Where a number measure stands now, or none for the other kinds. */
export function measureCurrent(measure: GoalMeasure): number | undefined {
  return 'current' in measure ? measure.current : undefined;
}

/** A number without the rounding errors that come from adding fractions: ten times 0.1 is 1. */
export function withoutDust(value: number): number {
  return Number(value.toPrecision(12));
}

/** Whether a value lies at or past a mark on the way from `start` to `target`, whichever way that leads. */
export function isPast(value: number, mark: number, way: { start: number; target: number }): boolean {
  const [here, there] = [withoutDust(value), withoutDust(mark)];
  return way.target < way.start ? here <= there : here >= there;
}

/**
 * Whether a measure has reached its target. Ticked criteria are not enough: the person says when the goal feels met.
 */
export function measureReached(measure: GoalMeasure): boolean {
  if (measure.kind === 'binary') return measure.done;
  if (measure.kind === 'criteria') return measure.feltMet === true;
  return measure.target !== measure.start && isPast(measure.current, measure.target, measure);
}

/**
 * Makes an achieved goal active again if it was achieved by mistake: its target was reached with the measure `before`,
 * and no longer is. A number only corrects another one on the day on which the goal was achieved; later it tells how
 * things went on. Returns whether it did.
 */
export function reopenAfterSlip(goal: Goal, before: GoalMeasure): boolean {
  if (goal.status !== 'achieved' || !measureReached(before) || measureReached(goal.measure)) return false;
  const achievedOn = dateKeyOf(goal.achievedAt ?? goal.updatedAt ?? '');
  if ('current' in goal.measure && achievedOn !== todayKey()) return false;
  goal.status = 'active';
  goal.achievedAt = null;
  return true;
}

/**
 * The measure of a goal that is no longer achieved: without the person's word that it is done, or feels true. Numbers
 * and ticked criteria stay.
 */
export function withoutVerdict(measure: GoalMeasure): GoalMeasure {
  if (measure.kind === 'binary') return { ...measure, done: false };
  return measure.kind === 'criteria' && measure.feltMet ? { ...measure, feltMet: null } : measure;
}

/** How far a goal has come, from 0 to 1. */
export function measureFraction({ measure }: Measured): number {
  if (measure.kind === 'binary' || measure.kind === 'criteria') return measureReached(measure) ? 1 : 0;
  const way = measure.target - measure.start;
  return way === 0 ? 0 : Math.min(1, Math.max(0, (measure.current - measure.start) / way));
}

/** The progress of a goal that is measured by a number, or null for the others. */
export function goalMeasureProgress(goal: Measured): MeasureProgress | null {
  const { measure } = goal;
  if (measure.kind === 'binary' || measure.kind === 'criteria') return null;
  const { start, current, target } = measure;
  return {
    start,
    current,
    target,
    unit: measure.kind === 'state' ? '/ 5' : measure.unit,
    pct: measureFraction(goal),
    reached: measureReached(measure),
    total: measure.kind === 'quantity' && measure.mode === 'total',
  };
}

/** Whether a goal is measured by a number, so that its pace can be told. */
export function hasNumberMeasure({ measure }: Measured): boolean {
  return measure.kind === 'quantity' || measure.kind === 'state';
}

/** A measured value as it is written: whole, or with one decimal. */
export function measureNumberText(value: number): string {
  return Math.abs(value % 1) < 0.01 ? String(Math.round(value)) : value.toFixed(1);
}

/** The measure of a goal in a few words. */
export function measureSummary({ measure }: Measured): string {
  switch (measure.kind) {
    case 'quantity': {
      const target = withUnit(withoutDust(measure.target), measure.unit);
      return `${withoutDust(measure.current)} → ${target} (from ${withoutDust(measure.start)})`;
    }
    case 'state':
      return `Feels ${measure.current} of 5, want ${measure.target}`;
    case 'criteria':
      return `${measure.criteria.filter(({ met }) => met).length} of ${measure.criteria.length} criteria met`;
    default:
      return '';
  }
}
