import type { Goal, GoalHorizon } from '#plan/document/goal-types.ts';

/** A group of goals that are about as far away. */
export interface HorizonBand {
  id: string;
  name: string;
  /** The band holds horizons of fewer months than this. */
  below: number;
}

/** The bands of goals that have a horizon, the nearest first. */
export const horizonBands: readonly HorizonBand[] = [
  { id: 'h-lt1', name: 'Under 1 year', below: 12 },
  { id: 'h-1-3', name: '1–3 years', below: 36 },
  { id: 'h-3-5', name: '3–5 years', below: 60 },
  { id: 'h-5-10', name: '5–10 years', below: 120 },
  { id: 'h-10', name: '10+ years', below: Number.POSITIVE_INFINITY },
];

/** The band of goals that have no horizon. */
export const noHorizonBand: HorizonBand = {
  id: 'h-none',
  name: 'No horizon',
  below: Number.POSITIVE_INFINITY,
};

const longestHorizon = 1000;

/** Whether a stored value is a horizon that can be read. */
export function isValidHorizon(value: unknown): value is GoalHorizon {
  if (typeof value !== 'object' || value === null) return false;
  const { n, unit } = value as Partial<GoalHorizon>;
  return Number.isFinite(n) && Number(n) > 0 && (unit === 'months' || unit === 'years');
}

/** A horizon in months, or null without a valid one. */
export function horizonMonths(horizon: GoalHorizon | null | undefined): number | null {
  if (!isValidHorizon(horizon)) return null;
  return horizon.unit === 'years' ? horizon.n * 12 : horizon.n;
}

/** A horizon in words, or nothing without a valid one. */
export function horizonLabel(horizon: GoalHorizon | null | undefined): string {
  if (!isValidHorizon(horizon)) return '';
  const n = Math.round(horizon.n * 100) / 100;
  return `${n} ${n === 1 ? horizon.unit.slice(0, -1) : horizon.unit}`;
}

/** Reads a typed horizon. Anything other than a number above 0 gives null, which clears the horizon. */
export function parseHorizon(typed: string | number, unit: GoalHorizon['unit']): GoalHorizon | null {
  const n = Number(typed);
  return Number.isFinite(n) && n > 0 ? { n: Math.min(n, longestHorizon), unit } : null;
}

/** Sorts nearer goals first, and goals without a horizon last. */
export function compareHorizons(a: Pick<Goal, 'horizon'>, b: Pick<Goal, 'horizon'>): number {
  const [first, second] = [horizonMonths(a.horizon), horizonMonths(b.horizon)];
  if (first === null || second === null) return Number(first === null) - Number(second === null);
  return first - second;
}

/** The band of a horizon in months. */
export function horizonBandOf(months: number | null): HorizonBand {
  if (months === null) return noHorizonBand;
  return horizonBands.find(({ below }) => months < below) ?? noHorizonBand;
}
