import type { SyncFacts } from '#plan/sync/sync-facts.ts';
import type { SignInMethods } from './account/account-operations.ts';
import type { NewTotpFactor } from './backend-client.ts';

type Maybe<Value> = Value | null | undefined;

/**
 * What the shell and the sign-in screens need from the engine that syncs the plan with the account. The demo has no
 * such engine.
 */
export interface AccountSync {
  /** Whether this build has a backend. */
  readonly configured: boolean;
  /** The signed-in person, and the address that the device remembers. */
  readonly email: Maybe<string>;
  readonly userId: Maybe<string>;
  readonly storedEmail: Maybe<string>;
  readonly storedUserId: Maybe<string>;
  readonly deviceId: Maybe<string>;
  /**
   * The state of syncing. `keptCopyKey` is set if another device had changes at the same time, and the old plan was
   * stored as a copy.
   */
  readonly status: {
    readonly state: string;
    readonly detail: string;
    readonly keptCopyKey?: string | undefined;
  };
  readonly facts: SyncFacts;
  /** Whether the person still has to pass the second step of signing in. */
  readonly needsSecondStep: boolean;
  /** Passes the second step with a code from the authenticator app. Fails if the code is wrong. */
  verifySecondStep(code: string): Promise<unknown>;
  /** Whether the account's plan is still on its way to this device, which has only a fresh one. */
  readonly isFetchingPlan?: boolean;
  /** Whether this device shows a fresh plan, because the account's plan has not arrived in time. */
  readonly isPlanLate?: boolean;
  /** Whether there are changes that the account doesn't have yet. */
  readonly hasUnsynced: boolean;

  start(): Promise<void>;
  /** Syncs now. Never fails. */
  run(): Promise<void>;
  accessToken(): Promise<Maybe<string>>;
  /** Sends a request to the backend and returns the answer. Null if nobody is signed in. */
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;

  /** The latest version of the terms that the person has accepted. */
  latestTerms(): Promise<Maybe<string>>;
  acceptTerms(version: string): Promise<unknown>;
  signOut(reset?: () => void): void;

  emailEnabled(): Promise<boolean>;
  googleEnabled(): Promise<boolean>;
  googleUrl(): Maybe<string>;
  beginGoogle(): void;
  /** The address of the Google account that couldn't be linked because it belongs to another account. */
  readonly refusedGoogle?: Maybe<string>;
  signInWithPassword(email: string, password: string): Promise<unknown>;
  signUp(email: string, password: string): Promise<unknown>;
  confirmSignUp(email: string, code: string, password: string): Promise<unknown>;
  resendSignUp(email: string): Promise<unknown>;
  sendPasswordCode(email: string): Promise<unknown>;
  resetPassword(email: string, code: string, password: string): Promise<unknown>;

  /** The ways in which the account can be signed in to. Undefined if they can't be determined. */
  signInMethods(): Promise<SignInMethods | undefined>;
  /**
   * Sets a new password. An error with the code "reauthentication_needed" means that a code from an e-mail is also
   * required.
   */
  changePassword(password: string, code?: string): Promise<unknown>;
  sendReauthCode(): Promise<unknown>;
  removePassword(): Promise<unknown>;
  /** Whether the account requires codes from an authenticator app. */
  twoStepOn(): Promise<boolean>;
  startTwoStep(): Promise<NewTotpFactor>;
  confirmTwoStep(factorId: string, code: string): Promise<unknown>;
  /** Removes an app that isn't on yet. Never fails. */
  cancelTwoStep(factorId: string): Promise<unknown>;
  stopTwoStep(code: string): Promise<unknown>;
  /** Deletes the account permanently. The person has typed their address to confirm this. */
  deleteAccount(typedEmail: string): Promise<unknown>;
}

/** What the shell needs from the engine that syncs with Google. */
export interface GoogleSync {
  start(): void;
  /** Syncs calendars and tasks now. */
  syncNow(): Promise<unknown>;
  /** Syncs only calendars, or only tasks. If `interactive`, the person may be asked for access. */
  syncCalendar(interactive?: boolean): Promise<unknown>;
  syncTasks(interactive?: boolean): Promise<unknown>;
  reconnect(): Promise<unknown>;
  /** Ends the access to Google, here and there. */
  disconnect(): void;
  /** The sync state of calendars and tasks. */
  calendarFacts(now: Date): SyncFacts;
  tasksFacts(now: Date): SyncFacts;
}
