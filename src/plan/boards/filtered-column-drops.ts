import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekStart } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { TaskStatus } from '#plan/document/task-types.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { groupings } from './column-groupings.ts';

/** What a drop into a filtered column changes in a task, or why the task can't be dropped there. */
type FilterDropMove = { move: TaskMove; why?: undefined } | { move: null; why: string };

const statusWords: Readonly<Record<string, string>> = { done: 'mark it done', released: 'let it go' };

function statusDrop(status: string): TaskMove {
  const known = status in statusWords ? (status as TaskStatus) : 'open';
  return { label: statusWords[status] ?? 'reopen it', status: known };
}

/** The filters that a drop can satisfy by setting one value. */
const settable = {
  pillars: groupings.pillar.drop,
  goals: groupings.goal.drop,
  lists: groupings.list.drop,
  tags: groupings.tag.drop,
  statuses: statusDrop,
};

/** The filters that no drop can satisfy, each with its name. */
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

function dueDrop(due: TaskLens['due'], today: DayKey): TaskMove | undefined {
  switch (due) {
    case 'today':
      return { label: 'schedule it for today', scheduledFor: today };
    case 'tomorrow':
      return { label: 'schedule it for tomorrow', scheduledFor: addDays(today, 1) };
    case 'undated':
      return { label: 'take the date off', scheduledFor: null };
    case 'week':
      return { label: 'move it into this week', scheduledFor: today, keepInWeek: weekStart(today) };
    default:
      return undefined;
  }
}

const refuse = (why: string): FilterDropMove => ({ move: null, why });

/** What dropping a task into a filtered column changes, or why it can't be dropped there. */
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
  if (filter.text?.trim()) {
    return refuse('This column filters on words, and moving a task here would mean rewriting its title.');
  }

  const moves: (TaskMove | undefined)[] = [];
  for (const facet of Object.keys(settable) as (keyof typeof settable)[]) {
    const [value, ...others] = filter[facet] ?? [];
    if (others.length) {
      return refuse(`This column allows several ${facet}, so there is no single one to move a task into.`);
    }
    if (value !== undefined) moves.push(settable[facet](value, { plan, today }));
  }
  const { shortlisted, due } = filter;
  if (shortlisted !== undefined) {
    moves.push({
      label: shortlisted ? 'put it on today’s shortlist' : 'take it off the shortlist',
      shortlisted,
    });
  }
  if (due === 'overdue') {
    return refuse(
      'Nothing can be moved *into* being overdue — that is something that happens, not something you set.',
    );
  }
  moves.push(dueDrop(due, today));

  const blocking = unsettable.find(([facet]) => {
    const value = filter[facet];
    return Array.isArray(value) ? value.length > 0 : value !== undefined;
  });
  if (blocking) {
    return refuse(`This column filters by ${blocking[1]}, which is not something a drag can set.`);
  }
  const asked = moves.filter((move) => move !== undefined);
  if (!asked.length) return refuse('Nothing about this column can be set by dropping a task on it.');
  const label = asked.map((move) => move.label).join(', and ');
  return { move: Object.assign({}, ...asked, { label }) };
}
