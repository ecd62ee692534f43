import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalsToFindTask } from '#plan/goals/goal-queries.ts';
import { pillarsOfTask } from '#plan/goals/pillars.ts';
import { type ItemDestination, matchDestination, typedDestinations } from '#plan/typing/destinations.ts';
import {
  matchSearchFilters,
  parseSearchFilters,
  type SearchFilters,
  searchPrefixes,
  searchStates,
} from './filter-tokens.ts';

/** A filter token that could complete the query. */
export interface FilterSuggestion {
  /** The token as shown. */
  label: string;
  /** The whole query with the token in it. */
  insert: string;
  /** How many tasks the query would then find. */
  count: number;
  hint: string;
}

const placePrefix: Readonly<Record<ItemDestination['kind'], string>> = { pillar: 'p', goal: 'g', list: 'in' };

const lastWord = (text: string) => /\S*$/.exec(text)?.[0] ?? '';

const placeKey = ({ kind, id }: Pick<ItemDestination, 'kind' | 'id'>) => `${kind}:${id}`;

/**
 * Makes a function that tells how many tasks a query would find with a place added to it. Several places mean
 * "or".
 */
function countByPlace(plan: PlanDocument, tasks: readonly Task[], base: SearchFilters, day: DayKey) {
  const counts = new Map<string, number>();
  let everywhere = 0;
  for (const task of tasks) {
    if (base.where.length && matchSearchFilters(plan, task, base, day)) {
      everywhere += 1;
      continue;
    }
    const keys = [
      placeKey({ kind: 'list', id: task.listId }),
      ...pillarsOfTask(plan, task).map((id) => placeKey({ kind: 'pillar', id })),
      ...goalsToFindTask(plan, task).map((id) => placeKey({ kind: 'goal', id })),
    ];
    for (const key of new Set(keys)) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return (place: ItemDestination) => everywhere + (counts.get(placeKey(place)) ?? 0);
}

/** A word of its name that finds a place and no other, or else the whole name without spaces. */
function wordFor(plan: PlanDocument, { id, name }: ItemDestination): string | undefined {
  const words = name.toLowerCase().trim().split(/\s+/);
  return [...words, words.join('')].find((word) => matchDestination(plan, word)?.id === id);
}

/**
 * Tokens that the last word of a query could become, those that find the most tasks first. `find` searches as the query
 * will.
 */
export function suggestSearchFilters(
  plan: PlanDocument,
  text: string,
  find: (filters: SearchFilters) => readonly Task[],
  day: DayKey = todayKey(),
  limit = 8,
): FilterSuggestion[] {
  const typed = lastWord(text).toLowerCase();
  const colon = typed.indexOf(':');
  const asks = colon > 0 ? searchPrefixes.get(typed.slice(0, colon)) : undefined;
  if (colon > 0 ? !asks : !'is:pillar:goal:list:tag:'.includes(typed)) return [];
  const value = colon > 0 ? typed.slice(colon + 1) : '';

  const head = text.slice(0, text.length - typed.length);
  const base = parseSearchFilters(plan, head);
  // The rest of the query is searched once, not once for each suggestion.
  const tasks = find({ ...base, where: [] });

  const suggestions: FilterSuggestion[] = [];
  if (asks === 'place') {
    const countIn = countByPlace(plan, tasks, base, day);
    const places = typedDestinations(plan)
      .candidates.filter(({ lowered }) => lowered.includes(value))
      .map(({ destination }) => ({ destination, count: countIn(destination) }))
      .sort((one, other) => other.count - one.count);
    for (const { destination, count } of places) {
      if (suggestions.length === limit) break;
      const word = wordFor(plan, destination);
      if (!word) continue;
      const prefix = placePrefix[destination.kind];
      suggestions.push({
        label: `${prefix}:${destination.name}`,
        insert: `${head}${prefix}:${word}`,
        count,
        hint: `everything in ${destination.name}`,
      });
    }
  } else if (asks !== 'tag') {
    const placed = base.where.length
      ? tasks.filter((task) => matchSearchFilters(plan, task, base, day))
      : tasks;
    for (const { name, hint, test } of searchStates) {
      if (!name.startsWith(value)) continue;
      const count = placed.filter((task) => test(plan, task, day)).length;
      suggestions.push({ label: `is:${name}`, insert: `${head}is:${name}`, count, hint });
    }
  }
  return suggestions.sort((one, other) => other.count - one.count).slice(0, limit);
}

/** What the tokens of a query ask for, in words, or null if there is nothing to describe. */
export function describeSearchFilters(filters: SearchFilters): string | null {
  const places = filters.where.map(({ name }) => name).filter(Boolean);
  const parts = [
    ...filters.states,
    ...(places.length ? [`in ${places.join(' or ')}`] : []),
    ...filters.tags.map((tag) => `tagged ${tag}`),
  ];
  return parts.join(', ') || null;
}

/** Whether the last word of a query is a filter token, or could become one. */
export function isTypingFilterToken(text: string): boolean {
  const word = lastWord(text).toLowerCase();
  if (!word) return false;
  const colon = word.indexOf(':');
  if (colon > 0) return searchPrefixes.has(word.slice(0, colon));
  return [...searchPrefixes.keys()].some((prefix) => prefix.startsWith(word));
}
