import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDayLabel } from '#foundation/dates.ts';
import type { BeltBasis } from './belt-settings.ts';

/** How long a belt is. Places on it run from 0, the far end, to this, where the tasks arrive. */
export const beltLength = 14;

/** Tasks farther away than this have no date. A task that is dropped there loses its date. */
export const beltHazeEdge = 3.2;

const overduePlace = 13.5;
const undatedPlace = 1.4;

/** The places of some days, counted from today. The days between them are placed in proportion. */
const dayPlaces = [
  [0, 13],
  [1, 12],
  [3, 10.4],
  [7, 9.1],
  [14, 7.9],
  [30, 6.3],
  [60, 4.7],
  [120, 3.4],
] as const;
const [farthestDays, farthestPlace] = [120, 3.4];

const stretches = dayPlaces.slice(1).map((to, at) => ({ from: dayPlaces[at] ?? to, to }));

/** The place on the belt for something that is some days away, or that has no date. */
export function dayToBeltPosition(days: number | null): number {
  if (days === null) return undatedPlace;
  if (days < 0) return overduePlace;
  const stretch = stretches.find(({ to }) => days <= to[0]);
  if (!stretch) return farthestPlace;
  const { from, to } = stretch;
  return from[1] + ((days - from[0]) / (to[0] - from[0])) * (to[1] - from[1]);
}

/** How many days away a place on the belt is; null for the haze at its far end. */
export function beltPositionToDays(position: number): number | null {
  if (position < beltHazeEdge) return null;
  if (position >= dayPlaces[0][1]) return 0;
  const stretch = stretches.findLast(({ from, to }) => position >= to[1] && position <= from[1]);
  if (!stretch) return farthestDays;
  const { from, to } = stretch;
  return Math.round(from[0] + ((from[1] - position) / (from[1] - to[1])) * (to[0] - from[0]));
}

/** The marks along the belt. */
export const beltTicks: readonly { readonly days: number; readonly label: string }[] = [
  { days: 0, label: 'Today' },
  { days: 3, label: 'Next few days' },
  { days: 7, label: 'This week' },
  { days: 30, label: 'This month' },
  { days: 60, label: 'Next month' },
];

/** The place of the mark for tasks without a date. */
export const undatedTickPosition = 1.6;

/** The place of the mark for a number of days: just in front of the tasks that are so far away. */
export function beltTickPosition(days: number): number {
  return dayToBeltPosition(days) + 0.35;
}

/** The words for a task without a date. */
export function undatedWords(basis: BeltBasis): string {
  return basis === 'due' ? 'No deadline' : 'No date';
}

/** When something that is some days away is planned or due, in words. */
export function describeBeltDate(basis: BeltBasis, days: number | null, today: DayKey): string {
  if (days === null) return undatedWords(basis);
  const when = { 0: 'today', 1: 'tomorrow' }[days] ?? shortDayLabel(addDays(today, days));
  return `${basis === 'due' ? 'Due' : 'Planned'} ${when}`;
}
