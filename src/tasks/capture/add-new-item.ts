import type { BoardRef } from '#foundation/basic-types.ts';
import { nowStamp, todayKey } from '#foundation/dates.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import { categoryStatus } from '#plan/goals/goal-categories.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { boardOfList, listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { sketchNoteTitle } from '#plan/notes/sketch/sketches.ts';
import { movedReminder } from '#plan/tasks/start-notifications.ts';
import { defaultReminder } from '#plan/tasks/task-reminders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { NEW_LABEL } from './create-kinds.ts';
import {
  type NewGoal,
  type NewItem,
  type NewReminder,
  newGoalPillarId,
  newReminder,
  newRepeat,
  newTaskDay,
  newTaskLinks,
  newTaskListId,
  newTaskPillars,
  ownMaker,
  readTitle,
} from './new-item.ts';
import { countUnderstood, typedFields } from './typed-task.ts';

/**
 * Lets the screen that opened the sheet create the record, and returns it. Undefined if that screen doesn't create
 * records itself, or if it hasn't created one.
 */
function madeByOpener<Made extends { id: string }>(
  item: NewItem,
  title: string,
  records: () => readonly Made[],
): Made | undefined {
  const make = ownMaker(item);
  if (!make) return undefined;
  const before = new Set(records().map(({ id }) => id));
  make(title);
  return records().find(({ id }) => !before.has(id));
}

/**
 * Moves a new task to its list. A task that was made in a column keeps its place there, unless the person chose another
 * list.
 */
function placeTask(item: NewItem, made: Task, listId: string | undefined): void {
  if (!listId || listId === made.listId) return;
  const { store, task } = item;
  const { id, laneId, bandId } = made;
  const pillarIds = pillarIdsOf(made);
  store.moveTaskToList(id, listId);
  if (listId !== task.ownListId || task.listId) return;
  store.updateTask(id, { laneId, bandId, ...(pillarIds.length > 0 && pillarFields(pillarIds)) });
}

function reminderFields({ data }: PlanStore, task: Task, reminder: NewReminder): Changes<Task> {
  if (reminder.kind === 'at') return { remindAt: reminder.at, remindOffset: null };
  if (reminder.kind === 'first') return defaultReminder(task, todayKey(), nowStamp());
  const { rule: remindRule } = reminder;
  return task.scheduledFor ? { remindRule, ...movedReminder(data, { ...task, remindRule }) } : {};
}

/** Adds the task from the sheet, as one step to undo. */
export function addNewTask(item: NewItem): Task {
  const { store, options, task: entry } = item;
  const line = readTitle(item);
  const title = line.title || NEW_LABEL.task;
  const task = store.batch('Added a task', () => {
    const madeTask = madeByOpener(item, title, () => store.data.tasks);
    const added = madeTask ?? store.addTask(title);
    const { id } = added;
    const madeFor = madeTask && { day: madeTask.scheduledFor, start: madeTask.scheduledStart };
    placeTask(item, added, newTaskListId(item, line));
    const goalId = options.goalId ?? (options.board?.kind === 'goal' && options.board.id);
    if (goalId) store.updateTask(id, { goalId });
    for (const link of newTaskLinks(entry, line)) store.setLink('task', id, link, true);
    const pillarIds = newTaskPillars(entry, line);
    if (pillarIds.length) store.setPillars('task', id, [...pillarIds, ...pillarIdsOf(added)]);
    if (options.tag) store.addTagTo('task', id, options.tag);

    const chosenDay = newTaskDay(item, line, added.listId, madeFor?.day);
    const repeat = newRepeat(entry, line, chosenDay);
    const start = entry.time ?? line.scheduledStart ?? madeFor?.start ?? null;
    const day = chosenDay ?? (repeat ? todayKey() : null);
    if (day !== added.scheduledFor || start !== added.scheduledStart) store.scheduleTask(id, day, start);

    const { deadline, deadlineTime, impact } = entry;
    const { description } = item.typed;
    const slotMinutes = entry.time && options.slot?.lengthMin;
    store.updateTask(id, {
      ...(slotMinutes && { estimateMin: slotMinutes }),
      ...typedFields(line),
      ...(item.isPinned && { starred: true }),
      ...(deadline && { deadline, deadlineTime }),
      ...(impact && { impact }),
      ...(description.trim() && { note: description }),
      // Whoever has made it may have given it another day first. That was no decision to put it off.
      moves: undefined,
    });
    const reminder = newReminder(entry, line);
    if (reminder) store.updateTask(id, reminderFields(store, added, reminder));
    // After the reminder, which is then meant for every occurrence.
    if (repeat) store.setTaskRepeat(id, repeat);
    return added;
  });
  countUnderstood(line);
  return task;
}

