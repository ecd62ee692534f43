import type { ItemLink, LinkKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';

interface Linked {
  links?: readonly ItemLink[];
}

type MaybeId = string | null | undefined;

/** Ids without empty entries and repeats; the first of equal ones stays. */
export function uniqueIds(ids: readonly MaybeId[]): string[] {
  return [...new Set(ids)].filter((id): id is string => Boolean(id));
}

/** Ids of a record's further links of one kind. */
export function linkIdsOf(record: Linked, kind: LinkKind): string[] {
  return record.links?.filter((link) => link.kind === kind).map((link) => link.id) ?? [];
}

function withLinks(first: MaybeId, record: Linked, kind: LinkKind): string[] {
  return uniqueIds([first, ...linkIdsOf(record, kind)]);
}

/** The goals that a task serves. */
export function goalsOfTask(task: Pick<Task, 'goalId' | 'links'>): string[] {
  return withLinks(task.goalId, task, 'goal');
}

/** The notes that belong to a task. */
export function notesOfTask(task: Pick<Task, 'noteId' | 'links'>): string[] {
  return withLinks(task.noteId, task, 'note');
}

/** The goals that a habit serves. */
export function goalsOfHabit(habit: Pick<Habit, 'goalId' | 'links'>): string[] {
  return withLinks(habit.goalId, habit, 'goal');
}

/** The notes that belong to a habit. */
export function notesOfHabit(habit: Pick<Habit, 'links'>): string[] {
  return uniqueIds(linkIdsOf(habit, 'note'));
}

/** The goals that a list serves. The goal that owns a hidden list does not count. */
export function goalsServedByList(list: Pick<PlanList, 'servesGoalId' | 'links'>): string[] {
  return withLinks(list.servesGoalId, list, 'goal');
}

/** The notebooks that belong to a list. */
export function notebooksOfList(list: Pick<PlanList, 'links'>): string[] {
  return uniqueIds(linkIdsOf(list, 'notebook'));
}

/** The lists that a note is on. */
export function listsOfNote(note: Pick<Note, 'attachedToType' | 'attachedToId' | 'links'>): string[] {
  return withLinks(note.attachedToType === 'list' ? note.attachedToId : null, note, 'list');
}

/** The goals to which a note belongs. */
export function goalsOfNote(note: Pick<Note, 'attachedToType' | 'attachedToId' | 'links'>): string[] {
  return withLinks(note.attachedToType === 'goal' ? note.attachedToId : null, note, 'goal');
}

/** The lists that belong to a calendar: the one for its tasks, and those linked to it. */
export function listsOfCalendar(source: Pick<CalendarSource, 'taskListId' | 'links'>): string[] {
  return withLinks(source.taskListId, source, 'list');
}

/** The pillars that belong to a calendar. */
export function pillarsOfCalendar(source: Pick<CalendarSource, 'pillarId' | 'links'>): string[] {
  return withLinks(source.pillarId, source, 'pillar');
}

/** The pillars that a record itself stores, the main one first. */
export function pillarIdsOf(
  record: { pillarId?: MaybeId; pillarIds?: readonly string[] | null } | null | undefined,
): string[] {
  return uniqueIds(record?.pillarIds ?? [record?.pillarId]);
}

/** The fields that link a record to pillars, the main one first. */
export function pillarFields(ids: readonly MaybeId[]): { pillarId: string | null; pillarIds: string[] } {
  const pillarIds = uniqueIds(ids);
  return { pillarId: pillarIds[0] ?? null, pillarIds };
}

/** The unarchived lists that serve a goal. */
export function listsServingGoal(plan: PlanDocument, goalId: string): PlanList[] {
  return plan.lists.filter((list) => !list.archivedAt && goalsServedByList(list).includes(goalId));
}

/** The list that takes a goal's new tasks: its own hidden one, else the first that is linked to it. */
export function defaultListOfGoal(plan: PlanDocument, goalId: string): PlanList | undefined {
  const tied = plan.lists.filter(
    (list) => !list.archivedAt && (list.goalId === goalId || goalsServedByList(list).includes(goalId)),
  );
  return tied.find((list) => list.isDefault && list.goalId === goalId) ?? tied[0];
}

/** A record's links with one added at the end or taken out; undefined when no link is left. */
export function updatedLinks(record: Linked, link: ItemLink, add: boolean): ItemLink[] | undefined {
  const links = (record.links ?? []).filter(({ kind, id }) => kind !== link.kind || id !== link.id);
  if (add) links.push(link);
  return links.length ? links : undefined;
}

/** Everything that a list is linked to, as ids. */
export interface ListLinks {
  pillars: string[];
  goals: string[];
  calendars: string[];
  notebooks: string[];
}

/** What a list is linked to; nothing for an unknown list. */
export function listLinksOf(plan: PlanDocument, listId: string): ListLinks {
  const list = recordById(plan.lists, listId);
  if (!list) return { pillars: [], goals: [], calendars: [], notebooks: [] };
  const sources = plan.calendar.sources;
  return {
    pillars: pillarIdsOf(list),
    goals: goalsServedByList(list),
    calendars: sources
      .filter((source) => listsOfCalendar(source).includes(listId))
      .map((source) => source.id),
    notebooks: notebooksOfList(list),
  };
}
