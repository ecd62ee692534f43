import type { IsoTime } from '#foundation/basic-types.ts';
import { freeze } from '#foundation/plain-values.ts';
import { recordById } from '#foundation/records.ts';
import { sameName } from '#foundation/text.ts';
import { setFilterLaneTest } from '#plan/boards/column-rules.ts';
import { goneInGoogle, leftInGoogle } from '#plan/calendar/google-removals.ts';
import { type TaskChange, taskActivity } from '#plan/changes/activity.ts';
import { valuesIn } from '#plan/changes/change-lists.ts';
import { putInTrash, trashEntryOf, withRecordsOfEntry } from '#plan/changes/trash.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import { planChanged, planTouched } from '#plan/document/derived.ts';
import { takeEveryRecord } from '#plan/document/every-record.ts';
import type { ActorRef } from '#plan/document/history-types.ts';
import { randomId } from '#plan/document/ids.ts';
import {
  freeItemName,
  type NamedKind,
  nameTaken,
  nameTakenMessage,
  renamedMessage,
} from '#plan/document/names.ts';
import type { IncomingPlan, PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections } from '#plan/document/stamped-collections.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { bury, pruneTombs } from '#plan/document/tombs.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import { keepLastChanges } from '#plan/planning/last-change.ts';
import { laneFilterTakes } from '#plan/rules/rules.ts';
import { recordStamp } from '#plan/sync/merge-records.ts';
import { untouchedNextIn } from '#plan/tasks/task-series.ts';
import { ownRecord } from './own-records.ts';
import { dropIdleCopies, foundChanges, haveChanged, idleCopies, takePicture } from './plan-picture.ts';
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

const collectionsWithContents: ReadonlySet<string> = new Set(['lists', 'goals', 'notepads']);

/**
 * The tasks and notes that may lie on something that is gone after some changes were undone. These are all of them when
 * a list, goal or notebook may be gone.
 */
function possiblyHomeless(
  store: StoreCore,
  changes: readonly ChangeEntry[],
): Pick<PlanDocument, 'tasks' | 'notes'> {
  if (changes.some(({ key }) => collectionsWithContents.has(key))) {
    store.editAll();
    return store.data;
  }
  const idsIn = (collection: 'tasks' | 'notes') =>
    changes.flatMap((change) => (change.k === 'item' && change.key === collection ? change.id : []));
  return {
    tasks: idsIn('tasks').flatMap((id) => store.edit('tasks', id) ?? []),
    notes: idsIn('notes').flatMap((id) => store.edit('notes', id) ?? []),
  };
}

type Changeable<Item> = { -readonly [Field in keyof Item]: Item[Field] };

/** A collection whose records are found by their ids. */
type Collection = {
  [Name in keyof PlanDocument]-?: NonNullable<PlanDocument[Name]> extends { id: string }[] ? Name : never;
}[keyof PlanDocument];

/** An operation while it runs. */
interface Running {
  /** Whether it is part of an undo step already, or must not open any. */
  hasStep: boolean;
  /** Whether it is committed quietly. */
  isQuiet: boolean;
  /** Whether no history mentions its changes. */
  isSilent: boolean;
}

const begun = (hasStep = false): Running => ({ hasStep, isQuiet: false, isSilent: false });

/**
 * The base of every operation of the plan store: changing, committing and undoing.
 *
 * An operation that can be undone calls `checkpoint` before its first change (or wraps everything in `batch`), and
 * takes the records that it changes with `edit`. When the outermost operation ends, what has changed is committed: it
 * gets stamps, tombs, history and activity, and is saved and shown.
 */
export class StoreCore extends SavedPlan {
  /** The person at this device. */
  me: ActorRef = { name: 'You' };

  /** Shows a message about a name that is taken. */
  onNameClash: ((message: string) => void) | undefined;
  onNothingToUndo: (() => void) | undefined;
  /** Told what is going to become of this plan after a change from elsewhere, while it is still as it was. */
  onTakeOver: ((plan: PlanDocument) => void) | undefined;

  /**
   * Ids of tasks that the person deleted, whose Google tasks are therefore deleted too. The operation that deletes them
   * adds them.
   */
  readonly deletedByHand = new Set<string>();
  /** Ids of tasks made in the current turn of the event loop. */
  readonly fresh = new Set<string>();
  /** Ids of tasks whose impact was filled in by default in the current turn. */
  readonly impactDefaulted = new Set<string>();
  /** Set before a commit that must write neither activity nor history. */
  quietActivity = false;

