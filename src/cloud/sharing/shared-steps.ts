import type { Comment } from '#plan/document/history-types.ts';
import { mergeSharedLanes } from '#plan/sharing/merge-lanes.ts';
import { changesSince } from '#plan/sharing/merge-shared-fields.ts';
import type { ShareRight } from '#plan/sharing/rights.ts';
import type { Share, SharedRecord, ShareMeta } from '#plan/sharing/share-state.ts';
import { alike } from '#plan/sync/merge-values.ts';
import { begunComment, keepBegun } from '#store/comment-drafts.ts';
import { deletedText, nameOf, overruledText, reasonOf } from './refusal-words.ts';
import type { ShareEngine } from './share-engine.ts';
import { holds, type UnsentChange } from './unsent-changes.ts';

/** A change of a task or page. Times are in milliseconds since the page was loaded. */
interface RecordStep {
  at: number;
  change: UnsentChange;
}

/** A change of the columns or the look of a share, with the share as it was until then. */
interface ArrangingStep {
  at: number;
  before: Share;
  arranged: ShareMeta;
}

type SharedStep = RecordStep | ArrangingStep;

/** What has become of a change that was to be taken back. Undefined if it had already gone. */
type TakenBack = { undone: string; putBack?: () => void } | { refused: string } | undefined;

const mostSteps = 100;
const tries = 3;

/** What changes when a task is marked done or moved to another column. */
const ticked: readonly string[] = ['status', 'doneAt', 'laneId'];

const fieldsOf = ({ change: { data = {} } }: UnsentChange): string[] => Object.keys(data);

const isWriting = ({ change }: RecordStep): boolean => fieldsOf(change).join() === 'note';

const commentsOf = ({ data }: SharedRecord): readonly Comment[] =>
  ('comments' in data && data.comments) || [];

function labelOfComment({ change, over }: UnsentChange): string {
  const known = (over.comments ?? []) as Comment[];
  const isChanged = ({ id, text }: Comment) => !known.some((was) => was.id === id && was.text === text);
  const changed = ((change.data?.comments ?? []) as Comment[]).find(isChanged);
  if (changed?.deletedAt) return 'Deleted a comment';
  return known.some(({ id }) => id === changed?.id) ? 'Changed a comment' : 'Added a comment';
}

function labelOf(unsent: UnsentChange): string {
  const { added, change } = unsent;
  const { data = {}, deletedAt } = change;
  if (added) return added.kind === 'task' ? 'Added a task' : 'Added a note';
  if (deletedAt) return 'Deleted the task';
  if (data.status === 'done') return 'Marked done';
  if ('laneId' in data) return 'Moved';
  if (data.status) return 'Marked not done';
  if (data.comments) return labelOfComment(unsent);
  if ('title' in data) return 'Renamed';
  return 'note' in data ? 'Changed the description' : 'Changed the task';
}

/** The comments of a task without what the person has changed there. Undefined if only somebody else can do that. */
function commentsBefore(
  now: readonly Comment[],
  { change, over, userId }: UnsentChange,
): Comment[] | undefined {
  const [known, changed] = [over.comments, change.data?.comments].map(
    (comments) => new Map(((comments ?? []) as Comment[]).map((comment) => [comment.id, comment])),
  );
  const at = new Date().toISOString();
  const before = now.map((comment): Comment | undefined => {
    const [was, own] = [known?.get(comment.id), changed?.get(comment.id)];
    // On another device, the person may have changed or deleted it since.
    if (comment.text !== own?.text || was?.text === own.text) return comment;
    if (!was) return { id: comment.id, at: comment.at, by: comment.by, text: '', deletedAt: at };
    return comment.by.uid === userId ? { ...was, editedAt: at } : undefined;
  });
  return before.every((comment) => comment !== undefined) ? before : undefined;
}

/**
 * What the person has changed on shares since the page was loaded, to be taken back in the opposite order. The texts of
 * pages are left out, because their editors do that.
 */
export class SharedSteps {
  readonly #engine: ShareEngine;
  #steps: SharedStep[] = [];
  #isTakingBack = false;
  /** When the last change was made that still stands but isn't known any more. */
  forgottenAt = Number.NEGATIVE_INFINITY;

  constructor(engine: ShareEngine) {
    this.#engine = engine;
    engine.onChanging = (change) => {
      if (!fieldsOf(change).includes('body')) this.#add({ change, at: performance.now() });
    };
    engine.onArranging = (before, arranged) => this.#add({ before, arranged, at: performance.now() });
    engine.onParted = (at) => {
      this.forgottenAt = Math.max(this.forgottenAt, at);
    };
  }

  /** When the newest change was made. */
  get newestAt(): number {
    return this.#steps.at(-1)?.at ?? Number.NEGATIVE_INFINITY;
  }

