import { recordById } from '#foundation/records.ts';
import {
  applyChanges,
  changesStillHold,
  isPlainObject,
  joinedChanges,
  writtenFields,
} from '#plan/changes/change-lists.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { diffPictures, type PlanPicture } from './plan-picture.ts';

/** One operation that the person can take back. */
export interface UndoStep {
  readonly label: string;
  /** When it was opened or last went on, in milliseconds since the page was loaded. */
  at: number;
  /** The changes that undo the step; empty until the operation has ended. */
  changes: readonly ChangeEntry[];
  /** The next occurrences of tasks that it has made, as they were then. */
  nextTasks?: readonly Task[];
  /** Whether something was deleted on purpose. */
  isDeletion?: boolean;
  /** The id of the trash entry that came from it. */
  trashId?: string | undefined;
  /** Whether the step was undone. */
  isTakenBack?: boolean;
}

/** A step whose changes are not known yet. */
interface OpenStep {
  /** The plan when the step opened. */
  before: PlanPicture;
  /** Called once the step's changes are known. */
  settled: (step: UndoStep) => void;
  /** Whether it goes on until it is settled. */
  isHeld: boolean;
}

const undoLimit = 12;

/** The next occurrences that came with a change of the tasks before them, as they are in a picture. */
function nextTasksIn(picture: PlanPicture, changes: readonly ChangeEntry[]): Task[] {
  const ofTasks = changes.filter((change) => change.k === 'item').filter(({ key }) => key === 'tasks');
  const added = new Set(ofTasks.flatMap(({ id, before }) => (before === undefined ? id : [])));
  const tasks = picture.get('tasks');
  if (added.size === 0 || added.size === ofTasks.length || !tasks?.by) return [];
  const changed = new Set(ofTasks.flatMap(({ id, after }) => (after === undefined ? [] : id)));
  return (tasks.records as readonly Task[]).filter(
    ({ id, spawnedFrom }) => spawnedFrom && added.has(id) && changed.has(spawnedFrom),
  );
}

/** Whether a change has only given a board columns, so that something could be put into one. */
const gaveColumns = ({ before, after }: Extract<ChangeEntry, { k: 'item' }>): boolean =>
  isPlainObject(before) &&
  isPlainObject(after) &&
  writtenFields(before, after).every((field) => field === 'lanes');

const records: readonly string[] = ['updatedAt', 'fieldAt', 'history'];

/** Leaves out what only records a change, and fields that are explicitly empty. */
const contentOnly = (name: string, value: unknown): unknown =>
  records.includes(name) ? undefined : (value ?? undefined);

/** Whether undoing some changes would still change the content of the plan. */
function wouldChange(plan: PlanDocument, changes: readonly ChangeEntry[]): boolean {
  const touched = Object.fromEntries(
    changes.map(({ key }) => [key, structuredClone(plan[key as keyof PlanDocument])]),
  );
  const undone = { ...plan, ...touched, tombs: { ...plan.tombs } };
  applyChanges(undone, changes);
  const textOf = (from: PlanDocument, key: string) =>
    JSON.stringify(from[key as keyof PlanDocument], contentOnly);
  return Object.keys(touched).some((key) => textOf(undone, key) !== textOf(plan, key));
}

/** The newest operations on a plan, which Ctrl+Z and the buttons of toasts take back. */
export class UndoSteps {
  readonly #plan: PlanDocument;
  /** Gives the plan as it was at the last commit. */
  readonly #committed: () => PlanPicture;
  readonly #open = new Map<UndoStep, OpenStep>();
  #steps: UndoStep[] = [];
  /** When the last step was made that still stands but can't be taken back any more. */
  forgottenAt = Number.NEGATIVE_INFINITY;

  constructor(plan: PlanDocument, committed: () => PlanPicture) {
    this.#plan = plan;
    this.#committed = committed;
  }

  /** The newest step. While its operation is running, it is not known yet whether it changes anything. */
  get last(): UndoStep | undefined {
    return this.#steps.at(-1);
  }

  /** The newest step that changed something. */
  get lastChange(): UndoStep | undefined {
    this.#settleAll();
    return this.last;
  }