  #actorOverride: ActorRef | undefined;
  #actedAt: IsoTime | undefined;
  /** The operation that is running now. */
  #running: Running | undefined;
  #discarding = false;
  readonly #steps = new UndoSteps(this.plan, () => this.picture);
  #undoAim: UndoStep | undefined;
  /** The undo step into which each field and editor has last written. */
  readonly #written = new WeakMap<object, UndoStep>();
  // Removed records, kept so that one that comes back is compared with what it was, and not taken for a new one.
  readonly #removedRecords = new Map<string, NonNullable<RecordVersions['before']>>();

  constructor(data: IncomingPlan, repo: PlanKeeper, stored?: KnownPlan) {
    super(data, repo, stored);
    setFilterLaneTest((filter, task) => laneFilterTakes(this.data, filter, task));
  }

  /**
   * Tells that the plan has changed. Taking a record does this, and the end of every operation. An operation calls this
   * only if it reads a grouping of the plan after its own changes.
   */
  touched(): void {
    planTouched(this.plan);
  }

  /**
   * Gives a record in order to change it, named by collection and id, or given directly. Records of the plan never
   * change: this puts a copy into the place of the record, or finds the copy that is there already. It can be changed
   * until the running operation ends.
   */
  edit<Name extends Collection>(
    collection: Name,
    id: string | null | undefined,
  ): NonNullable<PlanDocument[Name]>[number] | undefined;
  edit<Item extends object | undefined>(record: Item): Changeable<Item>;
  edit(from: Collection | object | undefined, id?: string | null): object | undefined {
    const record = typeof from === 'string' ? recordById<{ id: string }>(this.plan[from], id) : from;
    const own = record && ownRecord(this.plan, record);
    // If the copy is not changed, it goes again, and nothing that is worked out from it may stay.
    if (own !== record) this.touched();
    return own;
  }

  /** Takes every record, for the few operations that may change any. */
  editAll(): void {
    // Whoever holds a copy from before must not write into it for nothing.
    freeze(Object.values(this.plan).filter(Array.isArray));
    takeEveryRecord(this.plan);
    this.touched();
  }

  /** Opens an undo step that covers all changes until the running code ends or awaits something. */
  checkpoint(label: string): void {
    const running = this.#running;
    if (running?.hasStep) return;
    if (running) {
      // What was changed before is not part of the step.
      this.#commitBetween();
      Object.assign(running, begun(true));
    }
    this.#openStep(label);
  }

