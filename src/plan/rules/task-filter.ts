import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { searchForm } from '#foundation/text-match.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { DayRange, TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalsToFindTask } from '#plan/goals/goal-queries.ts';
import { pillarsOfTask, projectOfTask } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { matchSearchFilters, parseSearchFilters } from '#plan/search/filter-tokens.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { quadrantOf } from '#plan/tasks/quadrants.ts';
import { hasTag } from '#plan/tasks/tag-paths.ts';
import { taskKind, taskServes } from '#plan/tasks/task-queries.ts';
import { type DateWindow, dateWindow, isWithin } from './rule-dates.ts';
import { pillarsOfNote } from './rule-values.ts';

/** The facets by which a lens can narrow. */
export const filterFacets = [
  'pillars',
  'goals',
  'projects',
  'lists',
  'due',
  'statuses',
  'kinds',
  'contexts',
  'roles',
  'quadrants',
  'sizes',
  'shortlisted',
  'repeating',
  'fromCoach',
  'text',
  'tags',
  'priorities',
] as const;

/** A facet by which a lens can narrow. */
export type FilterFacet = (typeof filterFacets)[number];

const listFacets = [
  'pillars',
  'goals',
  'projects',
  'lists',
  'tags',
  'statuses',
  'kinds',
  'contexts',
  'roles',
  'quadrants',
  'sizes',
  'priorities',
] as const satisfies readonly FilterFacet[];

/** Sizes of tasks by their estimate; `upTo` is the largest number of minutes. */
export const sizeBuckets = [
  { id: 'quick', label: 'Under 15m', upTo: 15 },
  { id: 'short', label: '15m to 1h', upTo: 60 },
  { id: 'medium', label: '1h to 3h', upTo: 180 },
  { id: 'long', label: 'Over 3h', upTo: Number.POSITIVE_INFINITY },
] as const;

/** The size of an estimate in minutes; none counts as long. */
export function sizeOf(minutes: number | undefined): (typeof sizeBuckets)[number]['id'] {
  return sizeBuckets.find((bucket) => minutes !== undefined && minutes <= bucket.upTo)?.id ?? 'long';
}

function narrows(lens: TaskLens, facet: FilterFacet): boolean {
  const value = lens[facet];
  if (value === undefined || value === null) return false;
  if (Array.isArray(value)) return value.length > 0;
  if (typeof value === 'string') return value.trim() !== '' && !(facet === 'due' && value === 'any');
  return true;
}

/** Whether a lens narrows nothing. */
export function isEmptyFilter(lens: TaskLens | null | undefined): boolean {
  return !lens || !filterFacets.some((facet) => narrows(lens, facet));
}

/** A lens that applies both. If both set a facet that has a single value, the second wins. */
export function mergeFilters(
  first: TaskLens | null | undefined,
  second: TaskLens | null | undefined,
): TaskLens {
  if (!first || isEmptyFilter(first)) return structuredClone(second ?? {});
  const merged = structuredClone(first);
  if (!second || isEmptyFilter(second)) return merged;
  for (const facet of listFacets) {
    const wanted = second[facet];
    if (!wanted?.length) continue;
    const own = merged[facet];
    merged[facet] = own?.length ? own.filter((value) => wanted.includes(value)) : [...wanted];
  }
  if (second.due) merged.due = structuredClone(second.due);
  for (const flag of ['shortlisted', 'repeating', 'fromCoach'] as const) {
    const wanted = second[flag];
    if (wanted !== undefined) merged[flag] = wanted;
  }
  const text = [first.text, second.text].map((words) => words?.trim()).filter(Boolean);
  if (text.length > 0) merged.text = text.join(' ');
  const except = new Set([...(first.except ?? []), ...(second.except ?? [])]);
  if (except.size > 0) merged.except = [...except];
  return merged;
}

/** The result of a facet's test, inverted if the lens excludes the chosen values. */
export function applyExcept(lens: TaskLens, facet: FilterFacet, result: boolean): boolean {
  return lens.except?.includes(facet) ? !result : result;
}

