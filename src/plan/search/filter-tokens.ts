import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalsToFindTask } from '#plan/goals/goal-queries.ts';
import { pillarsOfTask } from '#plan/goals/pillars.ts';
import { hasTag } from '#plan/tasks/tag-paths.ts';
import { isGhosting, isWaiting, taskKind } from '#plan/tasks/task-queries.ts';
import { type ItemDestination, matchDestination } from '#plan/typing/destinations.ts';

/** A state that a task can be searched by, as in "is:today". */
export interface SearchState {
  name: string;
  hint: string;
  test(plan: PlanDocument, task: Task, day: DayKey): boolean;
}

/** A place that a query names. The other fields are null when the typed name matches nothing. */
export interface FilterPlace {
  raw: string;
  kind: ItemDestination['kind'] | null;
  id: string | null;
  name: string | null;
}

/** A query split into free text and filter tokens. */
export interface SearchFilters {
  /** The words that are not tokens. */
  text: string;
  /** Names of search states, in the order typed. */
  states: string[];
  where: FilterPlace[];
  /** Tags a task must carry. */
  tags: string[];
  /** Tokens that match nothing, as typed. */
  unknown: string[];
  /** Whether a state or a place was understood. */
  filtered: boolean;
}

/** What the word before the colon of a token asks for. */
export const searchPrefixes: ReadonlyMap<string, 'state' | 'place' | 'tag'> = new Map([
  ['is', 'state'],
  ['p', 'place'],
  ['pillar', 'place'],
  ['g', 'place'],
  ['goal', 'place'],
  ['in', 'place'],
  ['list', 'place'],
  ['tag', 'tag'],
  ['t', 'tag'],
]);

// The last day on which a task can have been created to count as sitting, and the days before and after it. These are
// kept, because a search tests thousands of tasks.
let sitting = { day: '', before: '', last: '', after: '' };

/** Whether a task was created ten days ago or earlier. */
function isSitting({ createdAt }: Task, day: DayKey): boolean {
  if (sitting.day !== day) {
    sitting = { day, before: addDays(day, -11), last: addDays(day, -10), after: addDays(day, -9) };
  }
  // No time zone is more than a day away from UTC, so for most tasks the stored text is enough to decide.
  const made = createdAt.slice(0, 10);
  if (made < sitting.before || made > sitting.after) return made < sitting.before;
  return dateKeyOf(createdAt) <= sitting.last;
}

/**
 * The states that a task can be searched by. The beginning of a name stands for the first state that starts with it.
 */
export const searchStates: readonly SearchState[] = [
  { name: 'open', hint: 'not finished', test: (_plan, task) => task.status === 'open' },
  { name: 'done', hint: 'ticked off', test: (_plan, task) => task.status === 'done' },
  {
    name: 'gone',
    hint: 'set aside in an older version',
    test: (_plan, task) => task.status === 'released',
  },
  {
    name: 'action',
    hint: 'work you do — the only kind that costs hours',
    test: (_plan, task) => taskKind(task) === 'action',
  },
  { name: 'waiting', hint: 'blocked on somebody else', test: (_plan, task) => isWaiting(task) },
  { name: 'today', hint: 'on today', test: (_plan, task, day) => task.scheduledFor === day },
  {
    name: 'later',
    hint: 'on a day still ahead',
    test: (_plan, task, day) => !!task.scheduledFor && task.scheduledFor > day,
  },
  { name: 'unscheduled', hint: 'no date', test: (_plan, task) => !task.scheduledFor },
  {
    name: 'left',
    hint: 'was on a day that has gone',
    test: (_plan, task, day) =>
      task.status === 'open' && !!task.scheduledFor && task.scheduledFor < day && !isWaiting(task),
  },
  { name: 'shortlisted', hint: 'you chose it for today', test: (_plan, task) => task.shortlisted },
  {
    name: 'sitting',
    hint: 'open ten days or more',
    test: (_plan, task, day) => task.status === 'open' && isSitting(task, day),
  },
  {
    name: 'silent',
    hint: 'waiting, past its ghost window',
    test: (_plan, task, day) => isGhosting(task, day),
  },
  {
    name: 'inbox',
    hint: 'in the Inbox',
    test: (plan, task) => recordById(plan.lists, task.listId)?.isInbox === true,
  },
];

const stateByName = new Map(searchStates.map((state) => [state.name, state]));

function stateNamed(typed: string): string | undefined {
  const name = typed.toLowerCase();
  if (name === 'homeless') return 'inbox';
  return stateByName.has(name) ? name : searchStates.find((state) => state.name.startsWith(name))?.name;
}

/** Splits a typed query into free text and filter tokens such as "is:today" or "p:health". */
export function parseSearchFilters(plan: PlanDocument, text: string): SearchFilters {
  const filters: SearchFilters = { text: '', states: [], where: [], tags: [], unknown: [], filtered: false };
  const words: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const colon = word.indexOf(':');
    const value = word.slice(colon + 1);
    const asks = colon > 0 && value ? searchPrefixes.get(word.slice(0, colon).toLowerCase()) : undefined;
    if (!asks) {
      words.push(word);
      continue;
    }
    const understood =
      asks === 'state' ? addState(filters, value) : asks === 'place' && addPlace(plan, filters, value);
    if (understood) filters.filtered = true;
    else filters.unknown.push(word);
  }
  return { ...filters, text: words.join(' ') };
}

function addState(filters: SearchFilters, value: string): boolean {
  const name = stateNamed(value);
  if (name) filters.states.push(name);
  return name !== undefined;
}

function addPlace(plan: PlanDocument, filters: SearchFilters, raw: string): boolean {
  const found = matchDestination(plan, raw);
  const { kind, id, name } = found ?? { kind: null, id: null, name: null };
  if (!found || !filters.where.some((place) => place.kind === kind && place.id === id)) {
    filters.where.push({ raw, kind, id, name });
  }
  return found !== null;
}

function placeHolds(plan: PlanDocument, place: FilterPlace, task: Task): boolean {
  if (!place.id) return false;
  if (place.kind === 'list') return task.listId === place.id;
  return place.kind === 'pillar'
    ? pillarsOfTask(plan, task).includes(place.id)
    : goalsToFindTask(plan, task).includes(place.id);
}

/**
 * Whether a task passes the tokens of a query. No task does if one of them was not understood. The caller has to test
 * the free text.
 */
export function matchSearchFilters(
  plan: PlanDocument,
  task: Task,
  filters: SearchFilters,
  day: DayKey = todayKey(),
): boolean {
  return (
    filters.unknown.length === 0 &&
    filters.states.every((name) => stateByName.get(name)?.test(plan, task, day)) &&
    (filters.where.length === 0 || filters.where.some((place) => placeHolds(plan, place, task))) &&
    filters.tags.every((tag) => hasTag(task.tags, tag))
  );
}
