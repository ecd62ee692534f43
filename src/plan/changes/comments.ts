import type { IsoTime } from '#foundation/basic-types.ts';
import { cutText } from '#foundation/text.ts';
import { calendarEventId, eventById } from '#plan/calendar/calendar-events.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { ActorRef, Comment, EventThread, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { actorName, historyLimit, samePerson } from './history.ts';

const noticeTextLimit = 89;

/** The comments that are not deleted. */
export function liveComments(comments: readonly Comment[] | undefined): Comment[] {
  return (comments ?? []).filter((comment) => !comment.deletedAt);
}

/** The names, in lower case, that a text mentions with an @ before them. */
export function mentionsIn(text: string, names: readonly string[]): string[] {
  const words = text.toLowerCase();
  const called = names
    .map((name) => name.trim().toLowerCase())
    .filter((name) => name && callsName(words, `@${name}`));
  return [...new Set(called)];
}

function callsName(words: string, call: string): boolean {
  for (let start = words.indexOf(call); start >= 0; start = words.indexOf(call, start + 1)) {
    // "@anna" does not mention Ann.
    if (!/[a-z0-9]/.test(words.charAt(start + call.length))) return true;
  }
  return false;
}

const touchedAt = (entry: Comment | HistoryEntry): IsoTime =>
  ('deletedAt' in entry && entry.deletedAt) || ('editedAt' in entry && entry.editedAt) || entry.at;

/**
 * The combined comments or history entries of two copies of a record. Of an entry that both have, the one changed last
 * is kept. Only the last `cap` entries are kept, or all of them when it is 0. `before` is the list that both copies
 * started from: if only one side has changed an entry since then, it wins whatever the clocks say.
 */
export function mergeCommentLists<Entry extends Comment | HistoryEntry>(
  mine: readonly Entry[] | undefined,
  theirs: readonly Entry[] | undefined,
  cap = 0,
  before: readonly Entry[] = [],
): Entry[] | undefined {
  if (!mine?.length) return (theirs?.length ? theirs : mine) as Entry[] | undefined;
  if (!theirs?.length) return mine as Entry[];
  const merged = new Map(mine.map((entry) => [entry.id, entry]));
  const touched = new Map(before.map((entry) => [entry.id, touchedAt(entry)]));
  for (const entry of theirs) {
    const own = merged.get(entry.id);
    const since = touched.get(entry.id);
    const [ours, others] = [own && touchedAt(own), touchedAt(entry)];
    const isLater = ours === undefined || ours === since || (others !== since && others > ours);
    if (isLater) merged.set(entry.id, entry);
  }
  const order = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
  const entries = [...merged.values()].sort((a, b) => order(a.at, b.at) || order(a.id, b.id));
  return cap > 0 ? entries.slice(-cap) : entries;
}

/** The comments and history of an event. An event that lasts several days once had a thread for each of them. */
export function threadOfEvent(
  plan: PlanDocument,
  id: string,
): Pick<EventThread, 'comments' | 'history'> | undefined {
  const [first, ...others] = threadsOfEvent(plan, id);
  return others.reduce<Pick<EventThread, 'comments' | 'history'> | undefined>(
    (all, { comments, history }) => ({
      comments: mergeCommentLists(all?.comments, comments) ?? [],
      history: mergeCommentLists(all?.history, history, historyLimit) ?? [],
    }),
    first,
  );
}

/** All threads of an event. New entries go into the first one. */
export function threadsOfEvent({ threads = [] }: PlanDocument, id: string): EventThread[] {
  const key = calendarEventId({ id });
  return threads.filter((thread) => calendarEventId(thread) === key);
}

interface Discussed {
  title: string;
  comments: readonly Comment[];
  link?: string;
}

// These are searched after every change, so the few items with comments are collected beforehand.
const isDiscussed = ({ comments }: { comments?: readonly Comment[] }): true[] =>
  comments?.length ? [true] : [];
const discussedTasks = derivedGroups('tasks', () => isDiscussed);
const discussedNotes = derivedGroups('notes', () => isDiscussed);
const discussedItems = derived((plan: PlanDocument): Discussed[] => {
  const found: Discussed[] = [];
  const add = (comments: readonly Comment[] | undefined, title: string, link?: string) => {
    if (comments?.length) found.push({ title, comments, ...(link && { link }) });
  };
  for (const task of discussedTasks(plan).get(true) ?? []) add(task.comments, task.title, `task:${task.id}`);
  for (const note of discussedNotes(plan).get(true) ?? []) add(note.comments, note.title, `note:${note.id}`);
  for (const goal of plan.goals) add(goal.comments, goal.title);
  for (const habit of plan.habits) add(habit.comments, habit.label);
  for (const thread of plan.threads ?? []) {
    add(thread.comments, eventById(plan, thread.id)?.title ?? 'an event');
  }
  return found;
});

/** Tells a person that a comment mentions them. */
export interface MentionNotice {
  id: string;
  at: IsoTime;
  text: string;
  link?: string;
}

/** A notice for each comment that mentions a person, except for their own ones and those of which they were told. */
export function mentionsOf(plan: PlanDocument, me: ActorRef, told: ReadonlySet<string>): MentionNotice[] {
  const keys = [me.name, me.email, me.email?.split('@')[0]].flatMap((key) => key?.toLowerCase() || []);
  if (keys.length === 0) return [];
  const callsMe = ({ mentions = [] }: Comment) => mentions.some((name) => keys.includes(name.toLowerCase()));
  return discussedItems(plan)
    .flatMap(({ comments, title, link }) =>
      liveComments(comments)
        .filter(
          (comment) => callsMe(comment) && !samePerson(comment.by, me) && !told.has(`mention:${comment.id}`),
        )
        .map(({ id, at, by, text }) => {
          const author = actorName(by) + (by.ai ? ' (AI)' : '');
          const words = text.length > noticeTextLimit + 1 ? `${cutText(text, noticeTextLimit)}…` : text;
          return {
            id: `mention:${id}`,
            at,
            text: `${author} mentioned you on “${title || 'an item'}”: ${words}`,
            ...(link && { link }),
          };
        }),
    )
    .sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0));
}
