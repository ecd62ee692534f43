import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { sameName } from '#foundation/text.ts';
import { setFilterLaneTest } from '#plan/boards/column-rules.ts';
import { goneInGoogle, leftInGoogle } from '#plan/calendar/google-removals.ts';
import { type TaskChange, taskActivity } from '#plan/changes/activity.ts';
import { putInTrash, trashEntryOf } from '#plan/changes/trash.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import { planChanged, planTouched } from '#plan/document/derived.ts';
import type { ActorRef } from '#plan/document/history-types.ts';
import { randomId } from '#plan/document/ids.ts';
import {
  freeItemName,
  type NamedKind,
  nameTaken,
  nameTakenMessage,
  renamedMessage,
} from '#plan/document/names.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections } from '#plan/document/stamped-collections.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { bury, pruneTombs } from '#plan/document/tombs.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { findHomes } from '#plan/lists/homes.ts';
import { laneFilterTakes } from '#plan/rules/rules.ts';
import { recordStamp } from '#plan/sync/merge-records.ts';
import {
  changedKeys,
  foundChanges,
  noneTouched,
  type PlanPicture,
  retakePicture,
  retakeValues,
  takePicture,
} from './plan-picture.ts';
import {
  followOwnStamp,
  historyKinds,
  type RecordVersions,
  selfStampedCollections,
  stampRecord,
  versionsIn,
  writeHistory,
} from './record-versions.ts';
import { type KnownPlan, type PlanKeeper, SavedPlan } from './saved-plan.ts';
import { type UndoStep, UndoSteps } from './undo-steps.ts';

const restMs = 5_000;

/** From so many records on, looking at all of them is as quick. */
const manyRecords = 100;

/** What a commit writes itself, beside the records that have changed. */
const writtenByCommits = ['activity', 'tombs', 'gtaskGone'] as const;

const placesOfOthers: ReadonlySet<string> = new Set(['lists', 'goals', 'notepads']);

/** What may lie on something that is gone after some changes were taken back; everything when a place may have gone. */
function homeSeekers(
  plan: PlanDocument,
  changes: readonly ChangeEntry[],
): Pick<PlanDocument, 'tasks' | 'notes'> {
  if (changes.some(({ key }) => placesOfOthers.has(key))) return plan;
  const among = <Item extends { id: string }>(collection: string, records: readonly Item[]): Item[] =>
    changes.flatMap((change) =>
      change.k === 'item' && change.key === collection ? (recordById(records, change.id) ?? []) : [],
    );
  return { tasks: among('tasks', plan.tasks), notes: among('notes', plan.notes) };
}

/** A collection whose records are found by their ids. */
type Collection = {
  [Name in keyof PlanDocument]-?: NonNullable<PlanDocument[Name]> extends { id: string }[] ? Name : never;
}[keyof PlanDocument];

/**
 * What every operation of the plan store stands on: changing, committing and undoing.
 *
 * An operation that can be taken back calls `checkpoint` before its first change (or wraps all in `batch`), takes the
 * records that it changes by `edit` and calls `commit` at the end. Stamps, tombs, history and activity are written by the
 * commit, which finds out by itself what has changed in these, and what was added, removed, moved or replaced.
 */
export class StoreCore extends SavedPlan {
  /** The person at this device. */
  me: ActorRef = { name: 'You' };

  /** Shows a message about a name that is taken. */
  onNameClash: ((message: string) => void) | undefined;
  onNothingToUndo: (() => void) | undefined;

  /** Ids of tasks deleted on purpose, with which their Google tasks go; an operation adds them before it commits. */
  readonly deletedByHand = new Set<string>();
  /** Ids of tasks made in the current turn of the event loop. */
  readonly fresh = new Set<string>();
  /** Ids of tasks whose impact was filled in by default in the current turn. */
  readonly impactDefaulted = new Set<string>();
  /** Set before a commit that is to write neither activity nor history. */
  quietActivity = false;

