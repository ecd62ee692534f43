import { planChanged } from '#foundation/derived.ts';
import { sameName } from '#foundation/text.ts';
import type { IsoTime } from './model/basic-types.ts';
import { applyChanges, changeStillHolds, diffPlan } from './model/change-lists.ts';
import type { ChangeEntry } from './model/change-types.ts';
import type { ActorRef } from './model/history-types.ts';
import { randomId } from './model/ids.ts';
import { freeItemName, type NamedKind, nameTaken, nameTakenMessage, renamedMessage } from './model/names.ts';
import type { PlanDocument } from './model/plan-document.ts';
import { stampedCollections, untimedTaskFields } from './model/stamped-collections.ts';
import { bury } from './model/tombs.ts';
import { trackEvent } from './model/usage-hooks.ts';

/** Where a store saves its plan. */
export interface PlanKeeper {
  /** Resolves when the plan is stored; `text` is the plan as JSON. */
  save(plan: PlanDocument, text: string): Promise<void>;
  /** For a page that is going away: returns before the plan is stored. */
  saveSync?(plan: PlanDocument, text: string): void;
}

/** One operation that the person can take back. */
export interface UndoStep {
  label: string;
  /** The plan when the step opened; gone once the changes are known. */
  before?: PlanDocument;
  changes: ChangeEntry[];
  /** It goes to the trash once its changes are known. */
  trash: boolean;
  trashId?: string;
}

const undoLimit = 12;
const saveDelayMs = 150;

/** What every operation of the plan store stands on: changing, committing, undoing and saving. */
export class StoreCore {
  /** The plan; only store operations change it. */
  readonly data: PlanDocument;
  readonly repo: PlanKeeper;
  /** The person at this device, and whoever acts instead inside `asActor`. */
  me: ActorRef = { name: 'You' };
  actorOverride: ActorRef | undefined;

  /** Shows a message about a name that is taken. */
  onNameClash: ((message: string) => void) | undefined;
  onNothingToUndo: (() => void) | undefined;
  onSaved: ((revision: number, at: IsoTime) => void) | undefined;
  beforeSave: (() => Promise<void>) | undefined;
  /** Runs a save so that no other tab saves at the same time. */
  saveLock: ((save: () => Promise<void>) => Promise<void>) | undefined;

  /** Number of commits so far. */
  revision = 0;
  savedRevision = 0;
  saveError: string | undefined;
  /** When saving first failed since the last good save. */
  saveErrorAt: IsoTime | undefined;
  lastSavedAt: IsoTime | undefined;

  /** Ids of tasks that the person deleted; an operation adds them before it commits. */
  readonly deletedByHand = new Set<string>();
  /** Ids of tasks made in the current turn of the event loop. */
  readonly fresh = new Set<string>();
  /** Ids of tasks whose impact was filled in by default in the current turn. */
  readonly impactDefaulted = new Set<string>();
  /** The commit that follows writes neither activity nor history. */
  quietActivity = false;

  readonly #listeners = new Set<() => void>();
  #undoStack: UndoStep[] = [];
  #undoAim: UndoStep | undefined;
  #batching = false;
  #discarding = false;
  #saveTimer: ReturnType<typeof setTimeout> | undefined;
  readonly #signatures = new Map<string, Map<string, string>>();

  constructor(data: PlanDocument, repo: PlanKeeper) {
    this.data = data;
    this.repo = repo;
    this.touched();
    this.primeSigs();
  }

  /** Calls a function after every commit; the result ends that. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Tells that the plan has changed before the commit that will tell it anyway, for an operation that reads groupings. */
  touched(): void {
    planChanged(this.data);
  }

