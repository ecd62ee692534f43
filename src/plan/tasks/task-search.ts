import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { searchForm } from '#foundation/text-match.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { matchSearchFilters, type SearchFilters } from '#plan/search/filter-tokens.ts';
import { isGhosting, isWaiting } from './task-queries.ts';

/** A section of the page with all tasks. */
export interface TaskSection {
  id: 'inbox' | 'ghosted' | 'waiting' | 'sitting' | 'rest';
  title: string;
  note?: string;
  /** Tasks should not stay in this section for long. */
  warns?: boolean;
  tasks: Task[];
}

const sittingDays = 14;

/** Divides tasks into sections; each task goes into the first section it fits. */
export function taskSections(
  plan: PlanDocument,
  tasks: readonly Task[],
  day: DayKey = todayKey(),
): TaskSection[] {
  const inbox = plan.lists.find(({ isInbox }) => isInbox);
  const lastSitting = addDays(day, -sittingDays);
  const sections: readonly (TaskSection & { holds: (task: Task) => boolean })[] = [
    {
      id: 'inbox',
      title: inbox?.name ?? 'Inbox',
      warns: true,
      tasks: [],
      holds: ({ listId }) => recordById(plan.lists, listId)?.isInbox === true,
    },
    {
      id: 'ghosted',
      title: 'No reply',
      note: 'gone quiet',
      warns: true,
      tasks: [],
      holds: (task) => isGhosting(task, day),
    },
    { id: 'waiting', title: 'Waiting on someone', tasks: [], holds: isWaiting },
    {
      id: 'sitting',
      title: 'Sitting',
      note: 'open two weeks or more',
      warns: true,
      tasks: [],
      holds: ({ createdAt }) => dateKeyOf(createdAt) <= lastSitting,
    },
    { id: 'rest', title: 'The rest', tasks: [], holds: () => true },
  ];
  for (const task of tasks) sections.find(({ holds }) => holds(task))?.tasks.push(task);
  return sections.filter((section) => section.tasks.length > 0).map(({ holds, ...section }) => section);
}

/** The tasks that match a search: by its text in their title, and by its filters. */
export function tasksMatching(
  plan: PlanDocument,
  tasks: readonly Task[],
  filters: SearchFilters,
  day: DayKey = todayKey(),
): Task[] {
  const text = searchForm(filters.text.trim());
  return tasks.filter(
    (task) =>
      (!text || searchForm(task.title).includes(text)) && matchSearchFilters(plan, task, filters, day),
  );
}