  #actorOverride: ActorRef | undefined;
  #actedAt: IsoTime | undefined;
  #applyingOutside = false;
  #batching = false;
  /** What the running code has taken to change it. */
  readonly #taken = new Set<object>();
  /** Whether it may have changed other records, too. */
  #mayHaveChangedAny = false;
  /** Runs while no commit has looked at what was not taken. */
  #lookTimer: ReturnType<typeof setTimeout> | undefined;
  #discarding = false;
  readonly #steps = new UndoSteps(this.plan, () => this.picture);
  #undoAim: UndoStep | undefined;
  /** The step that each field and editor has last written into. */
  readonly #written = new WeakMap<object, UndoStep>();
  // A record that comes back is compared with what it was, not taken for a new one.
  readonly #removedRecords = new Map<string, NonNullable<RecordVersions['before']>>();

  constructor(data: PlanDocument, repo: PlanKeeper, stored?: KnownPlan) {
    super(data, repo, stored);
    setFilterLaneTest((filter, task) => laneFilterTakes(this.data, filter, task));
  }

  /**
   * Tells that the plan has changed. Every commit does; an operation calls it only when it reads a grouping of
   * the plan between its own changes and its commit.
   */
  touched(): void {
    planTouched(this.plan);
  }

  /**
   * Takes a record to change it, by its collection and id or as it is at hand. It counts as taken until the running code
   * ends or awaits something, whoever commits meanwhile.
   */
  edit<Name extends Collection>(
    collection: Name,
    id: string | null | undefined,
  ): NonNullable<PlanDocument[Name]>[number] | undefined;
  edit<Item extends object | undefined>(record: Item): Item;
  edit(from: Collection | object | undefined, id?: string | null): object | undefined {
    const record = typeof from === 'string' ? recordById<{ id: string }>(this.plan[from], id) : from;
    if (!record) return undefined;
    if (this.#taken.size === 0) queueMicrotask(() => this.#taken.clear());
    this.#taken.add(record);
    return record;
  }

  /** Opens an undo step that covers all that is changed until the running code ends or awaits something. */
  checkpoint(label: string): void {
    if (!this.#batching) this.#openStep(label);
  }

  /**
   * Opens an undo step in which something is deleted: what it removes goes to the trash. Within a batch, what that removes
   * does, whatever it is called.
   */
  deletion(label: string): void {
    this.checkpoint(label);
    const step = this.#steps.last;
    if (step && !this.#discarding) step.isDeletion = true;
  }

  #openStep(label: string, isHeld?: boolean): UndoStep {
    const settled = (step: UndoStep) => {
      if (step.isDeletion) this.#keepInTrash(step);
    };
    return this.#steps.open(label, settled, isHeld);
  }

  #keepInTrash(step: UndoStep): void {
    step.trashId = this.#putInTrash(step.changes);
    if (step.trashId) this.commit();
  }

  /** Puts into the trash what changes have removed, and gives the id of the entry; none when that is nothing. */
  #putInTrash(changes: readonly ChangeEntry[]): string | undefined {
    const entry = trashEntryOf(this.data, changes, this.id('tr'));
    if (entry) putInTrash(this.data, entry);
    return entry?.id;
  }

