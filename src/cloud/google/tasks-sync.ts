import { withFreeLock } from '#cloud/named-locks.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { computed, Signal } from '#foundation/signals.ts';
import {
  googleErrorText,
  isOfflineError,
  ListGoneError,
  NeedsConsentError,
  PlanLeftError,
} from '#plan/calendar/google-access.ts';
import { type GoogleBoard, googleBoardKey } from '#plan/calendar/google-task-links.ts';
import { pendingGtaskChanges } from '#plan/calendar/google-tasks-fields.ts';
import { emptySyncFacts, type SyncChannel, type SyncFacts, syncSpacing } from '#plan/sync/sync-facts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  BoardSync,
  type GoogleWaiter,
  sendRemovals,
  type TasksAtGoogle,
  type TasksRun,
} from './board-sync.ts';
import type { GoogleCalendarClient } from './calendar-client.ts';

/** How many Google tasks a sync may delete that the person hasn't deleted themselves. */
const otherDeletes = 5;

/** The functions of the Google client that are needed besides tasks. */
export type GoogleAccess = Pick<
  GoogleCalendarClient,
  | 'isConfigured'
  | 'isConnected'
  | 'hasEverConnected'
  | 'renewQuietly'
  | 'connect'
  | 'disconnect'
  | 'listCalendars'
  | 'listEvents'
>;

/** The result of syncing a board, as shown to the person. */
export interface BoardResult {
  said: string;
  ok: boolean;
  /** Whether access is missing. Only the person can grant it, so there is no point in continuing. */
  needsConsent?: true;
}

type BoardKind = GoogleBoard['kind'];

const without = <Value>(set: ReadonlySet<Value>, value: Value) =>
  new Set([...set].filter((each) => each !== value));

/** Syncs the lists that are linked to Google Tasks. */
export abstract class GoogleTasksSync {
  protected readonly store: PlanStore;
  protected readonly access: GoogleAccess;
  /** Tells the person why they are asked for access, or why it couldn't be granted. */
  onConsentNeeded: ((message: string) => void) | undefined;
  /**
   * Loads changes from the person's other devices. Without this, tasks that another device has already sent to Google
   * would be taken for new ones.
   */
  catchUp: (() => Promise<unknown>) | undefined;

  readonly #tasks: TasksAtGoogle;
  readonly #isRunning = new Signal(false);
  readonly #isOffline = new Signal(false);
  readonly #error = new Signal<string | null>(null);
  /** The last result for each board. */
  readonly #said = new Signal<ReadonlyMap<string, string>>(new Map());
  readonly #syncing = new Signal<ReadonlySet<string>>(new Set());
  /** The boards whose Google list no longer exists. */
  readonly #missing = new Signal<ReadonlySet<string>>(new Set());
  readonly #wholeReads = new Map<string, number>();
  #budget = { left: otherDeletes };
  #disconnections = 0;

  constructor(store: PlanStore, access: GoogleAccess, tasks: TasksAtGoogle) {
    this.store = store;
    this.access = access;
    this.#tasks = tasks;
  }

  /** Identifies the plan and its current connection. Answers that arrive after it has changed are ignored. */
  get connection(): string {
    return `${this.#disconnections} ${this.store.nameOfPlan() ?? ''}`;
  }

  /** Creates a function that waits for answers, and fails if the connection has changed in the meantime. */
  protected waiter(): GoogleWaiter {
    const { connection } = this;
    return async (given) => {
      await Promise.allSettled([given]);
      if (this.connection !== connection) throw new PlanLeftError();
      return given;
    };
  }

  /** The boards that are linked to a Google list. */
  linked(): ReturnType<PlanStore['linkedGtaskBoards']> {
    return this.store.linkedGtaskBoards();
  }

  /** Whether a channel was connected on this device, but now needs the person to connect it again. */
  protected lapsed(channel: SyncChannel, lastSyncedAt: IsoTime | null, now: Date): boolean {
    const { access } = this;
    if (!access.isConfigured() || !access.hasEverConnected() || access.isConnected()) return false;
    // The caller may have passed an older time, but this is read again when the access changes.
    const time = Math.max(now.getTime(), Date.now());
    return !lastSyncedAt || time - Date.parse(lastSyncedAt) >= syncSpacing[channel];
  }

  /** The combined sync state of all linked lists. */
  tasksFacts(now: Date): SyncFacts {
    return computed(() => {
      const boards = this.linked();
      if (!boards.length) return { ...emptySyncFacts };
      const waiting = boards.map(({ kind, id, syncedAt }) =>
        pendingGtaskChanges(this.store.tasksForGoogle(kind, id), syncedAt),
      );
      const [pendingSince = null] = waiting.flatMap(({ oldest }) => oldest ?? []).sort();
      const [first = null] = boards.map(({ syncedAt }) => syncedAt ?? '').sort();
      const lastSyncedAt = first || null;
      // A missing list isn't requested again, but it counts as out of sync until another one is chosen.
      const left = boards.find(({ kind, id }) => this.listMissing(kind, id));
      return {
        configured: this.access.isConfigured(),
        connected: this.access.isConnected(),
        running: this.#isRunning.value,
        pendingSince,
        pendingCount: waiting.reduce((sum, { count }) => sum + count, 0),
        lastSyncedAt,
        lastError: this.#error.value ?? (left ? this.saidAbout(left.kind, left.id) : null),
        needsAuth: this.lapsed('tasks', lastSyncedAt, now),
        offline: this.#isOffline.value,
      };
    });
  }

