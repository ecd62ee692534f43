import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDayLabel, todayKey } from '#foundation/dates.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { dayTimeOf } from '#plan/tasks/day-times.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { timeColumns } from './board-columns.ts';

/** What a drop on a column of a grouping by day changes, or null when the column refuses it. */
export function dueDropMove(columnId: string, day: DayKey = todayKey()): TaskMove | null {
  switch (columnId) {
    case 'today':
      return { label: 'Schedule it for today', scheduledFor: day };
    case 'week':
      return {
        label: 'Schedule it for tomorrow',
        scheduledFor: addDays(day, 1),
        keepFrom: addDays(day, 1),
        keepTo: addDays(day, 7),
      };
    case 'later': {
      const later = addDays(day, 30);
      return {
        label: `Schedule it for ${shortDayLabel(later)}`,
        scheduledFor: later,
        keepFrom: addDays(day, 8),
      };
    }
    case 'none':
    case '~none':
      return { label: 'Take the date off', scheduledFor: null };
    default:
      return null;
  }
}

/** What a drop on a column of a grouping by deadline changes, or null when the column refuses it. */
export function deadlineDropMove(columnId: string, day: DayKey = todayKey()): TaskMove | null {
  switch (columnId) {
    case 'today':
      return { label: 'Deadline today', deadline: day };
    case 'week':
      return {
        label: 'Deadline tomorrow',
        deadline: addDays(day, 1),
        keepDeadlineFrom: addDays(day, 1),
        keepDeadlineTo: addDays(day, 7),
      };
    case 'later':
      return {
        label: 'Deadline in 30 days',
        deadline: addDays(day, 30),
        keepDeadlineFrom: addDays(day, 8),
      };
    case 'none':
    case '~none':
      return { label: 'Take the deadline off', deadline: null };
    default:
      return null;
  }
}

function timeDropMove(columnId: string): TaskMove | null {
  const column = timeColumns.find(({ id }) => id === columnId);
  if (!column) return null;
  if (column.id === 'any') return { label: 'Take the time off', startTime: null };
  return { label: `Set it for the ${column.label.toLowerCase()}`, startTime: dayTimeOf(column.id) };
}

/** What a drop on a column of a grouping by time of day or impact changes, or null when the column refuses it. */
export function timeOrImpactDropMove(group: string, columnId: string): TaskMove | null {
  if (group === 'time') return timeDropMove(columnId);
  const level = group === 'impact' && impactLevels.find(({ id }) => id === columnId);
  return level ? { label: `Set impact to ${level.id}`, impact: level.id } : null;
}

/** What a task needs to be to stand in a column of another grouping, or null when no drop can bring that about. */
export function groupDropTarget(group: string, columnId: string): TaskLens | null {
  if (group === 'column') return null;
  if (columnId === '~none') return group === 'due' ? { due: 'undated' } : null;
  if (group === 'pillar') return { pillars: [columnId] };
  if (group === 'tag') return { tags: [columnId] };
  if (columnId === 'none') return { due: 'undated' };
  return ['today', 'week', 'overdue'].includes(columnId) ? { due: columnId } : null;
}

/** Why nothing can be dropped on a column. */
export function noDropReason(group: string, columnId: string): string {
  if (columnId === '~none' || columnId === 'none') {
    return group === 'pillar'
      ? 'This is where work with no pillar lands. Give it one somewhere else and it leaves.'
      : 'This is where untagged work lands, rather than somewhere you put it.';
  }
  return columnId === 'overdue'
    ? 'Nothing can be put into being overdue — that is something that happens, not something you set.'
    : 'Nothing about this column can be set by dropping a task on it.';
}
