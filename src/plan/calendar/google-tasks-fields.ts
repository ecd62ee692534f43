import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { foldSpaces, withoutTail } from '#foundation/text.ts';
import type { GtaskBase, GtaskSnapshot, Task } from '#plan/document/task-types.ts';

/** A task as Google sends it. */
export interface GoogleTask {
  id: string;
  title?: string;
  notes?: string;
  /** A moment of which only the day counts. */
  due?: string | null;
  status?: string;
  /** When it was done. `updated` moves on with later changes. */
  completed?: IsoTime;
  updated?: IsoTime;
  deleted?: boolean;
}

/** What is written to a Google task. */
export interface GoogleTaskFields {
  title: string;
  notes: string;
  due: string | null;
  status: 'completed' | 'needsAction';
}

/** A task to be written to Google. If it has no Google id, a new Google task is created. */
export interface GooglePush {
  gtaskId?: string;
  localId: string;
  fields: GoogleTaskFields;
}

/** The fields in which a task and its Google task are compared. */
export const gtaskComparedFields = ['title', 'notes', 'due', 'done'] as const;

/** The day of a Google task. */
export function gtaskDueDay(due: string | null | undefined): DayKey | null {
  return due ? due.slice(0, 10) : null;
}

/** A day in the form that Google Tasks takes. */
export function gtaskDueOfDay(day: DayKey | null): string | null {
  return day && `${day}T00:00:00.000Z`;
}

/** Whether a Google task is done. */
export function isGtaskCompleted({ status }: Pick<GoogleTask, 'status'>): boolean {
  return status === 'completed';
}

/** Whether two copies of a task say the same. */
export function sameGtask(one: GtaskSnapshot, other: GtaskSnapshot): boolean {
  return gtaskComparedFields.every((field) => one[field] === other[field]);
}

/** What Google Tasks is to know of a task. */
export function gtaskFieldsOfTask(
  task: Pick<Task, 'title' | 'note' | 'scheduledFor' | 'status'>,
): GtaskSnapshot {
  return {
    title: task.title.trim(),
    notes: task.note ?? '',
    due: task.scheduledFor ?? null,
    done: task.status === 'done',
  };
}

/** The synced fields of a Google task, as they were read from Google or written to it. */
export function snapshotOfGoogleFields(fields: Omit<GoogleTask, 'id'>): GtaskSnapshot {
  return {
    title: fields.title?.trim() ?? '',
    notes: fields.notes ?? '',
    due: gtaskDueDay(fields.due),
    done: isGtaskCompleted(fields),
  };
}

/** What a Google task says about the task that it mirrors. If it has no title, the task keeps its own. */
export function gtaskFieldsOfGoogle(google: GoogleTask, task: Pick<Task, 'title'>): GtaskSnapshot {
  const snapshot = snapshotOfGoogleFields(google);
  return { ...snapshot, title: snapshot.title || task.title.trim() };
}

/** What to write to Google for a task. The title is sent as it was typed, including spaces at its ends. */
export function googlePushItem(
  { id, gtaskId, title }: Pick<Task, 'id' | 'gtaskId' | 'title'>,
  snapshot: GtaskSnapshot,
): GooglePush {
  return {
    ...(gtaskId && { gtaskId }),
    localId: id,
    fields: {
      title: snapshot.title === title.trim() ? title : snapshot.title,
      notes: snapshot.notes,
      due: gtaskDueOfDay(snapshot.due),
      status: snapshot.done ? 'completed' : 'needsAction',
    },
  };
}

/**
 * The fields of a task that have to be written to its Google task. These are only the ones that were changed here, so
 * that nothing is undone that somebody changes there at the same moment.
 */
export function newsForGoogle(
  { fields }: GooglePush,
  base: GtaskBase | null | undefined,
): Partial<GoogleTaskFields> {
  if (!base) return fields;
  const now = snapshotOfGoogleFields(fields);
  const isNews = (field: (typeof gtaskComparedFields)[number]) =>
    now[field] !== base[field] || (base.sent !== undefined && now[field] !== base.sent[field]);
  const { title, notes, due, status } = fields;
  const news = {
    ...(isNews('title') && { title }),
    ...(isNews('notes') && { notes }),
    ...(isNews('due') && { due }),
    ...(isNews('done') && { status }),
  };
  return Object.keys(news).length ? news : fields;
}

/** What to write to Google so that it has a task as it is here. */
export function taskToGooglePush(task: Task): GooglePush {
  return googlePushItem(task, gtaskFieldsOfTask(task));
}

/** Whether a linked task was changed here since both sides last agreed. If nothing tells, the answer is `unknown`. */
export function gtaskChangedLocally(task: Task, syncedAt: IsoTime | null, unknown: boolean): boolean {
  const base = task.gtaskBase;
  if (base) {
    return base.sent !== undefined || !sameGtask(gtaskFieldsOfTask(task), base);
  }
  return syncedAt ? (task.updatedAt ?? '') > syncedAt : unknown;
}

/**
 * Whether a task that Google does not have is to be created there. This is not so for a task that was done long ago, or
 * before its Google task was deleted.
 */
export function unlinkedTaskToPush(
  { status, doneAt, gtaskSeen }: Pick<Task, 'status' | 'doneAt' | 'gtaskSeen'>,
  syncedAt: IsoTime | null,
): boolean {
  if (status !== 'done') return true;
  return syncedAt !== null && (doneAt ?? '') > syncedAt && (doneAt ?? '') > (gtaskSeen ?? '');
}

/** How many tasks of a board wait to be written to Google, and since when. */
export function pendingGtaskChanges(
  tasks: readonly Task[],
  syncedAt: IsoTime | null,
): { count: number; oldest: IsoTime | null } {
  const waiting = tasks.filter(
    (task) =>
      task.status !== 'released' &&
      (task.gtaskId ? gtaskChangedLocally(task, syncedAt, true) : unlinkedTaskToPush(task, syncedAt)),
  );
  const times = waiting.flatMap((task) => task.updatedAt ?? syncedAt ?? []).sort();
  return { count: waiting.length, oldest: times[0] ?? null };
}

/**
 * A title without what people write differently from one time to the next, such as case, spaces and final punctuation.
 */
export function normalizeTitle(title: string): string {
  return withoutTail(foldSpaces(title), ' .!?,;:…').toLowerCase();
}

/**
 * The key by which a task and a Google task that are not linked yet are matched: they belong together when it is the
 * same.
 */
export function titleMatchKey(title: string, done: boolean): string {
  return `${done ? 'done' : 'open'}|${normalizeTitle(title)}`;
}
