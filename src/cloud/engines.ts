import type { IsoTime } from '#foundation/basic-types.ts';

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
  readonly status: { readonly state: string; readonly detail: string };
  readonly facts: { readonly lastSyncedAt: Maybe<IsoTime> };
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
  rest(method: string, path: string, body?: unknown): Promise<unknown>;

  /** The newest terms that the person agreed to. */
  latestTerms(): Promise<Maybe<string>>;
  acceptTerms(version: string): Promise<unknown>;
  signOut(reset?: () => void): void;

  emailEnabled(): Promise<boolean>;
  googleUrl(): Maybe<string>;
  beginGoogle(): void;
  signInWithPassword(email: string, password: string): Promise<unknown>;
  signUp(email: string, password: string): Promise<unknown>;
  confirmSignUp(email: string, code: string, password: string): Promise<unknown>;
  resendSignUp(email: string): Promise<unknown>;
  sendPasswordCode(email: string): Promise<unknown>;
  resetPassword(email: string, code: string, password: string): Promise<unknown>;
}

/** What the shell asks of the engine that syncs with Google. */
export interface GoogleSync {
  start(): void;
  /** Syncs calendars and tasks now. */
  syncNow(): Promise<unknown>;
  reconnect(): Promise<unknown>;
}
