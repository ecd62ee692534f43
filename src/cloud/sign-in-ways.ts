import { isNativeApp } from '#foundation/phone-shell.ts';
import { BackendClient } from './backend-client.ts';
import { backendSettings } from './backend-settings.ts';
import { signInDeepLink } from './phone-sign-in.ts';
import { noteOauthStart, type Session } from './session.ts';

/** The ways to sign in. They need nothing but the backend, and work before anything else has loaded. */
export abstract class SignInWays {
  /** None when this build has no backend. */
  protected readonly client: BackendClient | undefined;
  #emailEnabled: Promise<boolean> | undefined;

  constructor() {
    const settings = backendSettings();
    this.client = settings && new BackendClient(settings);
  }

  /** The address of whoever is signed in already. */
  abstract readonly email: string | undefined;
  /** Goes on with a session that the person has just got, and syncs. */
  abstract signedIn(session: Session): Promise<void>;

  protected get backend(): BackendClient {
    if (!this.client) throw new Error('Sync is not configured.');
    return this.client;
  }

  /** Whether people can sign in by e-mail; asked once per visit. */
  async emailEnabled(): Promise<boolean> {
    this.#emailEnabled ??= this.client?.emailEnabled().catch(() => false);
    return (await this.#emailEnabled) ?? false;
  }

  /** Whether people can sign in with Google, as far as the backend can be asked. */
  async googleEnabled(): Promise<boolean> {
    return (await this.client?.googleEnabled().catch(() => true)) ?? true;
  }

  /** E-mails a code that signs in. */
  async sendCode(email: string): Promise<void> {
    await this.backend.sendCode(email.trim());
  }

  async verifyCode(email: string, code: string): Promise<void> {
    await this.signedIn(await this.backend.verifyCode(email.trim(), code.trim()));
  }

  /** Makes an account; the person gets a code to confirm it with. */
  async signUp(email: string, password: string): Promise<void> {
    await this.backend.signUp(email.trim(), password);
  }

  async confirmSignUp(email: string, code: string, password: string): Promise<void> {
    await this.signedIn(await this.backend.confirmSignUp(email.trim(), code.trim(), password));
  }

  async resendSignUp(email: string): Promise<void> {
    await this.backend.resendSignUp(email.trim());
  }

  async signInWithPassword(email: string, password: string): Promise<void> {
    await this.signedIn(await this.backend.signInWithPassword(email.trim(), password));
  }

  /** E-mails a code with which a lost password is replaced. */
  async sendPasswordCode(email: string): Promise<void> {
    await this.backend.sendPasswordCode(email.trim());
  }

  async resetPassword(email: string, code: string, password: string): Promise<void> {
    await this.signedIn(await this.backend.resetPassword(email.trim(), code.trim(), password));
  }

  /** To be called just before the person is sent to Google. */
  beginGoogle(): void {
    noteOauthStart();
  }

  /** Where signing in with Google begins; whoever is signed in already is led to the account of their own address. */
  googleUrl(): string | undefined {
    const returnTo = isNativeApp() ? signInDeepLink : location.origin + location.pathname;
    return this.client?.googleUrl(returnTo, this.email);
  }
}