  #add(step: SharedStep): void {
    if (this.#isTakingBack) return;
    this.#steps.push(step);
    if (this.#steps.length > mostSteps) this.forgottenAt = this.#steps.shift()?.at ?? this.forgottenAt;
  }

  /**
   * Takes the newest change back. What was written in the description of a task is one change, unless something else was
   * done in between: the last thing at the time `since`.
   */
  takeBack(since: number): TakenBack {
    const newest = this.#steps.at(-1);
    if (!newest) return undefined;
    const why = 'change' in newest ? this.#whyItStays(newest.change) : this.#whyArranged(newest);
    if (why) return { refused: why };
    this.#steps.pop();
    if ('arranged' in newest) return this.#arrangeAsBefore(newest);
    let { change } = newest;
    for (let part = this.#steps.at(-1); part && part.at > since; part = this.#steps.at(-1)) {
      if (!('change' in part) || part.change.recordId !== change.recordId) break;
      if (!isWriting(part) || !isWriting(newest)) break;
      change = { ...change, over: part.change.over };
      this.#steps.pop();
    }
    return this.#undo(change);
  }

  /** Why the person can't take back a change of a task or page. Undefined if they can. */
  #whyItStays(change: UnsentChange): string | undefined {
    const row = this.#engine.recordNow(change.shareId, change.recordId);
    if (!row || (row.deleted_at && !change.change.deletedAt)) return undefined;
    const says = (why: string) => `${nameOf(row.data)} stays as it is. ${why}`;
    const can = (right: ShareRight) => this.#engine.can(change.shareId, right);
    if (change.added) {
      if (row.kind === 'note') return says('Only the owner can delete it.');
      return can('delete') ? undefined : says('Only people who can delete can undo this.');
    }
    const isTick = row.kind === 'task' && fieldsOf(change).every((field) => ticked.includes(field));
    const right = change.change.deletedAt ? 'delete' : isTick ? 'complete' : 'edit';
    if (!can(right)) return says(reasonOf(undefined));
    const isLost = change.change.data?.comments && !commentsBefore(commentsOf(row), change);
    return isLost ? says('Only its writer can bring back a comment.') : undefined;
  }

  #undo(change: UnsentChange): TakenBack {
    const engine = this.#engine;
    const { shareId, recordId, over } = change;
    const { data, deletedAt } = change.change;
    const row = engine.recordNow(shareId, recordId);
    if (!engine.can(shareId, 'see')) return { refused: 'This isn’t shared with you any more.' };
    // It was refused, or taken back in another way.
    if (!row || (deletedAt && !row.deleted_at)) return undefined;
    if (row.deleted_at && !deletedAt) return { refused: deletedText(engine, row) };
    if (data?.comments) {
      if (alike(commentsBefore(commentsOf(row), change), commentsOf(row))) return undefined;
      void this.#takeBackComments(change);
    } else {
      if (data && holds(row.data, over)) return undefined;
      if (data && !changesSince({ ...data }, { ...over }, { ...row.data })) {
        const says = overruledText(engine, row, data, over);
        return says ? { refused: says } : undefined;
      }
      void this.#quietly(() => engine.takeBack(change));
    }
    const putBack = () => {
      void this.#quietly(() => engine.restore(shareId, recordId));
      this.#add({ change, at: performance.now() });
    };
    return { undone: labelOf(change), ...(change.added && { putBack }) };
  }

  async #takeBackComments(change: UnsentChange): Promise<void> {
    const { shareId, recordId, over } = change;
    const known = new Set(((over.comments ?? []) as Comment[]).map(({ id }) => id));
    const sent = ((change.change.data?.comments ?? []) as Comment[]).find(({ id }) => !known.has(id));
    // The person may want to write it in another way.
    const draft = `shared:${shareId}:${recordId}`;
    if (sent && !begunComment(draft)) keepBegun(draft, sent.text);
    for (let tried = 0; tried < tries; tried++) {
      const row = this.#engine.recordNow(shareId, recordId);
      const comments = row && commentsBefore(commentsOf(row), change);
      if (!comments) return;
      if (await this.#quietly(() => this.#engine.patchRecord(shareId, recordId, { comments }))) return;
      // Somebody else has changed the task meanwhile.
      await this.#engine.run();
    }
  }

  #whyArranged({ before: { id, name } }: ArrangingStep): string | undefined {
    const isThere = this.#engine.share(id) && !this.#engine.manages(id);
    return isThere ? `“${name}” stays as it is. ${reasonOf(undefined)}` : undefined;
  }

  #arrangeAsBefore({ before: { id, meta }, arranged: { lanes, look } }: ArrangingStep): TakenBack {
    const now = this.#engine.share(id)?.meta;
    if (!now) return { refused: 'This is no longer here.' };
    const was = Object.fromEntries(
      Object.keys(look ?? {}).map((part) => [part, Reflect.get(meta.look ?? {}, part)]),
    );
    const isGone = (!lanes || alike(now.lanes, meta.lanes)) && holds(now.look ?? {}, was);
    if (isGone) return undefined;
    const asBefore = lanes && { lanes: mergeSharedLanes(lanes, now.lanes ?? [], meta.lanes ?? []) };
    void this.#quietly(() => this.#engine.setLook(id, { ...asBefore, look: was }));
    return { undone: lanes ? 'Changed the columns' : 'Changed how it is shown' };
  }

  /** Makes a change that isn't one to be taken back itself. */
  #quietly<Result>(work: () => Result): Result {
    this.#isTakingBack = true;
    try {
      return work();
    } finally {
      this.#isTakingBack = false;
    }
  }
}
