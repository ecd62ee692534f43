import { threadOfEvent } from '#plan/changes/comments.ts';
import type { HistoryKind } from '#plan/changes/history.ts';
import type { ActorRef, Comment, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What was said about an item and what happened to it, with the ways to say more. Made anew for each drawing. */
export interface ItemThread {
  /** Tells items apart, so that a comment begun on one is there again when the item is drawn anew. */
  key?: string;
  comments?: readonly Comment[] | undefined;
  history?: readonly HistoryEntry[] | undefined;
  /** Who is reading. */
  me: ActorRef;
  add: (text: string) => void;
  edit?: (commentId: string, text: string) => void;
  remove?: (commentId: string) => void;
  /** Whether the reader may delete a comment of somebody else. */
  canDelete?: (comment: Comment) => boolean;
}

/** Somebody with whom an item is shared. */
export interface ShareMember {
  name: string;
  email: string;
}

type ShareMembersProvider = (store: PlanStore, kind: HistoryKind, id: string) => readonly ShareMember[];

let shareMembersOf: ShareMembersProvider = () => [];

/** Lets whoever knows the shares tell who can be mentioned on an item. */
export function setShareMembersProvider(provider: ShareMembersProvider): void {
  shareMembersOf = provider;
}

/** The names that a comment can mention: the people of the item's share, then the person's own assignees. */
export function mentionNames(store: PlanStore, kind?: HistoryKind, id?: string): string[] {
  const members = kind && id ? shareMembersOf(store, kind, id) : [];
  const people = [...members, ...(store.data.settings.assignees ?? [])];
  return [...new Set(people.map(({ name }) => name))];
}

/** The thread of an item in the plan. */
export function threadAccess(
  store: PlanStore,
  kind: HistoryKind,
  id: string,
  names: readonly string[] = mentionNames(store, kind, id),
): ItemThread {
  // People are told of a mention by their address.
  const addressOf = (name: string) => {
    const member = shareMembersOf(store, kind, id).find((each) => each.name.toLowerCase() === name);
    return member ? member.email.toLowerCase() : name;
  };
  const thread = kind === 'event' ? threadOfEvent(store.data, id) : store.threadOf(kind, id);
  return {
    key: `${kind}:${id}`,
    comments: thread?.comments,
    history: thread?.history,
    me: store.actor,
    add: (text) => store.batch('Added a comment', () => store.addComment(kind, id, text, names, addressOf)),
    edit: (commentId, text) =>
      store.batch('Changed a comment', () => store.editComment(kind, id, commentId, text, names, addressOf)),
    remove: (commentId) => store.batch('Deleted a comment', () => store.deleteComment(kind, id, commentId)),
    canDelete: () => true,
  };
}