// The names that the due values of a lens have in the rule language.
const ruleDates: Readonly<Record<string, string>> = {
  today: 'today',
  tomorrow: 'tomorrow',
  next7: 'next7',
  week: 'thisWeek',
  nextWeek: 'nextWeek',
  month: 'thisMonth',
  overdue: 'past',
};

function dueWindow(due: string | DayRange, today: DayKey): DateWindow | undefined {
  if (typeof due !== 'string') {
    return { ...(due.from ? { from: due.from } : {}), ...(due.to ? { to: due.to } : {}) };
  }
  if (due === 'dated') return {};
  if (due === 'todayOrBefore') return { to: today };
  if (due === 'afterToday') return { from: dateWindow('tomorrow', today).from ?? today };
  const date = ruleDates[due];
  return date ? dateWindow(date, today) : undefined;
}

type MaybeDay = DayKey | null | undefined;

function dueTest(due: string | DayRange | undefined, today: DayKey): (date: MaybeDay) => boolean {
  if (!due || due === 'any') return () => true;
  if (due === 'undated') return (date) => !date;
  const window = dueWindow(due, today);
  return (date) => !!date && !!window && isWithin(date, window);
}

/** Whether the day of an item fits what a lens wants. */
export function dueMatches(date: MaybeDay, due: string | DayRange | undefined, today: DayKey): boolean {
  return dueTest(due, today)(date);
}

type Test<Item> = (item: Item) => boolean;
type FacetTests<Item> = Partial<Record<FilterFacet, Test<Item>>>;

/** Combines the tests of the facets that the lens uses. */
function lensTest<Item>(lens: TaskLens, tests: FacetTests<Item>): Test<Item> {
  const asked: Test<Item>[] = [];
  for (const facet of filterFacets) {
    const test = tests[facet];
    if (!test || !narrows(lens, facet)) continue;
    asked.push((item) => applyExcept(lens, facet, test(item)));
  }
  return (item) => asked.every((test) => test(item));
}

/** Makes a test for whether a value is among those chosen for a facet. */
function among(chosen: readonly string[] | undefined): (value: string | null | undefined) => boolean {
  const values = new Set(chosen);
  return (value) => !!value && values.has(value);
}

function containsText(text: string | undefined, parts: readonly (string | null | undefined)[]): boolean {
  const all = parts.map((part) => part ?? '').join(' ');
  return searchForm(all).includes(searchForm((text ?? '').trim()));
}

function taskTextTest(plan: PlanDocument, text: string, day: DayKey): Test<Task> {
  const filters = parseSearchFilters(plan, text);
  return (task) =>
    matchSearchFilters(plan, task, filters, day) && containsText(filters.text, [task.title, task.note]);
}

/**
 * The tests for goals, projects and lists. When several of these are chosen, a task needs to be in only one of the
 * places.
 */
function placeTests(plan: PlanDocument, lens: TaskLens): { tests: FacetTests<Task>; inAny?: Test<Task> } {
  const [inGoals, inProjects, inLists] = [among(lens.goals), among(lens.projects), among(lens.lists)];
  const tests = {
    goals: (task: Task) => goalsToFindTask(plan, task).some(inGoals),
    projects: (task: Task) => inProjects(projectOfTask(plan, task)?.id),
    lists: (task: Task) => inLists(task.listId),
  };
  const asked = (['goals', 'projects', 'lists'] as const).filter((facet) => narrows(lens, facet));
  if (asked.length < 2 || asked.some((facet) => lens.except?.includes(facet))) return { tests };
  return { tests: {}, inAny: (task) => asked.some((facet) => tests[facet](task)) };
}

