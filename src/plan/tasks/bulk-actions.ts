import { shortcutName } from '#foundation/key-names.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskKind } from './task-queries.ts';

export type BulkActionId = 'today' | 'soon' | 'unschedule' | 'shortlist' | 'done' | 'release';

/** What can be done to all picked tasks at once. */
export interface BulkAction {
  id: BulkActionId;
  label: string;
  hint: string;
  tone?: 'warn';
  /** The name of the undo step. */
  step: (count: number) => string;
}

/** The bulk actions in the order in which they are offered. */
export const bulkActions: readonly BulkAction[] = [
  {
    id: 'today',
    label: 'Today',
    hint: 'Put every one on today and on the shortlist.',
    step: (count) => `Put ${count} on today`,
  },
  {
    id: 'soon',
    label: 'In a couple of days',
    hint: 'Still yours, just not now — and far enough out that they are not back tomorrow.',
    step: (count) => `Moved ${count} out a couple of days`,
  },
  {
    id: 'unschedule',
    label: 'No date',
    hint: 'Take the day off them. They stop asking.',
    step: (count) => `Took the day off ${count}`,
  },
  {
    id: 'shortlist',
    label: 'Shortlist',
    hint: 'Add them to what today is actually for.',
    step: (count) => `Shortlisted ${count}`,
  },
  {
    id: 'done',
    label: 'Done',
    hint: 'Tick every one of them off.',
    step: (count) => `Marked ${count} done`,
  },
  {
    id: 'release',
    label: 'Delete',
    hint: `Gone. ${shortcutName('Z')} brings them back.`,
    tone: 'warn',
    step: (count) => `Deleted ${count}`,
  },
];

/** A summary of the selected tasks. */
export interface SelectionSummary {
  count: number;
  /** How many have a day, are on the short list, and are open. */
  scheduled: number;
  shortlisted: number;
  open: number;
  /** All kinds among them, sorted. */
  kinds: string[];
}

/** Sums up the tasks with these ids. Unknown ids are ignored. */
export function summarizeSelection(plan: PlanDocument, ids: readonly string[]): SelectionSummary {
  const tasks = ids.map((id) => recordById(plan.tasks, id)).filter((task) => task !== undefined);
  const count = (test: (task: Task) => unknown) => tasks.filter(test).length;
  return {
    count: tasks.length,
    scheduled: count((task) => task.scheduledFor),
    shortlisted: count((task) => task.shortlisted),
    open: count((task) => task.status === 'open'),
    kinds: [...new Set(tasks.map(taskKind))].sort(),
  };
}

/** Whether an action would change none of the tasks. */
export function bulkActionDead(plan: PlanDocument, ids: readonly string[], action: BulkActionId): boolean {
  const { count, scheduled, shortlisted, open } = summarizeSelection(plan, ids);
  if (count === 0) return true;
  if (action === 'unschedule') return scheduled === 0;
  if (action === 'shortlist') return shortlisted === count;
  return action === 'done' && open === 0;
}

/** What the person should know before an action, if anything. */
export function bulkActionNote(
  plan: PlanDocument,
  ids: readonly string[],
  action: BulkActionId,
): string | undefined {
  const { count, scheduled, shortlisted, open } = summarizeSelection(plan, ids);
  if (count === 0) return undefined;
  switch (action) {
    case 'unschedule':
      return scheduled
        ? `${scheduled} lose${scheduled === 1 ? 's' : ''} a day you had chosen`
        : 'none of these have a day';
    case 'release':
      return `${count} deleted. ${shortcutName('Z')} undoes it.`;
    case 'done':
      return open < count ? `${count - open} of these are already done` : undefined;
    case 'shortlist':
      return shortlisted === count ? 'all of these are already on the shortlist' : undefined;
    default:
      return undefined;
  }
}