  /**
   * Opens an undo step in which something is deleted: what it removes goes to the trash. Within a batch, everything
   * that the batch removes goes there, whatever the label of the batch is.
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
    if (step.trashId) this.#commitBetween();
  }

  /**
   * Puts what some changes have removed into the trash, and returns the id of the new entry; undefined when nothing was
   * removed.
   */
  #putInTrash(changes: readonly ChangeEntry[]): string | undefined {
    const entry = trashEntryOf(this.data, changes, this.id('tr'));
    if (entry) putInTrash(this.data, entry);
    return entry?.id;
  }

  /**
   * Runs an operation. What it changes, also through the operations that it calls, is one undo step, and is committed
   * once at its end.
   */
  operate<T>(work: () => T): T {
    const outer = this.#running;
    const running = outer ?? begun();
    const { isQuiet } = running;
    this.#running = running;
    try {
      return work();
    } finally {
      if (outer) {
        // An operation within another one does not make that one quiet.
        outer.isQuiet &&= isQuiet;
        this.touched();
      } else this.#end(running);
    }
  }

  #end({ isQuiet, isSilent }: Running): void {
    this.#running = undefined;
    if (this.#hasChanged()) {
      this.#commit(isQuiet, isSilent);
      return;
    }
    this.quietActivity = false;
    // What was cached before still holds.
    planChanged(this.plan, new Map());
  }

  #hasChanged(): boolean {
    if (!haveChanged(this.plan, this.picture)) return false;
    dropIdleCopies(this.plan, this.picture);
    return haveChanged(this.plan, this.picture);
  }

  /** Commits what has changed so far. The running operation goes on with the records that it has not changed yet. */
  #commitBetween(): void {
    if (!haveChanged(this.plan, this.picture)) return;
    const running = this.#running;
    const taken = idleCopies(this.plan, this.picture);
    for (const { records, place, was } of taken) records[place] = was;
    this.#end(running ?? begun());
    for (const { records, place, is } of taken) records[place] = is;
    if (taken.length > 0) this.touched();
    this.#running = running;
  }

  /** Runs several operations as one undo step with one commit, and returns what they return. */
  batch<T>(label: string, work: () => T): T {
    return this.operate(() => {
      this.checkpoint(label);
      return work();
    });
  }

  /**
   * Stores what somebody is still writing or drawing. Everything that comes from one field or editor is one undo step,
   * until something else is done.
   */
  goOn(writer: object, label: string, work: () => void): void {
    if (this.#running) {
      work();
      return;
    }
    const before = this.#steps.lastChange;
    this.batch(label, work);
    const step = this.#steps.join(this.#written.get(writer), before);
    if (step) this.#written.set(writer, step);
  }

  /**
   * Like `batch`, for operations that wait for one another. Use it only for answers that are already there, such as
   * those of the plan's own calendar: anything else that happens meanwhile would become part of the step.
   */
  async batchInTurn<T>(label: string, work: () => Promise<T>): Promise<T> {
    if (this.#running) return work();
    const step = this.#openStep(label, true);
    const running = begun(true);
    this.#running = running;
    try {
      return await work();
    } finally {
      this.#end(running);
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
   * Runs changes that the person did not make. They open no undo step, and one commit follows at the end, a quiet one
   * if asked. Histories mention these changes only when somebody else is named as the actor.
   */
  applying<T>(work: () => T, quiet = false): T {
    const running = this.#running;
    if (!running) return this.operate(() => this.applying(work, quiet));
    if (!running.hasStep) {
      // What was changed before is the person's.
      this.#commitBetween();
      Object.assign(running, { hasStep: true, isQuiet: quiet, isSilent: !this.#actorOverride });
    }
    return work();
  }

  /** The person or app that makes the current changes. */
  get actor(): ActorRef {
    return this.#actorOverride ?? this.me;
  }

  /**
   * Runs work in the name of somebody else. `at` is when they did it, for work that several devices repeat: what the
   * person has changed since then counts as later, whichever device hears of the work last.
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

  /** Whether somebody other than the person at this device is acting. */
  get actsForAnother(): boolean {
    return this.#actorOverride !== undefined;
  }

  /** Stamps what has changed, has it saved and tells the listeners. */
  commit(): void {
    if (!this.#running) this.#commit();
  }

  /**
   * Commits bookkeeping, which is saved but causes no redraw and does not count as unsaved. An operation that calls
   * this is committed so at its end.
   */
  commitQuiet(): void {
    if (this.#running) this.#running.isQuiet = true;
    else this.#commit(true);
  }

  #commit(isQuiet = false, isSilent = false): void {
    if (!isQuiet) this.revision++;
    // This comes first, because a screen that can't be drawn must not keep the change from being saved.
    this.scheduleSave();
    this.#record(isQuiet || isSilent || this.quietActivity);
    if (!isQuiet) this.tellListeners();
  }

  /** Writes activity, stamps, tombs and history for all that has changed since the last commit. */
  #record(withoutHistory: boolean): void {
    this.touched();
    const before = this.picture;
    const at = new Date().toISOString();
    const changes = new Map(
      stampedCollections.map(({ key }) => [key, versionsIn(before, this.plan, key)] as const),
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
    for (const [key, field] of selfStampedCollections) {
      for (const versions of versionsIn(before, this.plan, key))
        followOwnStamp(versions, field, this.data.tombs);
    }
    for (const collection of stampedCollections) {
      for (const versions of changes.get(collection.key) ?? []) {
        stampRecord(collection, versions, at, this.data.tombs, this.#actedAt);
      }
    }
    this.#rememberRemoved([...changes.values()].flat(), at);
    this.#writeHistories(changes, withoutHistory, this.#actedAt ?? at);
    this.picture = takePicture(this.plan, before);
    planChanged(this.plan, foundChanges(this.plan, before, this.picture));
    this.noteRecent();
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
      const left = leftInGoogle(this.data, before as unknown as Task, byHand, at);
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
          if (!silent) writeHistory(this.data, kind, versions, this.actor, at);
        } else if (versions.after) {
          this.#removedRecords.delete(versions.id);
          if (!silent) writeHistory(this.data, kind, { ...versions, before }, this.actor, at);
        } else this.#removedRecords.set(versions.id, before);
      }
    }
  }

  /**
   * Forgets the steps about some records or pictures that no longer have anything to undo. To be called when what they
   * did was taken back in another way.
   */
  forgetSpentSteps(...ids: string[]): void {
    this.#steps.removeSpent(ids);
  }

  /** Undoes the newest step, or the one that `aimUndo` has set, and returns its label. */
  undo(): string | undefined {
    // This can be what is still going on.
    if (this.#running) this.#commitBetween();
    const step = this.#undoAim ?? this.#steps.lastChange;
    this.#undoAim = undefined;
    return this.undoThis(step);
  }

  /**
   * Undoes one step and keeps what was done after it; returns the step's label. What the step had added goes to the
   * trash: with one Ctrl+Z too many, people take back what they still need.
   */
  undoThis(step: UndoStep | undefined): string | undefined {
    if (step) this.#steps.keepUsedNext(step);
    const added = step ? this.#steps.removalOfAdded(step) : [];
    const trashed = step?.trashId && recordById(this.data.trash, step.trashId);
    if (trashed) {
      // What another device has kept stays as it is there.
      const valueHere = valuesIn(this.data);
      const changes = trashed.changes.filter((change) => valueHere(change) === undefined);
      step.changes = withRecordsOfEntry(step.changes, { changes });
    }
    const keepTimes = keepLastChanges(this.data, step?.changes ?? []);
    const dropped = untouchedNextIn(this.data, step?.changes ?? []);
    if (!step || !this.#steps.takeBack(step)) {
      this.onNothingToUndo?.();
      return undefined;
    }
    this.operate(() => {
      // Nobody needs the Google task of a next occurrence whose task is open again.
      for (const { id } of dropped) this.deletedByHand.add(id);
      findHomes(this.data, possiblyHomeless(this, step.changes));
      this.#putInTrash(added);
      if (step.trashId) this.data.trash = this.data.trash?.filter((entry) => entry.id !== step.trashId) ?? [];
      this.quietActivity = true;
    });
    keepTimes();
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

  /** The newest step, even while its operation is still running. A toast about what was just done keeps it. */
  get lastUndo(): UndoStep | undefined {
    return this.#steps.last;
  }

  /** What `undo` would take back now. */
  get undoLabel(): string | undefined {
    return this.#steps.lastChange?.label;
  }

  /** The newest step that `undoThis` can take back. */
  newestUndo(): UndoStep | undefined {
    return this.#steps.lastChange;
  }

  /** When the last step was made that still stands but can't be taken back any more. */
  get undoForgottenAt(): number {
    return this.#steps.forgottenAt;
  }

  get canUndo(): boolean {
    return this.#steps.lastChange !== undefined;
  }

  /** Whether every step could also be undone in another plan. */
  undoSurvives(plan: PlanDocument): boolean {
    return this.#steps.survive(plan);
  }

  /** Replaces this plan with another one. The undo steps stay if all of them still apply. */
  replaceAll(plan: PlanDocument): void {
    if (!this.undoSurvives(plan)) this.#steps.clear();
    // Copied first: the new plan may be this one.
    const entries = { ...plan };
    for (const key of Object.keys(this.data)) delete this.data[key as keyof PlanDocument];
    Object.assign(this.data, entries);
    this.picture = takePicture(this.data, this.picture);
    this.#removedRecords.clear();
    planChanged(this.plan);
    this.commit();
  }

  /**
   * Takes over what became of this plan elsewhere. Records that are the same as before stay, so that only the changes
   * are drawn. The undo steps stay if all of them still apply.
   */
  takeOver(plan: PlanDocument): void {
    this.onTakeOver?.(plan);
    if (!this.undoSurvives(plan)) this.#steps.clear();
    const before = this.picture;
    for (const key of Object.keys(this.plan)) if (!(key in plan)) delete this.plan[key as keyof PlanDocument];
    Object.assign(this.plan, plan);
    dropIdleCopies(this.plan, before);
    this.picture = takePicture(this.plan, before);
    planChanged(this.plan, foundChanges(this.plan, before, this.picture));
    this.revision++;
    this.scheduleSave();
    this.noteRecent();
    this.tellListeners();
  }

  /** Replaces this plan with another one and saves it. */
  async reset(plan: PlanDocument): Promise<void> {
    this.replaceAll(plan);
    await this.flush();
  }

  /** Makes a new id; the prefix tells the kind of record. */
  id(prefix: string): string {
    return randomId(prefix);
  }

  /** Leaves a tomb for something that was removed, where no commit does that. */
  bury(id: string, at?: IsoTime, prune?: boolean): void {
    bury(this.data, id, at, prune);
  }

  /** Whether a record may not get a new name because another one has it. The person is then told. */
  nameRefused(kind: NamedKind, name: string, id: string, oldName?: string): boolean {
    if (oldName !== undefined && sameName(oldName, name)) return false;
    if (!nameTaken(this.data, kind, name, id)) return false;
    this.onNameClash?.(nameTakenMessage(kind, name));
    return true;
  }

  /** The name for a new record: the wanted one or, if that is taken, a similar free one. The person is told of that. */
  freeName(kind: NamedKind, name: string): string {
    const free = freeItemName(this.data, kind, name);
    if (free !== name.trim()) this.onNameClash?.(renamedMessage(kind, name, free));
    return free;
  }

  /** Notes that a person has reached something for the first time; the calling operation commits. */
  milestone(name: string): void {
    const { settings } = this.data;
    const reached = settings.milestones ?? [];
    if (reached.includes(name)) return;
    settings.milestones = [...reached, name];
    trackEvent(`setup_${name}`);
  }
}
