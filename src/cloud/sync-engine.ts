import { removeStoredKey } from '#foundation/device-storage.ts';
import { setClockCheck } from '#foundation/known-clock.ts';
import { Reads, Signal, Trigger, track } from '#foundation/signals.ts';
import { planIsEmpty } from '#plan/document/empty-plan.ts';
import type { SyncFacts } from '#plan/sync/sync-facts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { AccountOperations, unwantedApp } from './account/account-operations.ts';
import { wereSignedOut } from './account/account-session.ts';
import { ClockWatch, clockOff, isClockRight } from './account/device-clock.ts';
import {
  completeSession,
  forgetOauthStart,
  type Session,
  sessionFromUrlHash,
  sessionKey,
  storedSession,
  tookFreshOauthStart,
} from './account/session.ts';
import { SupabaseError } from './backend-error.ts';
import { DevicePlan } from './device-plan.ts';
import { forgetSentImages, sendWaitingImages, settleImages } from './image-store.ts';
import { withLock } from './named-locks.ts';
import { waitingPhotos } from './photo-storage.ts';
import { SyncCycle } from './sync-cycle.ts';
import { forgetPerson, pruneKeptCopies, readSyncMeta, syncMetaKey, writeSharedJson } from './sync-meta.ts';
import { type SyncState, statusText } from './sync-status.ts';

const pushDelayMs = 2500;
const cycleEveryMs = 60_000;
/** On a bad line, the person doesn't have to wait longer for the account's plan. */
const longestWaitMs = 20_000;

/** The state of syncing, as shown to the person. */
export interface SyncStatus {
  state: SyncState;
  detail: string;
  /** The storage key of the copy that was made at the last conflict. */
  keptCopyKey: string | undefined;
}

/**
 * Syncs the plan with the account, where it is stored as one row with a revision.
 *
 * Every device writes the whole plan, but only if the account still has the revision that the device knows. Otherwise
 * it merges both plans and writes again. A cycle runs a moment after an edit, when the person comes back to the page or
 * the browser to the network, and every minute. After one that didn't reach the account, the next of these is awaited.
 */
export class SyncEngine extends AccountOperations {
  readonly plan: DevicePlan;
  protected readonly onChange: () => void;
  /**
   * Called at sign-out with a function for requests that still has the old session, to end what acts on the person's
   * behalf elsewhere.
   */
  onSignOut:
    | ((rest: (method: string, path: string, body?: unknown) => Promise<unknown>) => Promise<unknown>)
    | undefined;
  /** Called when the person has signed out, here or in another tab, and their plan has left the device. */
  onPlanLeft: (() => void) | undefined;
  /** Loads the page again when somebody else has signed in, because much of it still remembers the last person. */
  beginAnew: (() => void) | undefined;
  /**
   * Called at the start, when the person comes back, and every minute, each time as soon as this device has the
   * account's plan.
   */
  onCaughtUp: (() => void) | undefined;
  /** The last plan of a person that this page has shown. Undefined if nobody was signed in since it was opened. */
  #personalPlan: string | undefined;

  #state: SyncState;
  readonly #changes = new Trigger();
  #lastError = '';
  #keptCopyKey: string | undefined;
  #copyNotKept = false;
  /** Taken from the address before other code interprets it as a page. */
  readonly #fromGoogle = sessionFromUrlHash();
  readonly #refusedGoogle = new Signal<string | undefined>(undefined);
  /** The user whose session this tab has last seen. */
  #seenUser: string | undefined;

  /** Whether it is known what the account has. "late" means that the person no longer waits for that. */
  readonly #answer = new Signal<'awaited' | 'late' | 'known'>('awaited');
  #running: Promise<void> | undefined;
  #again = false;
  #keepalive = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #listening = false;
  #watching = false;
  readonly #clock = new ClockWatch();
  readonly #pushedListeners = new Set<() => void>();

  /** `onChange` is called when syncing has come to rest, possibly with another plan. */
  constructor(store: PlanStore, onChange: () => void) {
    super();
    setClockCheck(isClockRight);
    this.plan = new DevicePlan(store);
    this.onChange = onChange;
    this.#state = this.client ? 'signed-out' : 'off';
    pruneKeptCopies(2);
  }

