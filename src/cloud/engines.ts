import type { SyncFacts } from '#plan/calendar/sync-facts.ts';
import type { SignInMethods } from './account-operations.ts';
import type { NewTotpFactor } from './backend-client.ts';

type Maybe<Value> = Value | null | undefined;

/**
 * What the shell and its gates ask of the engine that keeps the plan in step with the person's account. A demo has
 * no such engine.
 */
export interface AccountSync {
  /** Whether this build has a backend. */
  readonly configured: boolean;
  /** Who is signed in now, and whom the device remembers as signed in. */
  readonly email: Maybe<string>;
  readonly userId: Maybe<string>;
  readonly storedEmail: Maybe<string>;
  readonly storedUserId: Maybe<string>;
  readonly deviceId: Maybe<string>;
  /** How syncing stands; with a kept copy when another device had changes at the same time. */
  readonly status: {
    readonly state: string;
    readonly detail: string;
    readonly keptCopyKey?: string | undefined;
  };
  readonly facts: SyncFacts;
  /** Whether the second step of signing in is still to come. */
  readonly needsSecondStep: boolean;
  /** Takes the second step with a code of the authenticator app; fails when the code does not do. */
  verifySecondStep(code: string): Promise<unknown>;
  /** Whether changes made here have not reached the account. */
  readonly hasUnsynced: boolean;

  start(): Promise<void>;
  /** Syncs now; never fails. */
  run(): Promise<void>;
  accessToken(): Promise<Maybe<string>>;
  /** The backend's answer, or none when nobody is signed in. */
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;

  /** The newest terms that the person agreed to. */
  latestTerms(): Promise<Maybe<string>>;
  acceptTerms(version: string): Promise<unknown>;
  signOut(reset?: () => void): void;

  emailEnabled(): Promise<boolean>;
  googleEnabled(): Promise<boolean>;
  googleUrl(): Maybe<string>;
  beginGoogle(): void;
  /** The Google account that could not be linked, as it is another one's. */
  readonly refusedGoogle?: Maybe<string>;
  signInWithPassword(email: string, password: string): Promise<unknown>;
  signUp(email: string, password: string): Promise<unknown>;
  confirmSignUp(email: string, code: string, password: string): Promise<unknown>;
  resendSignUp(email: string): Promise<unknown>;
  sendPasswordCode(email: string): Promise<unknown>;
  resetPassword(email: string, code: string, password: string): Promise<unknown>;

  /** How the account can be signed in to; none when that can't be found out. */
  signInMethods(): Promise<SignInMethods | undefined>;
  /** Sets a new password. An error with the code "reauthentication_needed" asks for an e-mailed code as well. */
  changePassword(password: string, code?: string): Promise<unknown>;
  sendReauthCode(): Promise<unknown>;
  removePassword(): Promise<unknown>;
  /** Whether the account asks for a code of an authenticator app. */
  twoStepOn(): Promise<boolean>;
  startTwoStep(): Promise<NewTotpFactor>;
  confirmTwoStep(factorId: string, code: string): Promise<unknown>;
  stopTwoStep(code: string): Promise<unknown>;
  /** Deletes the account for good; the person has typed their address to confirm it. */
  deleteAccount(typedEmail: string): Promise<unknown>;
}

/** What the shell asks of the engine that syncs with Google. */
export interface GoogleSync {
  start(): void;
  /** Syncs calendars and tasks now. */
  syncNow(): Promise<unknown>;
  /** Syncs one of its channels now; the person may be asked for access. */
  syncCalendar(interactive?: boolean): Promise<unknown>;
  syncTasks(interactive?: boolean): Promise<unknown>;
  reconnect(): Promise<unknown>;
  /** How its two channels stand. */
  calendarFacts(now: Date): SyncFacts;
  tasksFacts(now: Date): SyncFacts;
}