/** Turns a lens into a test for tasks. Make it once when there are many tasks to test. */
export function taskFilterTest(plan: PlanDocument, lens: TaskLens, day: DayKey = todayKey()): Test<Task> {
  const withStatus = lens.statuses?.length ? lens : { ...lens, statuses: ['open'] };
  const hasStatus = among(withStatus.statuses);
  const [inPillars, hasKind, hasContext] = [among(lens.pillars), among(lens.kinds), among(lens.contexts)];
  const [hasRole, inQuadrants, hasSize] = [among(lens.roles), among(lens.quadrants), among(lens.sizes)];
  const hasImpact = among(lens.priorities);
  const isDue = dueTest(lens.due, day);
  const places = placeTests(plan, lens);
  const passes = lensTest<Task>(withStatus, {
    ...places.tests,
    statuses: (task) => hasStatus(task.status),
    pillars: (task) => pillarsOfTask(plan, task).some(inPillars),
    tags: (task) => !!lens.tags?.every((tag) => hasTag(task.tags, tag)),
    priorities: (task) => hasImpact(impactOf(task)),
    due: (task) => isDue(task.scheduledFor),
    kinds: (task) => hasKind(taskKind(task)),
    contexts: (task) => hasContext(task.context),
    roles: (task) => hasRole(taskServes(plan, task)),
    quadrants: (task) => inQuadrants(quadrantOf(plan, task, day)),
    sizes: (task) => hasSize(sizeOf(task.estimateMin)),
    shortlisted: (task) => !!task.shortlisted === lens.shortlisted,
    repeating: (task) => !!task.repeat === lens.repeating,
    fromCoach: (task) => (task.createdBy === 'coach') === lens.fromCoach,
    text: taskTextTest(plan, lens.text ?? '', day),
  });
  return (task) => passes(task) && (places.inAny?.(task) ?? true);
}

/** The lens to use where done tasks are shown too, because a lens without a status lets only open tasks through. */
export function withDone(lens: TaskLens): TaskLens {
  return lens.statuses?.length ? lens : { ...lens, statuses: ['open', 'done'] };
}

/** Whether a task passes a lens. */
export function taskMatchesFilter(
  plan: PlanDocument,
  task: Task,
  lens: TaskLens,
  day: DayKey = todayKey(),
): boolean {
  return taskFilterTest(plan, lens, day)(task);
}

/** The facets of a lens that goals have. */
export const goalFacets: readonly FilterFacet[] = ['pillars', 'goals', 'due', 'fromCoach', 'text'];

/** Whether a goal passes those facets of a lens that goals have. */
export function goalMatchesFilter(
  _plan: PlanDocument,
  goal: Goal,
  lens: TaskLens,
  day: DayKey = todayKey(),
): boolean {
  return lensTest<Goal>(lens, {
    pillars: ({ pillarId }) => among(lens.pillars)(pillarId),
    goals: ({ id }) => among(lens.goals)(id),
    due: ({ targetDate }) => dueMatches(targetDate, lens.due, day),
    fromCoach: ({ createdBy }) => (createdBy === 'coach') === lens.fromCoach,
    text: ({ title, why, plan }) => containsText(lens.text, [title, why, plan]),
  })(goal);
}

/** Whether a project passes those facets of a lens that projects have. */
export function projectMatchesFilter(
  _plan: PlanDocument,
  project: Project,
  lens: TaskLens,
  day: DayKey = todayKey(),
): boolean {
  return lensTest<Project>(lens, {
    pillars: ({ pillarId }) => among(lens.pillars)(pillarId),
    goals: ({ goalId }) => among(lens.goals)(goalId),
    projects: ({ id }) => among(lens.projects)(id),
    due: ({ targetDate }) => dueMatches(targetDate, lens.due, day),
    text: ({ title, definitionOfDone, why }) => containsText(lens.text, [title, definitionOfDone, why]),
  })(project);
}

/** Whether a habit passes those facets of a lens that habits have. */
export function habitMatchesFilter(_plan: PlanDocument, habit: Habit, lens: TaskLens): boolean {
  return lensTest<Habit>(lens, {
    pillars: (item) => pillarIdsOf(item).some(among(lens.pillars)),
    goals: ({ goalId }) => among(lens.goals)(goalId),
    projects: ({ projectId }) => among(lens.projects)(projectId),
    text: ({ label }) => containsText(lens.text, [label]),
  })(habit);
}

/** Whether a note passes those facets of a lens that notes have. */
export function noteMatchesFilter(plan: PlanDocument, note: Note, lens: TaskLens): boolean {
  return lensTest<Note>(lens, {
    pillars: () => pillarsOfNote(plan, note).some(among(lens.pillars)),
    goals: ({ attachedToType, attachedToId }) => attachedToType === 'goal' && among(lens.goals)(attachedToId),
    text: ({ title, body }) => containsText(lens.text, [title, body]),
  })(note);
}
