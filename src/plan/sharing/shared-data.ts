import type { ClockTime, DayKey, Impact, IsoTime } from '#foundation/basic-types.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Task } from '#plan/document/task-types.ts';

/** The most entries of a task's history that are shared. */
export const sharedHistoryLimit = 30;

/** What others see of a task. */
export interface SharedTaskData {
  title: string;
  status: 'open' | 'done';
  doneAt?: IsoTime | null;
  laneId: string | null;
  scheduledFor: DayKey | null;
  deadline: DayKey | null;
  note: string;
  order: number;
  /** Whether it repeats. Only the owner knows how. */
  repeat: boolean;
  starred?: boolean;
  impact?: Impact;
  scheduledStart?: ClockTime | null;
  /** A person's user id, or "ca:" and the id of a custom assignee. */
  assignee?: string | null;
  comments?: Comment[];
  history?: HistoryEntry[];
  /** On a shared view, the board that it is on, as "<kind>:<id>". */
  board?: string;
}

/** What others see of a note, or of a page of a notebook. */
export interface SharedNoteData {
  title: string;
  body: string;
  /** The column of a note, or the section of a page. */
  laneId: string | null;
  /** Its position among the notes that are shared with it. */
  order?: number;
  html?: string;
  /** On a shared view, the board that it belongs to, as "<kind>:<id>". */
  board?: string;
}

/** What others see of a task. */
export function sharedTaskData(task: Task): SharedTaskData {
  const { starred, impact, scheduledStart, comments, history } = task;
  return {
    title: task.title,
    status: task.status === 'done' ? 'done' : 'open',
    doneAt: task.doneAt ?? null,
    laneId: task.laneId ?? null,
    scheduledFor: task.scheduledFor ?? null,
    deadline: task.deadline ?? null,
    note: task.note ?? '',
    order: task.order,
    repeat: Boolean(task.repeat),
    ...(starred && { starred }),
    ...(impact && { impact }),
    ...(scheduledStart && { scheduledStart }),
    assignee: task.assignee ?? null,
    ...(comments?.length && { comments }),
    ...(history?.length && { history: history.slice(-sharedHistoryLimit) }),
  };
}

/**
 * Whether an entry tells where a task is in the plan of its owner. Others know only the thing that is shared with them.
 */
const isPlace = ({ field = '' }: HistoryEntry): boolean => ['listId', 'goalId', 'pillarId'].includes(field);

/** Fields of a task that others don't see, so its history there doesn't mention them either. */
const ownFields: ReadonlySet<string | undefined> = new Set([
  'steps',
  'attachments',
  'links',
  'estimateMin',
  'remindAt',
] satisfies (keyof Task)[]);

/** How much earlier than its time an entry can have begun: quick changes of a field become one entry. */
const mostFoldedMs = 10 * 60_000;

/**
 * What has happened to a task since it was shared, and since it came to its present place in the plan. Its moves
 * between columns are only told where others see its list (`seesList`).
 */
export function historyOnShare(
  history: readonly HistoryEntry[],
  sharedAt: IsoTime,
  seesList: boolean,
): HistoryEntry[] {
  const moved = history.findLast((entry) => isPlace(entry) && entry.field !== 'pillarId');
  const since = Math.max(Date.parse(sharedAt), moved ? Date.parse(moved.at) : 0);
  const isTold = (entry: HistoryEntry) =>
    !isPlace(entry) && !ownFields.has(entry.field) && (seesList || entry.field !== 'laneId');
  return history
    .filter((entry) => Date.parse(entry.at) > since && isTold(entry))
    .map((entry) => {
      const { from, to, ...rest } = entry;
      // It names the list, which may have had another name, or may not be known to others.
      if (entry.how === 'created') return rest;
      if (!from || Date.parse(entry.at) > since + mostFoldedMs) return entry;
      return { ...rest, ...(to && { to }), how: to ? 'set' : entry.how };
    });
}

/** What others see of a note. */
export function sharedNoteData({ title, body, laneId }: Note): SharedNoteData {
  return { title: title ?? '', body: body ?? '', laneId: laneId ?? null };
}

/** What others see of a page of a notebook. */
export function sharedPageData(page: Note): SharedNoteData {
  const { sectionId, html } = page;
  return { ...sharedNoteData(page), laneId: sectionId ?? null, ...(html && { html }) };
}

/** An id for something that a member adds. The owner's plan uses the same id. */
export function memberRecordId(): string {
  const random = Array.from({ length: 5 }, () => Math.floor(Math.random() * 36).toString(36));
  return `m${Date.now().toString(36)}${random.join('')}`;
}
