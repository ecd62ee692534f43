import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { mentionsIn, mergeCommentLists, threadsOfEvent } from '#plan/changes/comments.ts';
import { type HistoryKind, historyLimit, samePerson } from '#plan/changes/history.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whatever carries comments and a history: a record, or the thread of an event. */
interface Thread {
  id: string;
  comments?: Comment[];
  history?: HistoryEntry[];
  updatedAt?: IsoTime;
}

/** Turns a name that a comment mentions into what identifies the person, such as their e-mail address. */
type MapName = (name: string) => string;

const collections = { task: 'tasks', note: 'notes', goal: 'goals', habit: 'habits' } as const;

/**
 * Stamps a note or the thread of an event. No commit stamps notes, and a merge needs the stamp of a thread that it has
 * not seen before.
 */
function touch(kind: HistoryKind, thread: Thread, now: IsoTime): void {
  if (kind === 'event' || kind === 'note') thread.updatedAt = now;
}

/** The thread that holds a comment on an item. An event may have several threads. */
function threadWith(store: PlanStore, kind: HistoryKind, id: string, commentId: string): Thread | undefined {
  if (kind !== 'event') return store.threadOf(kind, id);
  return threadsOfEvent(store.data, id).find(({ comments }) => recordById(comments, commentId));
}

/** Commenting on items, and merging what people said on different devices. */
export const commentOperations = {
  /** The thread that holds the comments and history of an item. For an event it is made if asked. */
  threadOf(this: PlanStore, kind: HistoryKind, id: string, create = false): Thread | undefined {
    if (kind !== 'event') return recordById<Thread>(this.data[collections[kind]], id);
    const [thread] = threadsOfEvent(this.data, id);
    if (thread || !create) return thread;
    this.data.threads ??= [];
    const made: Thread = { id: calendarEventId({ id }) };
    this.data.threads.push(made);
    return made;
  },

  /** Adds a comment in the name of the current actor; `names` are the people whom it can mention. */
  addComment(
    this: PlanStore,
    kind: HistoryKind,
    id: string,
    typed: string,
    names: readonly string[] = [],
    mapName: MapName = (name) => name,
  ): Comment | undefined {
    const text = typed.trim();
    const thread = text ? this.edit(this.threadOf(kind, id, true)) : undefined;
    if (!thread) return undefined;
    const at = new Date().toISOString();
    const mentions = mentionsIn(text, names).map(mapName);
    const comment: Comment = {
      id: this.id('cm'),
      at,
      by: this.actor,
      text,
      ...(mentions.length > 0 && { mentions }),
    };
    thread.comments = [...(thread.comments ?? []), comment];
    touch(kind, thread, at);
    return comment;
  },

  /** Changes a comment of the current actor; false when the comment is not theirs or would become empty. */
  editComment(
    this: PlanStore,
    kind: HistoryKind,
    id: string,
    commentId: string,
    typed: string,
    names: readonly string[] = [],
    mapName: MapName = (name) => name,
  ): boolean {
    const thread = this.edit(threadWith(this, kind, id, commentId));
    const comment = recordById(thread?.comments, commentId);
    const text = typed.trim();
    if (!thread || !comment || comment.deletedAt || !text || !samePerson(comment.by, this.actor))
      return false;
    const now = new Date().toISOString();
    const mentions = mentionsIn(text, names).map(mapName);
    Object.assign(comment, { text, editedAt: now });
    if (mentions.length > 0) comment.mentions = mentions;
    else delete comment.mentions;
    touch(kind, thread, now);
    return true;
  },

  /** Deletes a comment; the plan's owner may delete anybody's, others only their own. */
  deleteComment(this: PlanStore, kind: HistoryKind, id: string, commentId: string): boolean {
    const thread = this.edit(threadWith(this, kind, id, commentId));
    const comment = recordById(thread?.comments, commentId);
    if (!thread?.comments || !comment || comment.deletedAt) return false;
    if (this.actsForAnother && !samePerson(comment.by, this.actor)) return false;
    const { at, by } = comment;
    const now = new Date().toISOString();
    const stub: Comment = { id: commentId, at, by, text: '', deletedAt: now };
    thread.comments = thread.comments.map((other) => (other === comment ? stub : other));
    touch(kind, thread, now);
    return true;
  },

  /** Takes in the comments and history that came with another person's copy of an item. */
  mergeComments(
    this: PlanStore,
    kind: HistoryKind,
    id: string,
    comments: readonly Comment[] | undefined,
    history: readonly HistoryEntry[] | undefined,
  ): void {
    const thread = comments?.length || history?.length ? this.threadOf(kind, id, true) : undefined;
    if (!thread) return;
    const merged = {
      comments: mergeCommentLists(thread.comments, comments),
      history: mergeCommentLists(thread.history, history, historyLimit),
    };
    if (sameJson(merged.comments, thread.comments) && sameJson(merged.history, thread.history)) return;
    this.applying(() => {
      const own = this.edit(thread);
      if (merged.comments) own.comments = merged.comments;
      if (merged.history) own.history = merged.history;
    }, true);
  },
};
