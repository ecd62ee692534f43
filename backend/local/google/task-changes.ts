import { randomBytes } from 'node:crypto';
import { type GoogleContent, type KeptTask, type KeptTaskList, stampChange } from './content.ts';
import type { Sent } from './merge.ts';
import { invalid } from './refusals.ts';

const longestTitle = 1024;
const longestNotes = 8192;

/** Adds an empty task list. */
export function addList(content: GoogleContent, title: string): KeptTaskList {
  const list = { id: newId(), title, updated: stampChange(content), tasks: [] };
  content.lists.push(list);
  return list;
}

/** Puts a task on top of a list, as Google does. */
export function addTask(content: GoogleContent, list: KeptTaskList, fields: Sent): KeptTask {
  const updated = stampChange(content);
  const task = settleTask(fields, { id: newId(), title: '', status: 'needsAction', updated }, updated);
  list.tasks.unshift(task);
  return task;
}

/** The title, if Google would accept it. */
export function checkTitle(title: unknown): string {
  if (typeof title !== 'string' || title.length > longestTitle) throw invalid('Invalid title');
  return title;
}

/**
 * A written task in the form in which it is stored. Invalid values are refused, and fields that Google sets itself are
 * ignored.
 */
export function settleTask(written: object, before: KeptTask, updated: string): KeptTask {
  const { title = '', notes = '', status = 'needsAction', due, hidden } = written as Sent;
  if (typeof notes !== 'string' || notes.length > longestNotes) throw invalid('Invalid task notes');
  if (status !== 'needsAction' && status !== 'completed') throw invalid('Invalid task status');
  const day = readDay(due);
  const isDone = status === 'completed';
  return {
    id: before.id,
    title: checkTitle(title),
    status,
    updated,
    ...(notes && { notes }),
    // The time of day is not stored.
    ...(day && { due: `${day}T00:00:00.000Z` }),
    ...(isDone && { completed: before.completed ?? updated }),
    ...(isDone && (hidden === true || before.hidden) && { hidden: true }),
  };
}

function readDay(due: unknown): string | undefined {
  if (!due) return undefined;
  if (typeof due !== 'string' || Number.isNaN(Date.parse(due))) throw invalid('Invalid due date');
  return due.slice(0, 10);
}

function newId(): string {
  return randomBytes(16).toString('base64url');
}