  /** Opens an undo step around all that the caller now changes without awaiting anything. */
  checkpoint(label: string): void {
    if (this.#batching) return;
    const last = this.#undoStack.at(-1);
    if (last) this.#settle(last);
    const step: UndoStep = {
      label,
      before: structuredClone(this.data),
      changes: [],
      trash: !this.#discarding && /^Deleted\b/.test(label),
    };
    this.#undoStack.push(step);
    if (this.#undoStack.length > undoLimit) this.#undoStack.shift();
    queueMicrotask(() => this.#settle(step));
  }

  /** Runs several operations as one undo step with one commit, and returns what they return. */
  batch<T>(label: string, work: () => T): T {
    if (this.#batching) return work();
    this.checkpoint(label);
    this.#batching = true;
    try {
      return work();
    } finally {
      this.#batching = false;
      this.commit();
    }
  }

  /** Runs operations whose deletions do not go to the trash. */
  discard<T>(work: () => T): T {
    this.#discarding = true;
    try {
      return work();
    } finally {
      this.#discarding = false;
    }
  }

  /** Runs changes that do not come from the person: no undo step, no history, one commit or quiet commit. */
  applying<T>(work: () => T, quiet = false): T {
    if (this.#batching) return work();
    this.#batching = true;
    try {
      return work();
    } finally {
      this.#batching = false;
      if (quiet) this.commitQuiet();
      else this.commit();
    }
  }

  /** Finishes a change: stamps it, tells the subscribers and schedules a save. */
  commit(): void {
    if (this.#batching) return;
    this.revision++;
    this.#finishChange();
    for (const listener of this.#listeners) listener();
    this.#scheduleSave();
  }

  /** Finishes bookkeeping that is saved but neither redrawn nor counted as unsaved. */
  commitQuiet(): void {
    if (this.#batching) return;
    this.#finishChange();
    this.#scheduleSave();
  }

  #finishChange(): void {
    this.touched();
    this.quietActivity = false;
    this.stampChanged();
  }

  /** Takes back the aimed or the newest step and returns its label. */
  undo(): string | undefined {
    const step = this.#undoAim ?? this.#undoStack.at(-1);
    this.#undoAim = undefined;
    return this.undoThis(step);
  }

  /** Takes back one step, whatever came after it, and returns its label. */
  undoThis(step: UndoStep | undefined): string | undefined {
    const position = step ? this.#undoStack.indexOf(step) : -1;
    if (!step || position < 0) {
      this.onNothingToUndo?.();
      return undefined;
    }
    this.#undoStack.splice(position, 1);
    this.#settle(step);
    applyChanges(this.data, step.changes);
    if (step.trashId) this.data.trash = this.data.trash?.filter((entry) => entry.id !== step.trashId) ?? [];
    this.quietActivity = true;
    this.commit();
    return step.label;
  }

  /** Runs work in which `undo` takes back the given step instead of the newest. */
  aimUndo<T>(step: UndoStep | undefined, work: () => T): T {
    const aim = this.#undoAim;
    this.#undoAim = step;
    try {
      return work();
    } finally {
      this.#undoAim = aim;
    }
  }

  get lastUndo(): UndoStep | undefined {
    return this.#undoStack.at(-1);
  }

  get undoLabel(): string | undefined {
    return this.lastUndo?.label;
  }

  get canUndo(): boolean {
    return this.#undoStack.length > 0;
  }

  #settle(step: UndoStep): void {
    if (!step.before) return;
    step.changes = diffPlan(step.before, this.data);
    delete step.before;
  }

  /** Whether every step could still be taken back if the plan were replaced by another. */
  undoSurvives(plan: PlanDocument): boolean {
    for (const step of this.#undoStack) this.#settle(step);
    return this.#undoStack.every((step) =>
      step.changes.every((change) => changeStillHolds(this.data, plan, change)),
    );
  }

  get hasUnsaved(): boolean {
    return this.revision !== this.savedRevision;
  }

  #scheduleSave(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = setTimeout(() => {
      this.#saveTimer = undefined;
      void this.persist();
    }, saveDelayMs);
  }

  /** Saves now. */
  async persist(): Promise<void> {
    const { revision } = this;
    await this.repo.save(this.data, JSON.stringify(this.data));
    this.savedRevision = revision;
  }

  /** Makes a new id; the prefix tells the kind of record. */
  id(prefix: string): string {
    return randomId(prefix);
  }

  /** Leaves a tomb for a record that no commit leaves one for. */
  bury(id: string, at?: IsoTime, prune?: boolean): void {
    bury(this.data, id, at, prune);
  }

  /** Whether a new name of a record is refused because another one has it; the person is told so. */
  nameRefused(kind: NamedKind, name: string, id: string, oldName?: string): boolean {
    if (oldName !== undefined && sameName(oldName, name)) return false;
    if (!nameTaken(this.data, kind, name, id)) return false;
    this.onNameClash?.(nameTakenMessage(kind, name));
    return true;
  }

  /** The name to give a new record: the wanted one or a free one like it; the person is told when it differs. */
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

  /** Takes the records as they are for unchanged. */
  primeSigs(): void {
    this.stampChanged(true);
  }

  /** Stamps what changed since the last commit and leaves tombs for what is gone. */
  stampChanged(priming = false): Set<string> {
    const now = new Date().toISOString();
    const changed = new Set<string>();
    for (const { key, unsigned, stamps } of stampedCollections) {
      const old = this.#signatures.get(key) ?? new Map<string, string>();
      const signatures = new Map<string, string>();
      this.#signatures.set(key, signatures);
      for (const record of (this.data[key] ?? []) as unknown as Record<string, unknown>[]) {
        const id = String(record.id);
        const signed = Object.entries(record).filter(([field]) => !unsigned.has(field));
        const signature = stamps ? JSON.stringify(Object.fromEntries(signed)) : '';
        signatures.set(id, signature);
        const was = old.get(id);
        if (priming || was === signature) continue;
        changed.add(id);
        if (stamps) record.updatedAt = now;
        if (key === 'tasks' && was !== undefined) stampFields(record, JSON.parse(was), now);
      }
      for (const id of old.keys()) if (!priming && !signatures.has(id)) this.bury(id, now);
    }
    return changed;
  }
}

function stampFields(task: Record<string, unknown>, was: Record<string, unknown>, now: IsoTime): void {
  const fields = new Set([...Object.keys(was), ...Object.keys(task)]);
  const changed = [...fields].filter(
    (field) =>
      !untimedTaskFields.has(field) &&
      JSON.stringify(was[field] ?? null) !== JSON.stringify(task[field] ?? null),
  );
  if (changed.length === 0) return;
  task.fieldAt = { ...(task.fieldAt as object), ...Object.fromEntries(changed.map((field) => [field, now])) };
}
