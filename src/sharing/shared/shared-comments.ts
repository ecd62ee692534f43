import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { reasonOf } from '#cloud/sharing/refusal-words.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { mentionsIn } from '#plan/changes/comments.ts';
import type { ActorRef, Comment } from '#plan/document/history-types.ts';
import { randomId } from '#plan/document/ids.ts';
import type { SharedTaskData } from '#plan/sharing/shared-data.ts';
import { endOffer, offerUnsavedText } from '#shell/start/unsaved-text.ts';
import { keepBegun } from '#store/comment-drafts.ts';
import { begunComments, offerBegunComment } from '#tasks/window/comment-box.ts';
import type { ItemThread } from '#tasks/window/item-thread.ts';

const tries = 3;

const nameIn = (email: string): string => email.split('@', 1)[0] ?? '';
const now = (): IsoTime => new Date().toISOString();

/** The names that a comment on a shared task can mention. */
export function sharedMentionNames(engine: ShareEngine, shareId: string): string[] {
  return [...engine.addressesOn(shareId).map(nameIn), ...engine.assigneesOf(shareId).map(({ name }) => name)];
}

/** A text with the people whom it mentions: members by their email address, custom assignees by their name. */
function spoken(engine: ShareEngine, shareId: string, typed: string): Pick<Comment, 'text' | 'mentions'> {
  const text = typed.trim();
  const addresses = engine.addressesOn(shareId).map((address) => address.toLowerCase());
  const mentions = mentionsIn(text, sharedMentionNames(engine, shareId)).map(
    (name) => addresses.find((address) => nameIn(address) === name) ?? name,
  );
  return { text, ...(mentions.length > 0 && { mentions }) };
}

function writerOf({ me, myEmail }: ShareEngine): ActorRef {
  return {
    ...(me && { uid: me }),
    ...(myEmail && { email: myEmail }),
    name: nameIn(myEmail ?? '') || 'Me',
  };
}

/** Why the person can't write something about a shared task. */
function whyNot(engine: ShareEngine, shareId: string, recordId: string): string {
  const hasRight = engine.can(shareId, 'edit');
  const failed = hasRight ? wordFailure(engine.lastError, [outOfReach]) : reasonOf(undefined);
  return engine.deletionOf(shareId, recordId) ?? failed;
}

/**
 * To be called after the window of a shared task has closed: offers to send the comments that were only begun there or,
 * if that isn't possible any more, to copy them.
 */
export function offerUnsentComments(
  engine: ShareEngine,
  shareId: string,
  recordId: string,
  thread: ItemThread,
): void {
  if (thread.add && engine.task(shareId, recordId)) {
    offerBegunComment(thread);
    return;
  }
  for (const { key, text } of begunComments(thread)) {
    keepBegun(key, '');
    offerUnsavedText(text, undefined, whyNot(engine, shareId, recordId));
  }
}

/**
 * The comments and the history of a shared task, with the functions to add, edit and remove comments for those who can
 * edit the task.
 */
export function sharedTaskThread(
  engine: ShareEngine,
  shareId: string,
  recordId: string,
  data: () => SharedTaskData,
): ItemThread {
  const key = `shared:${shareId}:${recordId}`;
  const comments = () => data().comments ?? [];

  /** Saves a comment. Resolves to whether that succeeded. */
  const write = async (comment: Comment): Promise<boolean> => {
    const isIt = ({ id }: Comment) => id === comment.id;
    for (let tried = 0; tried < tries && engine.can(shareId, 'edit'); tried += 1) {
      const others = comments();
      const changed = others.some(isIt)
        ? others.map((other) => (isIt(other) ? comment : other))
        : [...others, comment];
      await engine.editTask(shareId, recordId, { comments: changed });
      if (comments().find(isIt)?.text === comment.text) return true;
      // Somebody else has changed the task meanwhile, so the comment is added to the newest version.
      await engine.run();
    }
    return false;
  };
  const reason = () => whyNot(engine, shareId, recordId);
  const change = async (id: string, changeOne: (comment: Comment) => Comment) => {
    const comment = recordById(comments(), id);
    const changed = comment && changeOne(comment);
    if (!changed || (await write(changed))) return;
    if (changed.text) offerUnsavedText(changed.text, undefined, reason());
    else showPlainToast(reason());
  };
  const add = async (comment: Comment) => {
    const { text } = comment;
    if (await write(comment)) return endOffer(text);
    keepBegun(key, text);
    offerUnsavedText(text, undefined, reason());
  };
  const read = { key, comments: comments(), history: data().history, me: writerOf(engine) };
  if (!engine.can(shareId, 'edit')) return read;
  return {
    ...read,
    add(typed) {
      void add({ id: randomId('cm'), at: now(), by: writerOf(engine), ...spoken(engine, shareId, typed) });
    },
    edit: (id, typed) =>
      void change(id, ({ mentions: _, ...comment }) => {
        return { ...comment, ...spoken(engine, shareId, typed), editedAt: now() };
      }),
    remove: (id) => void change(id, ({ at, by }) => ({ id, at, by, text: '', deletedAt: now() })),
    removesForGood: true,
    canDelete: () => engine.manages(shareId),
  };
}
