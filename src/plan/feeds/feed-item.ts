import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitTime } from '#plan/habits/habit-day-plan.ts';

/** A record that rules test and Feed Boxes show, with its kind. The kind "vision" stands for a goal. */
export type FeedItem =
  | { kind: 'task'; id: string; task: Task }
  | { kind: 'note'; id: string; note: Note }
  | { kind: 'habit'; id: string; habit: Habit }
  | { kind: 'vision'; id: string; vision: Goal };

/** The kinds of record that rules can test. */
export type FeedKind = FeedItem['kind'];

/** What the kinds are called, in the plural. */
export const feedKindLabels: Readonly<Record<FeedKind, string>> = {
  task: 'Tasks',
  note: 'Notes',
  habit: 'Habits',
  vision: 'Goals',
};

/** A task as an item for rules and Feed Boxes. */
export function taskItem(task: Task): FeedItem {
  return { kind: 'task', id: task.id, task };
}

/** A note as an item for rules and Feed Boxes. */
export function noteItem(note: Note): FeedItem {
  return { kind: 'note', id: note.id, note };
}

/** A habit as an item for rules and Feed Boxes. */
export function habitItem(habit: Habit): FeedItem {
  return { kind: 'habit', id: habit.id, habit };
}

/** The record of an item. */
export function feedItemRecord(item: FeedItem): Task | Note | Habit | Goal {
  switch (item.kind) {
    case 'task':
      return item.task;
    case 'note':
      return item.note;
    case 'habit':
      return item.habit;
    case 'vision':
      return item.vision;
  }
}

/** The name of an item. */
export function feedItemTitle(item: FeedItem): string {
  const record = feedItemRecord(item);
  return 'label' in record ? record.label : record.title;
}

/** Whether an item carries the Priority Pin. */
export function isPinnedItem(item: FeedItem): boolean {
  const { starred, pinned }: { starred?: boolean; pinned?: boolean } = feedItemRecord(item);
  return (item.kind === 'habit' ? pinned : starred) === true;
}

/** The time of day at which an item is planned. */
export function startOfItem(item: FeedItem): ClockTime | null {
  if (item.kind === 'task') return item.task.scheduledStart || null;
  return item.kind === 'habit' ? habitTime(item.habit) : null;
}

/** The day on which an item is planned; a habit with a time is planned today. */
export function dayOfItem(item: FeedItem, today: DayKey): DayKey | null {
  if (item.kind === 'task') return item.task.scheduledFor || null;
  return startOfItem(item) && today;
}
