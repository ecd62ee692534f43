import type { BoardRef, IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { keepsColumn } from '#plan/boards/own-columns.ts';
import { samePerson } from '#plan/changes/history.ts';
import type { SharedText } from '#plan/document/history-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import { sanitizeRichHtml } from '#plan/notes/markup.ts';
import { type IsNews, mergeSharedFields } from '#plan/sharing/merge-shared-fields.ts';
import type { Share, SharedNote, SharedRecord, SharedTask } from '#plan/sharing/share-state.ts';
import {
  type SharedNoteData,
  type SharedTaskData,
  sharedPageData,
  sharedTaskData,
} from '#plan/sharing/shared-data.ts';
import { textFields } from '#plan/sync/merge-texts.ts';
import { alike } from '#plan/sync/merge-values.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { overruledText } from './refusal-words.ts';
import type { SharesOnDevice } from './shares-on-device.ts';

type Base = SharedRecord['data'] | undefined;

/**
 * The common earlier version for a merge, if this device has never seen it. The person's own latest text may not have
 * been shared yet. For such a text, both versions are kept.
 */
function unseenBase<Data extends object>(
  { me }: PlanStore,
  { history }: Pick<Task, 'history'>,
  mine: Data,
): Data {
  const last = history?.findLast(({ field = '', how }) => how === 'created' || field in textFields);
  return !last || samePerson(last.by, me) ? { ...mine, note: '', body: '', html: '' } : mine;
}

/**
 * The board for a task that somebody has added to a share. On a view, it must be one of the boards that the view shows.
 * If there is none left, the plan finds another place for the task, as for one of a deleted list.
 */
function boardForNew(
  book: SharesOnDevice,
  { board_kind: kind = 'list', object_id: id }: Share,
  { board }: SharedTaskData,
): BoardRef | undefined {
  if (kind !== 'view') return kind === 'notebook' ? undefined : { kind, id };
  const boards = book.viewLists(id);
  return boards.find((each) => `${each.kind}:${each.id}` === board) ?? boards[0];
}

/**
 * Marks a task done at the time at which somebody else has done it, for the day that it had for them, or a done one not
 * done. The owner can't undo this with Ctrl+Z.
 */
function toggleDone(store: PlanStore, id: string, { status, scheduledFor, doneAt }: SharedTaskData): void {
  store.applying(() => {
    if (status === 'done') store.completeElsewhere(id, scheduledFor, doneAt);
    else store.toggleTaskDone(id);
  });
}

function adoptTask(book: SharesOnDevice, share: Share, id: string, data: SharedTaskData): void {
  if (share.board_kind === 'notebook') return;
  const { store } = book;
  const { title, laneId, note, assignee, scheduledFor, deadline, starred, impact, scheduledStart } = data;
  const board = boardForNew(book, share, data);
  store.adoptSharedTask(id, board?.kind ?? 'list', board?.id ?? '', {
    title,
    laneId: laneId ?? null,
    ...(note && { note }),
    assignee: assignee ?? null,
    scheduledFor: scheduledFor ?? null,
    deadline: deadline ?? null,
  });
  const more = {
    ...(starred && { starred }),
    ...(impact && { impact }),
    ...(scheduledStart && { scheduledStart }),
  };
  if (Object.keys(more).length > 0) store.updateTask(id, more);
  if (data.status === 'done') toggleDone(store, id, data);
}

/** The fields in which a task differs from merged shared data, apart from its column. */
function changesTo(task: Task, merged: SharedTaskData): Changes<Task> {
  const { title, note, impact } = merged;
  const wanted = {
    scheduledFor: merged.scheduledFor ?? null,
    deadline: merged.deadline ?? null,
    assignee: merged.assignee ?? null,
    scheduledStart: merged.scheduledStart ?? null,
  };
  const changed = Object.entries(wanted).filter(
    ([field, value]) => (task[field as keyof Task] ?? null) !== value,
  );
  return {
    ...(title !== task.title && { title }),
    ...((note ?? '') !== (task.note ?? '') && { note }),
    ...(Boolean(merged.starred) !== Boolean(task.starred) && { starred: Boolean(merged.starred) }),
    ...(impact && impact !== task.impact && { impact }),
    ...Object.fromEntries(changed),
  };
}

function mergeTask(
  store: PlanStore,
  task: Task,
  data: SharedTaskData,
  base: Base,
  isNews?: IsNews,
  texts?: object,
): void {
  const mine = sharedTaskData(task);
  const known = base || (isNews && unseenBase(store, task, mine));
  const fields = mergeSharedFields(known && { ...known, ...texts }, mine, data, isNews);
  const isTicked = fields.status === 'done' && task.status !== 'done';
  const { scheduledFor = null, scheduledStart = null } = data;
  const isForOtherDay = isTicked && task.repeat && scheduledFor && scheduledFor !== task.scheduledFor;
  const merged = isForOtherDay ? { ...fields, scheduledFor, scheduledStart } : fields;
  if ((merged.status === 'done') !== (task.status === 'done')) toggleDone(store, task.id, merged);
  const { laneId } = merged;
  const isMoved = laneId !== mine.laneId && !keepsColumn(store.data, task, laneId);
  const changes = {
    ...changesTo(recordById(store.data.tasks, task.id) ?? task, merged),
    ...(isMoved && { laneId, doneFromLaneId: null }),
  };
  if (Object.keys(changes).length > 0) store.updateTask(task.id, changes);
}

const historyIn = (data: Base) => (data && 'history' in data ? data.history : undefined);

/** Whether another device of the owner has written a record since `base`. Nobody else writes the history of a task. */
export const hasOwnerWritten = (
  { me }: SharesOnDevice,
  { updated_by: by, data }: SharedRecord,
  base: Base,
): boolean => by === me || !alike(historyIn(data), historyIn(base));

/** Notes to tell the owner that they have chosen something else than somebody whose choice the plan now takes over. */
function tellOverruled(
  book: SharesOnDevice,
  row: SharedRecord,
  { sharedSeen, sharedTexts }: Task | Note,
  mine: SharedRecord['data'],
  base: Base,
): void {
  const { share_id: shareId, record_id: id } = row;
  const { rev = 0 } = book.st.pushed[shareId]?.[id] ?? {};
  const known = Math.max(sharedSeen?.[shareId] ?? 0, sharedTexts?.[shareId]?.[0]?.rev ?? 0);
  // If another device of the owner has gone on since `base`, others may have known the choice, or made it themselves.
  if (!base || known > rev || hasOwnerWritten(book, row, base)) return;
  const says = overruledText(book, row, mine, base);
  if (says) book.overruled.set(`${shareId} ${id}`, says);
}

/** When a record was written, in the format of the plan. */
export const writtenAt = ({ updated_at: at }: SharedRecord): IsoTime => new Date(at).toISOString();

/** Applies somebody's change of a shared task to the owner's plan, under their name. */
export function applyToPlan(
  book: SharesOnDevice,
  share: Share,
  row: SharedTask,
  base: Base,
  isNews?: IsNews,
  texts?: object,
): void {
  const { store } = book;
  const { record_id: id, data } = row;
  const takeIn = () => {
    const task = recordById(store.data.tasks, id);
    if (task) {
      tellOverruled(book, row, task, sharedTaskData(task), base);
      mergeTask(store, task, data, base, isNews, texts);
    } else adoptTask(book, share, id, data);
    const taken = recordById(store.data.tasks, id);
    store.mergeComments('task', id, data.comments, data.history);
    if (recordById(store.data.tasks, id) === taken) return;
    // The store doesn't report this change to its listeners. Without this, mentions wouldn't be noticed.
    book.emit();
  };
  store.asActor(book.authorOf(share, row.updated_by), takeIn, writtenAt(row));
}

/** The content of a shared page, with clean markup. */
function cleanPage({ title = '', body = '', laneId = null, html }: SharedNoteData): SharedNoteData {
  return { title, body, laneId, ...(html && { html: sanitizeRichHtml(html) }) };
}

/** The text of a shared record as the plan keeps it. `write` is the name of the owner's last write of a text there. */
export function sharedText(data: SharedRecord['data'], rev: number, write?: string | null): SharedText {
  const name = { rev, ...(write && { write }) };
  if (!('body' in data)) return { ...name, note: data.note ?? '' };
  const { body, html } = cleanPage(data);
  return { ...name, ...(html ? { html } : { body }) };
}

/** Applies somebody's change of a page in a shared notebook to the owner's plan. */
export function noteToPlan(
  book: SharesOnDevice,
  share: Share,
  row: SharedNote,
  base: Base,
  isNews?: IsNews,
  texts?: object,
): void {
  const { store } = book;
  const { record_id: id } = row;
  const written = cleanPage(row.data);
  const page = recordById(store.data.notes, id);
  if (!page) {
    const { title, body, html } = written;
    store.adoptSharedNote(id, share.object_id, written.laneId, { title, body, html });
    return;
  }
  const mine = sharedPageData(page);
  tellOverruled(book, row, page, mine, base);
  const unseen = isNews && unseenBase(store, page, mine);
  const known = base ? cleanPage(base as SharedNoteData) : unseen;
  const before = known && { ...known, ...texts };
  const { title, body, html = '' } = mergeSharedFields(before, mine, written, isNews);
  if (title === page.title && body === page.body && html === (page.html ?? '')) return;
  // Without markup, the plain text is shown, even if it is empty.
  store.updateNote(id, { title, body, html: html || undefined });
}