  /**
   * Opens a step that covers all changes until the running code ends or awaits something. A held step covers more: it
   * goes on until it is settled.
   */
  open(label: string, settled: OpenStep['settled'], isHeld = false): UndoStep {
    if (this.last) this.settle(this.last);
    const step: UndoStep = { label, at: performance.now(), changes: [] };
    this.#open.set(step, { before: this.#committed(), settled, isHeld });
    this.#steps.push(step);
    if (!isHeld) queueMicrotask(() => this.settle(step));
    return step;
  }

  /** Finds out what a step has changed, once it is over. A step that changed nothing is removed. */
  settle(step: UndoStep): void {
    const open = this.#open.get(step);
    if (!open) return;
    this.#open.delete(step);
    step.changes = diffPictures(open.before, this.#committed());
    if (step.changes.length === 0) {
      this.#steps = this.#steps.filter((other) => other !== step);
      return;
    }
    step.nextTasks = nextTasksIn(this.#committed(), step.changes);
    for (const { at } of this.#steps.splice(0, this.#steps.length - undoLimit)) this.forgottenAt = at;
    open.settled(step);
  }

  /**
   * Adds the newest operation to a step, if it came right after that step. Returns the step that covers the operation
   * now; `before` was the newest step until then.
   */
  join(step: UndoStep | undefined, before: UndoStep | undefined): UndoStep | undefined {
    const newest = this.lastChange;
    if (!newest || newest === before) return step;
    if (!step || step !== before) return newest;
    step.changes = joinedChanges(step.changes, newest.changes);
    step.at = newest.at;
    const isEmpty = step.changes.length === 0;
    this.#steps = this.#steps.filter((other) => other !== newest && !(isEmpty && other === step));
    return step;
  }

  #settleAll(): void {
    for (const [step, { before, isHeld }] of this.#open) {
      if (!isHeld || before !== this.#committed()) this.settle(step);
    }
  }

  /**
   * Undoes a step's changes and keeps what was done after it; returns whether the plan is now without them. The step
   * may turn out to have changed nothing, because a toast gets hold of it before that is known.
   */
  takeBack(step: UndoStep): boolean {
    // The newest step may still be open, and must not include what is undone now.
    this.#settleAll();
    if (step.changes.length === 0) return true;
    if (!this.#steps.includes(step)) return false;
    this.#steps = this.#steps.filter((other) => other !== step);
    applyChanges(this.#plan, step.changes);
    step.isTakenBack = true;
    return true;
  }

  /**
   * Leaves out of a step the next occurrences of tasks in which somebody has written since. They stay, as when their
   * task is marked not done.
   */
  keepUsedNext(step: UndoStep): void {
    const used = (step.nextTasks ?? []).filter((made) => {
      const next = recordById(this.#plan.tasks, made.id);
      return next && writtenFields({ ...made }, { ...next }).some((field) => field !== 'order');
    });
    if (used.length === 0) return;
    step.changes = step.changes.filter(
      (change) => change.k !== 'item' || change.key !== 'tasks' || !recordById(used, change.id),
    );
  }

  /**
   * The changes that remove the records that a step has added, as they are now. There are none if it has also changed
   * others: what it added then came by itself, such as the next one of a repeating task. A board that only got its
   * columns doesn't count.
   */
  removalOfAdded({ changes }: UndoStep): ChangeEntry[] {
    const items = changes.filter((change) => change.k === 'item').filter((change) => !gaveColumns(change));
    if (items.some(({ index }) => index >= 0)) return [];
    return items.flatMap((change) => {
      const records = this.#plan[change.key as keyof PlanDocument] as { id: string }[] | undefined;
      const record = recordById(records, change.id);
      return record ? [{ ...change, before: structuredClone(record), index: 0 }] : [];
    });
  }

  /** Removes the steps about some records or pictures that no longer have anything to undo. */
  removeSpent(ids: readonly string[]): void {
    this.#settleAll();
    this.#steps = this.#steps.filter(({ changes }) => {
      const text = JSON.stringify(changes);
      return !ids.some((id) => text.includes(id)) || wouldChange(this.#plan, changes);
    });
  }

  /** Whether every step could also be undone in another plan. */
  survive(plan: PlanDocument): boolean {
    this.#settleAll();
    return changesStillHold(
      this.#plan,
      plan,
      this.#steps.flatMap(({ changes }) => changes),
    );
  }

  /** Forgets all steps, because they can't be taken back any more. */
  clear(): void {
    this.forgottenAt = this.last?.at ?? this.forgottenAt;
    this.#steps = [];
  }
}
