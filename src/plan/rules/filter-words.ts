/*
 * Puts a filter into one line of words, with names looked up in the plan. Each facet becomes a
 * phrase or an empty text; empty ones drop out, and excluded facets get a "not" in front. The
 * flags and the search text follow without that step, and everything is joined by commas.
 */
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { type FilterFacet, sizeBuckets } from './task-filter.ts';

/** The due values of a lens in words. */
export const dueWords: Readonly<Record<string, string>> = {
  today: 'on today',
  tomorrow: 'on tomorrow',
  next7: 'in the next 7 days',
  week: 'this week',
  month: 'this month',
  overdue: 'before today',
  todayOrBefore: 'today or before',
  afterToday: 'after today',
  nextWeek: 'next week',
  undated: 'with no date',
  dated: 'with a day',
};

/**
 * A range may be open at either end: only a `from` of 2026-04-16 reads "between 2026-04-16 and
 * any". A name without words in the table is shown as it is.
 */
function describeDue(due: TaskLens['due']): string {
  if (!due || due === 'any') return '';
  if (typeof due === 'string') return dueWords[due] ?? due;
  return `between ${due.from || 'any'} and ${due.to || 'any'}`;
}

/**
 * An id without a name becomes "?" instead of vanishing, so two pillars of which one is gone read
 * "Health or ?".
 */
function either(
  ids: readonly string[] | undefined,
  nameOf = (id: string) => id as string | undefined,
): string {
  return (ids ?? []).map((id) => nameOf(id) ?? '?').join(' or ');
}

/** A phrase with words around it, or an empty text if there is no phrase. */
function around(before: string, phrase: string, after = ''): string {
  return phrase && before + phrase + after;
}

function flag(value: boolean | undefined, yes: string, no: string): string {
  if (value === undefined || value === null) return '';
  return value ? yes : no;
}

/** What a lens lets through, in words. */
export function describeFilter(plan: PlanDocument, lens: TaskLens): string {
  // Kept apart to compare the joined text: "open" alone goes unsaid, while "open or done" is told.
  const statuses = either(lens.statuses);
  const text = lens.text?.trim() ?? '';
  // Each phrase carries its facet, so that `except` can be matched against it below.
  const phrases: [FilterFacet, string][] = [
    [
      'pillars',
      around(
        'in ',
        either(lens.pillars, (id) => recordById(plan.pillars, id)?.name),
      ),
    ],
    [
      'goals',
      around(
        'for ',
        either(lens.goals, (id) => recordById(plan.goals, id)?.title),
      ),
    ],
    [
      'projects',
      around(
        'in ',
        either(lens.projects, (id) => recordById(plan.projects, id)?.title),
      ),
    ],
    [
      'lists',
      around(
        'in ',
        either(lens.lists, (id) => recordById(plan.lists, id)?.name),
      ),
    ],
    ['tags', around('tagged ', (lens.tags ?? []).join(' and '))],
    ['due', describeDue(lens.due)],
    ['statuses', statuses === 'open' ? '' : statuses],
    ['kinds', either(lens.kinds)],
    ['contexts', either(lens.contexts)],
    ['roles', either(lens.roles)],
    ['priorities', around('', either(lens.priorities), ' impact')],
    ['quadrants', either(lens.quadrants)],
    ['sizes', either(lens.sizes, (id) => sizeBuckets.find((bucket) => bucket.id === id)?.label)],
  ];
  // Empty phrases must go before the "not" is added, or an excluded facet without values would
  // leave a bare "not ".
  const said = phrases
    .filter(([, phrase]) => phrase)
    .map(([facet, phrase]) => (lens.except?.includes(facet) ? `not ${phrase}` : phrase));
  said.push(
    flag(lens.shortlisted, 'on today', 'not on today'),
    flag(lens.repeating, 'repeating', 'one-off'),
    flag(lens.fromCoach, 'suggested by Assistant', 'yours'),
    around('matching "', text, '"'),
  );
  return said.filter(Boolean).join(', ') || 'Everything open';
}