  /**
   * Returns a part of the state, and makes screens that use it depend only on `#changes`. The sync meta that it is read
   * from changes with every edit, which would cause too many redraws.
   */
  #tell<Standing>(look: () => Standing): Standing {
    track(this.#changes);
    return Reads.of(look).result;
  }

  get status(): SyncStatus {
    return this.#tell(() => {
      const detail = statusText(this.#state, readSyncMeta(), this.#lastError);
      return { state: this.#state, detail, keptCopyKey: this.#keptCopyKey };
    });
  }

  /** The sync state in the form that is used for all channels. */
  get facts(): SyncFacts {
    const photos = waitingPhotos();
    return this.#tell(() => {
      const { dirty, dirtySince, lastSyncedAt } = this.plan.meta;
      return {
        configured: this.configured,
        connected: this.hasSession,
        // After a merge, the next cycle follows at once. Meanwhile nothing has failed.
        running: this.#state === 'syncing' || this.#state === 'conflict',
        pendingSince: photos.since ?? (dirty ? dirtySince : null),
        pendingCount: photos.count + (dirty ? 1 : 0),
        lastSyncedAt,
        lastError: this.#errorNow,
        needsAuth: false,
        offline: this.#state === 'offline',
        clockOff: clockOff(),
      };
    });
  }

  get #errorNow(): string | null {
    if (this.#state === 'error') return this.#lastError || 'Sync stopped.';
    if (this.#state !== 'conflict') return null;
    return this.#copyNotKept
      ? 'Another device had changes too; the newer edits were kept. This browser’s storage is full, so no spare copy could be set aside.'
      : 'Another device had changes too; yours was kept.';
  }

  /**
   * Whether the plan of an account is still on its way to a new device. The device has only a fresh plan until then,
   * which would look as if everything were lost.
   */
  get isFetchingPlan(): boolean {
    return this.#answer.value === 'awaited' && this.#lacksPlan;
  }

  /** Whether the device shows a fresh plan, because the account's plan has not arrived in time. */
  get isPlanLate(): boolean {
    return this.#answer.value === 'late' && this.#lacksPlan;
  }

  get #lacksPlan(): boolean {
    if (!this.hasSession || this.needsSecondStep) return false;
    return this.plan.meta.lastSyncedAt === null && planIsEmpty(this.plan.store.data);
  }

  /** The id of this browser among the person's devices. */
  get deviceId(): string {
    return readSyncMeta().deviceId;
  }

  /** Whether the plan has changes that the account doesn't have yet. */
  get hasUnsynced(): boolean {
    return this.plan.meta.dirty;
  }

  #set(state: SyncState): void {
    this.#state = state;
    // Syncing starts every minute, so this state alone causes no redraw.
    if (state === 'syncing') return;
    this.#changes.note();
    this.onChange();
  }

  /** Calls a function after every write that the account has accepted. */
  onPushed(listener: () => void): void {
    this.#pushedListeners.add(listener);
  }

  #tellPushed(): void {
    for (const listener of this.#pushedListeners) {
      try {
        listener();
      } catch {
        // An error in a listener must not affect syncing.
      }
    }
  }

  /** Starts watching for edits. */
  listen(): void {
    if (this.#listening) return;
    this.#listening = true;
    this.plan.store.subscribe(() => this.markDirty());
  }

  /** To be called after an edit. Syncs when there have been no more edits for a moment. */
  markDirty(): void {
    if (!this.client || !this.plan.noteEdit() || !this.hasSession) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.run(), pushDelayMs);
  }

  /** Starts syncing. Called once at the start of the application. Resolves after the first cycle. */
  async start(): Promise<void> {
    if (!this.client) return;
    if (readSyncMeta().userId !== null) this.#personalPlan = this.plan.planId;
    const returned = this.#fromGoogle;
    if (!returned) forgetOauthStart();
    try {
      if (returned && tookFreshOauthStart() && !this.#isRefused(returned)) this.adopt(returned);
      else this.#resume();
    } catch {
      // The tokens weren't valid, and the person is told that they are signed out.
    }
    this.listen();
    addEventListener('storage', ({ key }) => {
      if (key === null || key === sessionKey || key === syncMetaKey) this.followTabs();
    });
    // A page that the browser had kept in memory received no events while it was away.
    addEventListener('pageshow', ({ persisted }) => {
      if (persisted) this.followTabs();
    });
    if (this.hasSession) await this.#begin();
    else this.sessionEnded(readSyncMeta().userId ? wereSignedOut : '');
  }

  /** The address of the Google account with which the person came back, if they are signed in to another account. */
  get refusedGoogle(): string | undefined {
    return this.#refusedGoogle.value;
  }

  /**
   * Whether a session from Google belongs to another account than that of the signed-in person. They then stay signed
   * in as before.
   */
  #isRefused(returned: Session): boolean {
    const stored = storedSession();
    const signedIn = stored && completeSession(stored);
    const other = completeSession(returned);
    if (!signedIn || !other || signedIn.userId === other.userId) return false;
    this.#refusedGoogle.value = other.email ?? 'another account';
    void this.#turnAway(other);
    return true;
  }

  /** Ends an unwanted session from Google, and deletes the account if it was created by this sign-in. */
  async #turnAway(session: Session): Promise<void> {
    await this.client?.rest(session, 'POST', 'rpc/undo_sign_up', {}).catch(() => {});
    await this.client?.endSession(session.accessToken).catch(() => {});
  }

  #resume(): void {
    const stored = storedSession();
    const session = stored && completeSession(stored);
    if (session) {
      writeSharedJson(sessionKey, session);
      this.bindToAccount(session.userId);
    } else if (stored) {
      this.expired();
    }
  }

  async signedIn(session: Session): Promise<void> {
    this.adopt(session, this.session);
    this.#lastError = '';
    this.listen();
    await this.#begin();
    void sendWaitingImages();
  }

  async #begin(): Promise<void> {
    const { planId } = this.plan;
    const isOther = this.#personalPlan !== undefined && this.#personalPlan !== planId;
    this.#personalPlan = planId;
    if (isOther && this.beginAnew) {
      this.beginAnew();
      return;
    }
    this.#watchPage();
    await this.#catchUp();
  }

  async #catchUp(): Promise<void> {
    await this.run();
    if (this.#state === 'synced') this.onCaughtUp?.();
  }

  protected bindToAccount(userId: string): void {
    this.#seenUser = userId;
    if (readSyncMeta().userId === userId) return;
    this.#forgetAccount();
    forgetPerson();
    this.plan.begin(userId);
  }

  #forgetAccount(): void {
    clearTimeout(this.#timer);
    this.#answer.value = 'awaited';
    this.forgetSecondStep();
    this.#keptCopyKey = undefined;
    forgetSentImages();
  }

  /** Signs out. `reset` replaces the account's plan on this device. Without it, the plan stays here. */
  signOut(reset?: () => void): void {
    const session = storedSession();
    if (session) void this.#leaveBackend(session);
    this.#forgetAccount();
    forgetPerson();
    if (reset) this.plan.begin(null, reset);
    else this.plan.release();
    // Other tabs are notified in this order. Text that is still being saved there must not bring the account back.
    removeStoredKey(sessionKey);
    this.#seenUser = undefined;
    this.#set('signed-out');
    if (reset) this.onPlanLeft?.();
  }

  /** Ends the session in the backend. The sign-out on this device doesn't depend on it. */
  async #leaveBackend(left: Session): Promise<void> {
    // Read first, because the device forgets it in the next moment.
    const app = unwantedApp();
    const session = await this.lastRenewed(left);
    try {
      await this.onSignOut?.(async (method, path, body) => this.client?.rest(session, method, path, body));
    } catch {
      // The session is ended in any case.
    }
    // No later session could remove it without its codes.
    if (app) await this.client?.removeTotp(session.accessToken, app).catch(() => {});
    await this.client?.endSession(session.accessToken).catch(() => {});
  }

  protected sessionEnded(message: string): void {
    this.#seenUser = undefined;
    // The next session starts without the second step, even for the same account.
    this.forgetSecondStep();
    this.#lastError = message;
    this.#set('signed-out');
  }

  /** Follows what another tab has done: signed out, signed in, or passed the second step. */
  followTabs(): void {
    const { userId } = this;
    const hasLeft = this.plan.planId !== readSyncMeta().planId;
    if (hasLeft) {
      this.#forgetAccount();
      this.plan.follow();
    }
    // When the engine starts, it checks the session itself.
    if (!this.#listening) return;
    if (userId && (userId !== this.#seenUser || this.needsSecondStep)) {
      this.#seenUser = userId;
      void this.#begin();
    } else if (!userId && (hasLeft || this.#seenUser)) {
      this.#forgetAccount();
      // If the person signs out, the plan leaves the device as well, though this may only be noticed a moment after the
      // end of the session. If a session expires, the plan stays here.
      const isPlanHere = readSyncMeta().userId !== null;
      this.sessionEnded(isPlanHere ? wereSignedOut : '');
      if (!isPlanHere) this.onPlanLeft?.();
    }
  }

  #watchPage(): void {
    if (this.#watching) return;
    this.#watching = true;
    const isVisible = () => document.visibilityState === 'visible';
    const run = () => void this.#catchUp();
    document.addEventListener('visibilitychange', () => (isVisible() ? run() : this.flushOnHide()));
    addEventListener('pagehide', () => this.flushOnHide());
    addEventListener('online', run);
    addEventListener('focus', run);
    setInterval(() => isVisible() && run(), cycleEveryMs);
  }

  /** Sends unsynced changes while the page is being closed. */
  flushOnHide(): void {
    if (!this.hasSession || !this.hasUnsynced) return;
    this.#keepalive = true;
    void this.run();
  }

  /** Syncs. Resolves when the plan and the account are in sync, or can't be for now. Never fails. */
  async run(): Promise<void> {
    if (!this.hasSession) return;
    this.#again = true;
    this.#running ??= this.#runCycles();
    await this.#running;
  }

  async #runCycles(): Promise<void> {
    const stopWaiting = () => {
      if (this.needsSecondStep || this.#answer.value === 'known') return;
      this.#answer.value = this.#lacksPlan ? 'late' : 'known';
    };
    const patience = setTimeout(stopWaiting, longestWaitMs);
    try {
      while (this.#again && this.hasSession) {
        this.#again = false;
        if (await this.checkSecondStep()) await withLock('orvane.sync', () => this.#cycle());
      }
    } finally {
      this.#running = undefined;
      clearTimeout(patience);
      stopWaiting();
    }
  }

  async #cycle(): Promise<void> {
    await this.plan.tabs.hold(async () => {}).catch(() => {});
    if (!this.client || !this.hasSession) return;
    clearTimeout(this.#timer);
    this.#set('syncing');
    const keepalive = this.#keepalive;
    this.#keepalive = false;
    let cycle: SyncCycle | undefined;
    try {
      const { session } = this;
      // A new session tells whether the clock is right now.
      if (session && clockOff() && this.#clock.wasSet(session)) {
        writeSharedJson(sessionKey, { ...session, expiresAt: 0 });
      }
      await this.ensureFresh();
      if (!this.session) return;
      const end = await this.withSession((client, session) => {
        cycle = new SyncCycle(this.plan, client, session, keepalive);
        cycle.onNewAccount = () => {
          this.#answer.value = 'known';
        };
        return cycle.run();
      });
      if (!cycle || !end) return;
      if (cycle.copyKey !== undefined) {
        this.#keptCopyKey = cycle.copyKey ?? undefined;
        this.#copyNotKept = cycle.copyKey === null;
      }
      if (end !== 'synced') this.#again = true;
      if (end !== 'again') this.#set(end);
      if (end === 'synced') void settleImages();
    } catch (error) {
      if (!this.hasSession || cycle?.isOver) return;
      if (error instanceof SupabaseError && error.status === 403) {
        // The second step may have been turned on from another device.
        this.forgetSecondStep();
        await this.checkSecondStep();
      }
      this.#lastError = error instanceof Error ? error.message : String(error);
      this.#set(error instanceof SupabaseError && error.offline ? 'offline' : 'error');
    } finally {
      if (cycle?.hasPushed) this.#tellPushed();
    }
  }
}
