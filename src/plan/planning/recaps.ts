/*
 * Holds the texts of a review's sections and the recaps that a plan begins with, and tells which
 * recaps are due and when the next one comes, in words. The scope of a step ties it all together:
 * it picks the title, the blurb and the records to ask about. Whether a recap is due is left to
 * isRecapDue, so the list and the words agree.
 */
import { minutesNow, thisHour } from '#foundation/dates.ts';
import type { IdMaker } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Recap, RecapStep } from '#plan/document/review-types.ts';
import { isRecapDue } from './recap-due.ts';

/** The titles of a review's sections. The keys are the scopes of steps. */
export const reviewSectionTitles: Readonly<Record<string, string>> = {
  inbox: 'Uncategorized',
  today: 'Today',
  stalled: 'Sitting too long',
  waiting: 'Waiting on people',
  week: 'The week ahead',
  habits: 'Habits',
  projects: 'Projects',
  goals: 'Goals',
  pillars: 'Pillars',
  released: 'What you let go',
};

/** The question that each section of a review asks. The keys are the scopes of steps. */
export const reviewSectionBlurbs: Readonly<Record<string, string>> = {
  inbox: 'Give each of these a home, or delete it. This is the section that becomes a graveyard.',
  today: 'What actually happened, against what you meant to happen.',
  stalled: 'Each of these is quietly asking whether you really intend to do it.',
  waiting: 'Nothing here costs you hours. It costs you a nudge, or a shrug.',
  week: 'Does the week fit, and is it pointed at what you said mattered?',
  habits: 'Anything automatic enough to stop tracking?',
  projects: 'Is the work moving, and does it still deserve the hours?',
  goals: 'Has reality moved? And is this maintenance now rather than improvement?',
  pillars: 'The honest one. How satisfied are you, and what have you decided to do about it?',
  released: 'Look at what left. This is meant to feel like relief, not loss.',
};

/**
 * The limit is the number of records asked about in one run. With staleDays at null, a record is
 * asked about however recently it was looked at.
 */
type StepOutline = [scope: string, staleDays: number | null, limit: number];

/**
 * The place in this list becomes the order of the recap, and the place of a step its order within
 * it. The anchor is a weekday for a weekly recap, with 0 for Sunday, and a day of the month for a
 * quarterly one. Only a daily recap needs an hour.
 */
const recapOutlines: readonly (Pick<Recap, 'name' | 'cadence' | 'anchor' | 'hourOfDay'> & {
  steps: StepOutline[];
})[] = [
  {
    name: 'Daily close',
    cadence: 'daily',
    anchor: null,
    hourOfDay: 18,
    steps: [
      ['today', null, 12],
      ['inbox', null, 8],
    ],
  },
  {
    name: 'Weekly reset',
    cadence: 'weekly',
    anchor: 0,
    steps: [
      ['inbox', null, 15],
      ['stalled', 7, 10],
      ['waiting', 7, 10],
      ['week', null, 1],
      ['projects', 7, 8],
      ['habits', 21, 6],
      ['goals', 21, 3],
      ['pillars', 28, 2],
    ],
  },
  {
    name: 'Quarterly',
    cadence: 'quarterly',
    anchor: 1,
    steps: [
      ['pillars', 60, 12],
      ['goals', 60, 12],
    ],
  },
];

/** The recaps that a plan begins with. */
export function defaultRecaps(makeId: IdMaker): Recap[] {
  // The steps must come after the spread, since they replace the outline's tuples with full
  // records. With lastRunAt at null, the weekly and quarterly recaps are due at once, while the
  // daily one waits for 18:00.
  return recapOutlines.map((outline, order) => ({
    id: makeId('rc'),
    ...outline,
    enabled: true,
    steps: outline.steps.map(
      ([scope, staleDays, limit], place): RecapStep => ({
        id: makeId('rs'),
        scope,
        enabled: true,
        staleDays,
        limit,
        order: place,
      }),
    ),
    lastRunAt: null,
    order,
  }));
}

/** The recaps that are due now, in order. */
export function dueRecaps(plan: PlanDocument, now: Date = thisHour()): Recap[] {
  // The filter makes a new array, so sorting in place leaves the plan's own list as it is.
  return plan.recaps.filter((recap) => isRecapDue(recap, now)).sort((a, b) => a.order - b.order);
}

const nextTime: Readonly<Record<Recap['cadence'], string>> = {
  daily: 'tomorrow',
  weekly: 'next week',
  monthly: 'next month',
  quarterly: 'next quarter',
};

/** When a recap is next due, in words. */
export function recapDueText(recap: Recap, now: Date = thisHour()): string {
  // This has to come first. A daily recap that missed yesterday's hour is due even before today's,
  // and would otherwise be put off to this evening.
  if (isRecapDue(recap, now)) return 'due now';
  const hour = recap.hourOfDay ?? 0;
  // A daily recap that isn't due although its hour has passed comes round again tomorrow. Without
  // an hour it counts from midnight, so this line handles it at any time of day.
  if (recap.cadence !== 'daily' || minutesNow(now) >= hour * 60) return nextTime[recap.cadence];
  // An hour of 9 gives morning, 12 to 16 afternoon, and 17 or later evening.
  return hour < 12 ? 'this morning' : hour < 17 ? 'this afternoon' : 'this evening';
}
