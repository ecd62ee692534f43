import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { threadOfEvent } from '#plan/changes/comments.ts';
import type { HistoryKind } from '#plan/changes/history.ts';
import type { ActorRef, Comment, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The comments and history of an item, and the functions that change the comments. Created for each redraw. */
export interface ItemThread {
  /** Identifies the item, so that an unfinished comment is restored after a redraw. */
  key?: string;
  comments?: readonly Comment[] | undefined;
  history?: readonly HistoryEntry[] | undefined;
  /** Whether the item still exists. */
  isThere?: () => boolean;
  /** The person who is reading. */
  me: ActorRef;
  /** Missing if the reader can't comment. */
  add?: (text: string) => void;
  edit?: (commentId: string, text: string) => void;
  remove?: (commentId: string) => void;
  /** Whether nobody can bring back a deleted comment. The reader is then asked first. */
  removesForGood?: true;
  /** Whether the reader can delete somebody else's comment. */
  canDelete?: (comment: Comment) => boolean;
}

/** A person with whom an item is shared. */
export interface MentionablePerson {
  name: string;
  email: string;
}

type ShareMembersProvider = (store: PlanStore, kind: HistoryKind, id: string) => readonly MentionablePerson[];

let shareMembersOf: ShareMembersProvider = () => [];

/** Sets the function that knows with whom an item is shared, and so who can be mentioned. */
export function setShareMembersProvider(provider: ShareMembersProvider): void {
  shareMembersOf = provider;
}

/**
 * The names that can be mentioned in a comment: the people with whom the item is shared, then the person's own
 * assignees.
 */
export function mentionNames(store: PlanStore, kind?: HistoryKind, id?: string): string[] {
  const members = kind && id ? shareMembersOf(store, kind, id) : [];
  const people = [...members, ...(store.data.settings.assignees ?? [])];
  return [...new Set(people.map(({ name }) => name))];
}

/** The comments and history of an item in the plan. */
export function threadAccess(
  store: PlanStore,
  kind: HistoryKind,
  id: string,
  names: readonly string[] = mentionNames(store, kind, id),
): ItemThread {
  // Mentioned people are notified by their mail address.
  const addressOf = (name: string) => {
    const member = shareMembersOf(store, kind, id).find((each) => each.name.toLowerCase() === name);
    return member ? member.email.toLowerCase() : name;
  };
  const thread = kind === 'event' ? threadOfEvent(store.data, id) : store.threadOf(kind, id);
  return {
    key: `${kind}:${id}`,
    comments: thread?.comments,
    history: thread?.history,
    isThere: () => kind === 'event' || store.threadOf(kind, id) !== undefined,
    me: store.actor,
    add: (text) => store.batch('Added a comment', () => store.addComment(kind, id, text, names, addressOf)),
    edit: (commentId, text) =>
      store.batch('Changed a comment', () => store.editComment(kind, id, commentId, text, names, addressOf)),
    remove: (commentId) =>
      changeWithUndo(store, 'Deleted the comment', () =>
        store.batch('Deleted a comment', () => store.deleteComment(kind, id, commentId)),
      ),
    canDelete: () => true,
  };
}