  /** Results mention tasks, so they must not be shown for a list with the same id in another plan. */
  #keyOf(board: GoogleBoard): string {
    return `${this.connection} ${googleBoardKey(board)}`;
  }

  /** The last result for a board. */
  saidAbout(kind: BoardKind, id: string): string {
    return this.#said.value.get(this.#keyOf({ kind, id })) ?? '';
  }

  isSyncing(kind: BoardKind, id: string): boolean {
    return this.#syncing.value.has(this.#keyOf({ kind, id }));
  }

  /** Whether the Google list of a board no longer exists. */
  listMissing(kind: BoardKind, id: string): boolean {
    return this.#missing.value.has(this.#keyOf({ kind, id }));
  }

  /** To be called when the person has chosen another Google list for a board, or none. */
  clearMissing(kind: BoardKind, id: string): void {
    const key = this.#keyOf({ kind, id });
    this.#missing.value = without(this.#missing.value, key);
    this.#say(key, '');
  }

  #say(key: string, text: string): void {
    this.#said.value = new Map(this.#said.value).set(key, text);
  }

  protected forgetTasks(): void {
    this.#disconnections += 1;
    this.#said.value = new Map();
    this.#error.value = null;
  }

  #run(interactive: boolean): TasksRun {
    return {
      store: this.store,
      client: this.#tasks,
      budget: this.#budget,
      wholeReads: this.#wholeReads,
      interactive,
      wait: this.waiter(),
    };
  }

  /** Syncs all linked lists. The person is only asked for access if `interactive`. */
  async syncTasks(interactive = true): Promise<void> {
    if (this.#isRunning.value || !this.linked().length) return;
    this.#isRunning.value = true;
    this.#isOffline.value = false;
    this.#error.value = null;
    this.#budget = { left: otherDeletes };
    try {
      const run = this.#run(interactive);
      await run.wait(this.catchUp?.() ?? Promise.resolve());
      // Two devices may each have created a task for the same Google task.
      this.store.mergeTwinTasks();
      this.store.unlinkMovedGtasks();
      await sendRemovals(run);
      for (const { kind, id } of this.linked()) {
        if (this.listMissing(kind, id)) continue;
        const { said, ok, needsConsent } = await this.syncBoard(kind, id, interactive);
        if (needsConsent) break;
        if (!ok) this.#error.value ??= said;
      }
    } catch (error) {
      if (error instanceof NeedsConsentError) this.tellConsent(error, interactive);
      else this.#noteFailure(error);
    } finally {
      this.#isRunning.value = false;
    }
  }

  protected tellConsent(error: NeedsConsentError, interactive: boolean): void {
    if (interactive) this.onConsentNeeded?.(error.message);
  }

  #noteFailure(error: unknown): void {
    if (error instanceof PlanLeftError) return;
    if (isOfflineError(error)) this.#isOffline.value = true;
    this.#error.value = googleErrorText(error);
  }

  /** Syncs one board, unless this is already happening here or in another tab. */
  async syncBoard(kind: BoardKind, id: string, interactive = true): Promise<BoardResult> {
    const listId = this.store.gtaskList(kind, id);
    const nothing = () => ({ said: this.saidAbout(kind, id), ok: true });
    if (!listId || this.isSyncing(kind, id)) return nothing();
    const sync = () => this.#syncBoardNow({ kind, id }, listId, interactive);
    return (await withFreeLock(`orvane.gtasks:${listId}`, sync)) ?? nothing();
  }

  async #syncBoardNow(board: GoogleBoard, listId: string, interactive: boolean): Promise<BoardResult> {
    const key = this.#keyOf(board);
    const isAlone = !this.#isRunning.value;
    if (isAlone) this.#budget = { left: otherDeletes };
    const before = this.#said.value.get(key) ?? '';
    this.#syncing.value = new Set([...this.#syncing.value, key]);
    this.#say(key, 'Syncing…');
    const end = (said: string, ok: boolean): BoardResult => {
      this.#say(key, said);
      return { said, ok };
    };
    try {
      const said = await new BoardSync(this.#run(interactive), board, listId).sync(isAlone);
      this.#missing.value = without(this.#missing.value, key);
      return end(said, true);
    } catch (error) {
      if (error instanceof PlanLeftError) return end('', true);
      if (error instanceof NeedsConsentError) {
        this.tellConsent(error, interactive);
        return { ...end(interactive ? error.message : before, true), needsConsent: true };
      }
      if (error instanceof ListGoneError) this.#missing.value = new Set([...this.#missing.value, key]);
      if (isOfflineError(error)) this.#isOffline.value = true;
      return end(googleErrorText(error), false);
    } finally {
      this.#syncing.value = without(this.#syncing.value, key);
    }
  }
}
