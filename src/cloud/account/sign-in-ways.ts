import { BackendClient } from '#cloud/backend-client.ts';
import { SupabaseError } from '#cloud/backend-error.ts';
import { backendSettings } from '#cloud/backend-settings.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { signInDeepLink } from './phone-sign-in.ts';
import { noteOauthStart, type Session } from './session.ts';

/** The ways to sign in. They only need the backend, so they work before the rest of the application is loaded. */
export abstract class SignInWays {
  /** Undefined if this build has no backend. */
  protected readonly client: BackendClient | undefined;
  #emailEnabled: Promise<boolean> | undefined;

  constructor() {
    const settings = backendSettings();
    this.client = settings && new BackendClient(settings);
  }

  /** The address of the signed-in person. */
  abstract readonly email: string | undefined;
  /** Continues with a new session, and syncs. */
  abstract signedIn(session: Session): Promise<void>;

  protected get backend(): BackendClient {
    if (!this.client) throw new Error('Sync is not configured.');
    return this.client;
  }

  /**
   * Whether people can sign in by e-mail. Requested once per visit. True if the backend can't be reached, because the
   * form is also needed when it can be reached again.
   */
  async emailEnabled(): Promise<boolean> {
    this.#emailEnabled ??= this.client?.emailEnabled().catch(() => true);
    return (await this.#emailEnabled) ?? false;
  }

  /** Whether people can sign in with Google. True if the backend can't be reached. */
  async googleEnabled(): Promise<boolean> {
    return (await this.client?.googleEnabled().catch(() => true)) ?? true;
  }

  /** Sends a sign-in code by e-mail. */
  async sendCode(email: string): Promise<void> {
    await this.backend.sendCode(email.trim());
  }

  async verifyCode(email: string, code: string): Promise<void> {
    await this.signedIn(await this.backend.verifyCode(email.trim(), code.trim()));
  }

  /** Creates an account. The person gets a code by e-mail to confirm it. */
  async signUp(email: string, password: string): Promise<void> {
    await this.backend.signUp(email.trim(), password);
  }

  /**
   * Confirms a new account with a code from an e-mail. If the answer to that was lost before, the code is used up, and
   * the password signs in.
   */
  async confirmSignUp(email: string, code: string, password: string): Promise<void> {
    const confirmed = this.backend.confirmSignUp(email.trim(), code.trim(), password);
    await this.signedIn(await confirmed.catch((refusal) => this.#signInAfter(refusal, email, password)));
  }

  async #signInAfter(refusal: unknown, email: string, password: string): Promise<Session> {
    if (!(refusal instanceof SupabaseError) || refusal.code !== 'otp_expired') throw refusal;
    return this.backend.signInWithPassword(email.trim(), password).catch((error) => {
      throw error instanceof SupabaseError && error.code === 'email_not_confirmed' ? refusal : error;
    });
  }

  async resendSignUp(email: string): Promise<void> {
    await this.backend.resendSignUp(email.trim());
  }

  async signInWithPassword(email: string, password: string): Promise<void> {
    await this.signedIn(await this.backend.signInWithPassword(email.trim(), password));
  }

  /** Sends a code by e-mail for replacing a forgotten password. */
  async sendPasswordCode(email: string): Promise<void> {
    await this.backend.sendPasswordCode(email.trim());
  }

  async resetPassword(email: string, code: string, password: string): Promise<void> {
    await this.signedIn(await this.backend.resetPassword(email.trim(), code.trim(), password));
  }

  /** To be called right before the person is sent to Google. */
  beginGoogle(): void {
    noteOauthStart();
  }

  /**
   * The address for signing in with Google. If somebody is already signed in, Google suggests the account with their
   * address.
   */
  googleUrl(): string | undefined {
    const returnTo = isNativeApp() ? signInDeepLink : location.origin + location.pathname;
    return this.client?.googleUrl(returnTo, this.email);
  }
}
