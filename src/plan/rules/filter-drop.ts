/*
 * Works out which changes to a task would make it fit a filtered column, or gives a sentence that
 * says why a drop can't do it. The filter is checked step by step, and the first reason to refuse
 * ends the work, even if some settings were already collected. Each part that can be set adds a
 * patch and its words; at the end the patches merge into one move and the words become its label.
 * The plan is only read, to find names for the label.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekStart } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { TaskStatus } from '#plan/document/task-types.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';

/** What dropping a task on a filtered column does to make it fit, or why nothing can. */
export type FilterDropMove = { move: TaskMove; why?: undefined } | { move: null; why: string };

/** One thing that a drop sets, and the words for it. */
interface Setting {
  patch: Partial<TaskMove>;
  says: string;
}

type Settable = 'pillars' | 'goals' | 'lists' | 'tags' | 'statuses';

/**
 * Statuses outside this table are set as 'open' and worded as "reopen it". Patch and words both
 * depend on the table, so a new status needs its entry here.
 */
const statusWords: Readonly<Record<string, string>> = { done: 'mark it done', released: 'let it go' };

/** The filters that one value can be set for, each by a drop. */
const settable: Readonly<Record<Settable, (plan: PlanDocument, value: string) => Setting>> = {
  // An id without a record still goes into the patch; only the words fall back to "that pillar".
  // Goals and lists work alike.
  pillars: (plan, pillarId) => ({
    patch: { pillarId },
    says: `file it under ${pillarById(plan, pillarId)?.name ?? 'that pillar'}`,
  }),
  goals: (plan, goalId) => ({
    patch: { goalId },
    says: `attach it to ${recordById(plan.goals, goalId)?.title ?? 'that goal'}`,
  }),
  lists: (plan, listId) => ({
    patch: { listId },
    says: `move it to ${recordById(plan.lists, listId)?.name ?? 'that list'}`,
  }),
  // The parameter's name is also the key in the patch, so renaming it changes the move.
  tags: (_plan, addTag) => ({ patch: { addTag }, says: `tag it #${addTag}` }),
  statuses: (_plan, status) => ({
    patch: { status: status in statusWords ? (status as TaskStatus) : 'open' },
    says: statusWords[status] ?? 'reopen it',
  }),
};

/** The filters that no drop can satisfy, by what they are called. */
const unsettable = [
  ['kinds', 'kind'],
  ['contexts', 'context'],
  ['roles', 'role'],
  ['quadrants', 'quadrant'],
  ['sizes', 'size'],
  ['projects', 'project'],
  ['repeating', 'repeat'],
  ['fromCoach', 'origin'],
] as const;

/**
 * Due values without a case give undefined, which the caller turns into no setting.
 */
function settingOfDue(due: TaskLens['due'], today: DayKey): Setting | undefined {
  switch (due) {
    case 'today':
      return { patch: { scheduledFor: today }, says: 'schedule it for today' };
    case 'tomorrow':
      return { patch: { scheduledFor: addDays(today, 1) }, says: 'schedule it for tomorrow' };
    case 'undated':
      return { patch: { scheduledFor: null }, says: 'take the date off' };
    case 'week':
      // Today lies in the week that begins at `weekStart(today)`, so the date and the week in the
      // patch agree.
      return {
        patch: { scheduledFor: today, keepInWeek: weekStart(today) },
        says: 'move it into this week',
      };
    default:
      return undefined;
  }
}

const refuse = (why: string): FilterDropMove => ({ move: null, why });

/** What a drop of a task into a column would change, where a filter says what the column holds. */
export function filterDropMove(
  plan: PlanDocument,
  filter: TaskLens | null | undefined,
  today: DayKey = todayKey(),
): FilterDropMove {
  if (!filter) return refuse('This column is not filtered, so there is nothing to set.');
  if (filter.except?.length) {
    return refuse(
      'This column is defined by what it excludes, so there is no single change that would move a task into it.',
    );
  }
  // Text of nothing but spaces doesn't count as a filter.
  if (filter.text?.trim()) {
    return refuse('This column filters on words, and moving a task here would mean rewriting its title.');
  }

  const settings: Setting[] = [];
  // The order of keys in `settable` is the order of the phrases in the label.
  for (const facet of Object.keys(settable) as Settable[]) {
    // A missing or empty list leaves `value` undefined and sets nothing, one value becomes a
    // setting, and a second one refuses the drop.
    const [value, ...others] = filter[facet] ?? [];
    if (others.length) {
      return refuse(`This column allows several ${facet}, so there is no single one to move a task into.`);
    }
    if (value !== undefined) settings.push(settable[facet](plan, value));
  }
  const { shortlisted, due } = filter;
  // False is a filter too: it takes the task off the shortlist. Only undefined means that the
  // column doesn't care.
  if (shortlisted !== undefined) {
    settings.push({
      patch: { shortlisted },
      says: shortlisted ? 'put it on today’s shortlist' : 'take it off the shortlist',
    });
  }
  if (due === 'overdue') {
    return refuse(
      'Nothing can be moved *into* being overdue — that is something that happens, not something you set.',
    );
  }
  settings.push(...[settingOfDue(due, today) ?? []].flat());

  // An empty list doesn't block, but a flag does even when it is false, as `repeating: false` also
  // filters.
  const blocking = unsettable.find(([facet]) => {
    const value = filter[facet];
    return Array.isArray(value) ? value.length > 0 : value !== undefined;
  });
  if (blocking) {
    return refuse(`This column filters by ${blocking[1]}, which is not something a drag can set.`);
  }
  if (!settings.length) return refuse('Nothing about this column can be set by dropping a task on it.');
  // With the one tag "home" and due tomorrow, the label is "tag it #home, and schedule it for
  // tomorrow".
  const label = settings.map(({ says }) => says).join(', and ');
  // Each setting writes keys of its own, so no patch overwrites another or the label. Keep that so
  // when adding one, since the later patch would win.
  return { move: Object.assign({ label }, ...settings.map(({ patch }) => patch)) };
}