  /** Runs several operations as one undo step with one commit, and returns what they return. */
  batch<T>(label: string, work: () => T): T {
    if (this.#batching) return work();
    this.checkpoint(label);
    return this.#withoutCommits(work, () => this.commit());
  }

  /**
   * Stores what somebody is still writing or drawing. All that comes from one field or editor is one undo step, until
   * something else is done.
   */
  goOn(writer: object, label: string, work: () => void): void {
    if (this.#batching) {
      work();
      return;
    }
    const before = this.#steps.lastChange;
    this.batch(label, work);
    const step = this.#steps.join(this.#written.get(writer), before);
    if (step) this.#written.set(writer, step);
  }

  /**
   * Does the same for operations that wait for one another. Only for answers that are there already, such as those of
   * the plan's own calendar: whatever else happened meanwhile would belong to the step.
   */
  async batchInTurn<T>(label: string, work: () => Promise<T>): Promise<T> {
    if (this.#batching) return work();
    const step = this.#openStep(label, true);
    this.#batching = true;
    try {
      return await work();
    } finally {
      this.#batching = false;
      this.commitAll();
      this.#steps.settle(step);
    }
  }

  /** Runs operations whose deletions do not go to the trash. */
  discard<T>(work: () => T): T {
    const before = this.#discarding;
    this.#discarding = true;
    try {
      return work();
    } finally {
      this.#discarding = before;
    }
  }

  /**
   * Runs changes that do not come from the person's hand: no undo step, and one commit at the end, which is a quiet
   * one if asked. Histories tell of them only where somebody else is named as the actor.
   */
  applying<T>(work: () => T, quiet = false): T {
    this.#mayHaveChangedAny = true;
    if (this.#batching) return work();
    const before = this.#applyingOutside;
    if (!this.#actorOverride) this.#applyingOutside = true;
    try {
      return this.#withoutCommits(work, () => (quiet ? this.commitQuiet() : this.commit()));
    } finally {
      this.#applyingOutside = before;
    }
  }

  #withoutCommits<T>(work: () => T, finish: () => void): T {
    this.#batching = true;
    try {
      return work();
    } finally {
      this.#batching = false;
      finish();
    }
  }

  /** Who does what is done now. */
  get actor(): ActorRef {
    return this.#actorOverride ?? this.me;
  }

  /**
   * Runs work in the name of somebody else. `at` tells when they did it, where several devices take it over: what the
   * person has made of it on one of them is later then, whichever device hears of it last.
   */
  asActor<T>(actor: ActorRef, work: () => T, at?: IsoTime): T {
    const [before, beforeAt] = [this.#actorOverride, this.#actedAt];
    this.#actorOverride = actor;
    this.#actedAt = at;
    try {
      return work();
    } finally {
      this.#actorOverride = before;
      this.#actedAt = beforeAt;
    }
  }

  /** Whether somebody else than the person at this device is acting. */
  get actsForAnother(): boolean {
    return this.#actorOverride !== undefined;
  }

  /** Finishes a change: stamps it, has it saved and tells the listeners. */
  commit(): void {
    if (this.#batching) {
      this.touched();
      return;
    }
    this.revision++;
    // First: a screen that can't be drawn must not keep the change from being saved.
    this.scheduleSave();
    this.#record(this.quietActivity);
    this.tellListeners();
  }

  /** Finishes a change that may have touched any record: it looks at all of them, which takes its time. */
  commitAll(): void {
    this.#mayHaveChangedAny = true;
    this.commit();
  }

  /** Finishes bookkeeping that is saved but neither redrawn nor counted as unsaved. */
  commitQuiet(): void {
    if (this.#batching) {
      this.touched();
      return;
    }
    this.scheduleSave();
    this.#record(true);
  }

  /** Looks at what was taken, and at every record when others may have changed. */
  #takePicture(): PlanPicture {
    const taken = this.#mayHaveChangedAny || this.#taken.size >= manyRecords ? undefined : [...this.#taken];
    this.#mayHaveChangedAny = false;
    clearTimeout(this.#lookTimer);
    this.#lookTimer = taken && setTimeout(() => this.#lookAtAll(), restMs);
    const now = takePicture(this.plan, this.picture, taken);
    if (taken?.length !== 0 || changedKeys(this.picture, now).length > 0) return now;
    // There would be no commit if nothing had changed: something was not taken.
    return takePicture(this.plan, this.picture);
  }

  /** Writes activity, stamps, tombs and history for all that has changed since the last commit. */
  #record(withoutHistory: boolean): void {
    this.touched();
    const before = this.picture;
    const now = this.#takePicture();
    const at = new Date().toISOString();
    const changes = new Map(
      stampedCollections.map(({ key }) => [key, versionsIn(this.picture, now, key)] as const),
    );
    if (!this.quietActivity) {
      taskActivity(
        this.data,
        (changes.get('tasks') ?? []) as unknown as TaskChange[],
        this.deletedByHand,
        at,
      );
    }
    this.quietActivity = false;
    const restamped = selfStampedCollections.flatMap(([key, field]) =>
      versionsIn(this.picture, now, key).filter((versions) =>
        followOwnStamp(versions, field, this.data.tombs),
      ),
    );
    for (const collection of stampedCollections) {
      for (const versions of changes.get(collection.key) ?? []) {
        stampRecord(collection, versions, at, this.data.tombs, this.#actedAt);
      }
    }
    this.#rememberRemoved([...changes.values()].flat(), at);
    this.#writeHistories(changes, withoutHistory || this.#applyingOutside, at);
    // What the commit itself wrote is no change for the next one.
    for (const { picture } of [...changes.values(), restamped].flat()) if (picture) retakePicture(picture);
    this.picture = retakeValues(this.plan, now, writtenByCommits);
    planChanged(this.plan, foundChanges(this.plan, before, this.picture));
    this.noteRecent();
  }

  /** Looks at every record once nothing goes on, should an operation have touched more than it named. */
  #lookAtAll(): void {
    clearTimeout(this.#lookTimer);
    this.#lookTimer = undefined;
    if (changedKeys(this.picture, takePicture(this.plan, this.picture)).length > 0) this.commitAll();
  }

  override flushSync(): void {
    if (this.#lookTimer !== undefined) this.#lookAtAll();
    super.flushSync();
  }

  #rememberRemoved(changes: readonly RecordVersions[], at: IsoTime): void {
    const removed = changes.filter(({ after }) => !after);
    if (removed.length === 0) return;
    for (const { id, before = {} } of removed) this.bury(id, stampAfter(recordStamp(before), at), false);
    pruneTombs(this.data);
    const linked = new Set(
      removed.some(({ before }) => before?.gtaskId) ? this.data.tasks.map((task) => task.gtaskId) : [],
    );
    for (const { id, before } of removed) {
      const byHand = this.deletedByHand.delete(id);
      const left = leftInGoogle(before as unknown as Task, byHand, at);
      if (left && !linked.has(left.id)) goneInGoogle(this.data, left);
    }
  }

  #writeHistories(
    changes: ReadonlyMap<string, readonly RecordVersions[]>,
    silent: boolean,
    at: IsoTime,
  ): void {
    for (const [kind, key] of historyKinds) {
      for (const versions of changes.get(key) ?? []) {
        const before = versions.before ?? this.#removedRecords.get(versions.id);
        if (!before) {
          if (!silent) writeHistory(this.data, kind, versions, this.actor, at, this.id);
        } else if (versions.after) {
          this.#removedRecords.delete(versions.id);
          if (!silent) writeHistory(this.data, kind, { ...versions, before }, this.actor, at, this.id);
        } else this.#removedRecords.set(versions.id, before);
      }
    }
  }

  /** Takes back the aimed or the newest step and returns its label. */
  undo(): string | undefined {
    const step = this.#undoAim ?? this.#steps.lastChange;
    this.#undoAim = undefined;
    return this.undoThis(step);
  }

  /**
   * Takes back one step and keeps what was done after it; returns its label. What was written since in something that
   * goes with the step lies in the trash.
   */
  undoThis(step: UndoStep | undefined): string | undefined {
    const work = step ? this.#steps.removalOfWork(step) : [];
    if (!step || !this.#steps.takeBack(step)) {
      this.onNothingToUndo?.();
      return undefined;
    }
    for (const moved of findHomes(this.data, homeSeekers(this.data, step.changes))) this.edit(moved);
    this.#putInTrash(work);
    if (step.trashId) this.data.trash = this.data.trash?.filter((entry) => entry.id !== step.trashId) ?? [];
    this.quietActivity = true;
    this.commit();
    return step.label;
  }

  /** Runs work in which `undo` takes back the given step instead of the newest. */
  aimUndo<T>(step: UndoStep | undefined, work: () => T): T {
    const before = this.#undoAim;
    this.#undoAim = step;
    try {
      return work();
    } finally {
      this.#undoAim = before;
    }
  }

  /** The newest step, also while its operation runs. A toast about what was just done takes hold of it. */
  get lastUndo(): UndoStep | undefined {
    return this.#steps.last;
  }

  /** What `undo` would take back now. */
  get undoLabel(): string | undefined {
    return this.#steps.lastChange?.label;
  }

  get canUndo(): boolean {
    return this.#steps.lastChange !== undefined;
  }

  /** Whether every step could be taken back in another plan as well. */
  undoSurvives(plan: PlanDocument): boolean {
    return this.#steps.survive(plan);
  }

  /** Puts another plan in the place of this one; the undo steps stay when all of them still hold. */
  replaceAll(plan: PlanDocument): void {
    if (!this.undoSurvives(plan)) this.#steps.clear();
    // Copied first: the new plan may be this one.
    const entries = { ...plan };
    for (const key of Object.keys(this.data)) delete this.data[key as keyof PlanDocument];
    Object.assign(this.data, entries);
    this.picture = takePicture(this.data, this.picture);
    this.#removedRecords.clear();
    planChanged(this.plan);
    this.commitAll();
  }

  /**
   * Takes over what became of this plan elsewhere. What did not change is shared with it, so that only what did is
   * drawn; without a merge, in which it may have changed all the same, only that is looked at.
   */
  takeOver(plan: PlanDocument, isMerged: boolean): void {
    if (!this.undoSurvives(plan)) this.#steps.clear();
    const before = this.picture;
    for (const key of Object.keys(this.plan)) if (!(key in plan)) delete this.plan[key as keyof PlanDocument];
    Object.assign(this.plan, plan);
    this.picture = takePicture(this.plan, before, isMerged ? undefined : noneTouched);
    planChanged(this.plan, foundChanges(this.plan, before, this.picture));
    this.revision++;
    this.scheduleSave();
    this.noteRecent();
    this.tellListeners();
  }

  /** Puts another plan in the place of this one and saves it. */
  async reset(plan: PlanDocument): Promise<void> {
    this.replaceAll(plan);
    await this.flush();
  }

  /** Makes a new id; the prefix tells the kind of record. */
  id(prefix: string): string {
    return randomId(prefix);
  }

  /** Leaves a tomb for something removed that no commit leaves one for. */
  bury(id: string, at?: IsoTime, prune?: boolean): void {
    bury(this.data, id, at, prune);
  }

  /** Whether a record may not take a new name because another has it; the person is told so. */
  nameRefused(kind: NamedKind, name: string, id: string, oldName?: string): boolean {
    if (oldName !== undefined && sameName(oldName, name)) return false;
    if (!nameTaken(this.data, kind, name, id)) return false;
    this.onNameClash?.(nameTakenMessage(kind, name));
    return true;
  }

  /** The name for a new record: the wanted one, or a free one like it, of which the person is told. */
  freeName(kind: NamedKind, name: string): string {
    const free = freeItemName(this.data, kind, name);
    if (free !== name.trim()) this.onNameClash?.(renamedMessage(kind, name, free));
    return free;
  }

  /** Notes the first time that a person gets somewhere; the calling operation commits. */
  milestone(name: string): void {
    const { settings } = this.data;
    const reached = settings.milestones ?? [];
    if (reached.includes(name)) return;
    settings.milestones = [...reached, name];
    trackEvent(`setup_${name}`);
  }
}