/**
 * The board for a new habit: the one that the person chose (null for none), else the one that the sheet was opened for.
 */
function habitBoard(item: NewItem): BoardRef | null | undefined {
  const { store, options, habit } = item;
  if (habit.listId !== undefined) return boardOfList(store.data, habit.listId);
  // If another screen creates the habit, it has already put it in the right place.
  if (!options.board || ownMaker(item)) return undefined;
  return boardOfList(store.data, listIdOfBoard(store.data, options.board)) ?? options.board;
}

/** Adds the habit from the sheet, as one step to undo. */
export function addNewHabit(item: NewItem): Habit {
  const { store, options, habit: entry } = item;
  const title = item.typed.title.trim();
  return store.batch('Added a habit', () => {
    const habit = madeByOpener(item, title, () => store.data.habits) ?? store.addHabit(title);
    const { id } = habit;
    const board = habitBoard(item);
    if (board !== undefined) store.setHabitBoard(id, board?.kind, board?.id);
    if (!board && options.goalId) store.updateHabit(id, { goalId: options.goalId });
    // This comes after setting the board, which changes the pillars.
    if (entry.pillarIds.length) store.setPillars('habit', id, entry.pillarIds);
    for (const link of entry.links) store.setLink('habit', id, link, true);
    if (options.tag) store.addTagTo('habit', id, options.tag);
    if (item.isPinned) store.setHabitPinned(id, true);
    return habit;
  });
}

/** Adds a pillar, as one step to undo. */
export function addNewPillar(store: PlanStore, name: string): void {
  store.batch('Added a pillar', () => store.addPillar(name));
}

/** Adds a goal, as one step to undo. */
export function addNewGoal(store: PlanStore, title: string, goal: NewGoal): Goal {
  const { stage } = goal;
  return store.batch('Added a goal', () =>
    store.addGoal({
      pillarId: newGoalPillarId(store, goal),
      title,
      why: '',
      measure: { kind: 'binary', done: false },
      cadencePerWeek: null,
      targetDate: null,
      ...categoryStatus(stage),
      ...(stage === 'achieved' && { achievedAt: todayKey() }),
    }),
  );
}

function noteTitle({ typed, note }: NewItem): string {
  if (typed.title.trim()) return typed.title.trim();
  return note.sketch && !typed.text.trim() ? sketchNoteTitle() : 'Untitled';
}

/** Adds the note from the sheet, as one step to undo. */
export function addNewNote(item: NewItem): Note {
  const { store, options, note: entry } = item;
  const { board, goalId, tag } = options;
  const { html, text } = item.typed;
  const { sketch } = entry;
  const title = noteTitle(item);
  const fields: Changes<Note> = {
    title,
    ...(item.isPinned && { pinned: true, starred: true }),
    ...(text.trim() && { body: text, ...(html && { html }) }),
    ...(sketch && { sketches: [sketch] }),
    ...(board && { attachedToType: board.kind, attachedToId: board.id }),
    ...(goalId && { attachedToType: 'goal', attachedToId: goalId }),
  };
  return store.batch('Added a note', () => {
    const made = madeByOpener(item, title, () => store.data.notes);
    if (made) store.updateNote(made.id, fields);
    const note = made ?? store.addNote(fields);
    const { id } = note;
    if (entry.notebookId) store.fileNote(id, entry.notebookId);
    if (entry.pillarIds.length) store.setPillars('note', id, entry.pillarIds);
    for (const link of entry.links) store.setLink('note', id, link, true);
    if (tag) store.addTagTo('note', id, tag);
    return note;
  });
}
