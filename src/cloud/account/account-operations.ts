import type { NewTotpFactor, TotpFactor } from '#cloud/backend-client.ts';
import { SupabaseError } from '#cloud/backend-error.ts';
import { failureMessage } from '#cloud/failure-words.ts';
import { writeSharedJson } from '#cloud/sync-meta.ts';
import { readStoredJson, removeStoredKey } from '#foundation/device-storage.ts';
import { apiUrl, readServerAnswer } from '#foundation/server-address.ts';
import { Signal } from '#foundation/signals.ts';
import { AccountSession } from './account-session.ts';
import { tokenAssuranceLevel } from './session.ts';

/** The ways in which an account can be signed in to. */
export interface SignInMethods {
  password: boolean;
  google: boolean;
}

const notOnYet =
  'Two-step sign-in isn’t on yet, as there was no answer. Keep Orvane in your app, and enter its next code.';

const unwantedAppKey = 'orvane.account.unwantedApp';
/** The id of the authenticator app that the person has decided against, until it is removed. */
export const unwantedApp = (): string | undefined => readStoredJson(unwantedAppKey);
/** The answers after which nothing is left to be removed by this session. */
const leftNothing: readonly number[] = [403, 404, 422];

const withoutSpaces = (code: string): string => code.replace(/\s/g, '');

/** The second step of signing in, and the operations on the person's own account. */
export abstract class AccountOperations extends AccountSession {
  /** Whether the session has passed the second step. "needed" means that the person still has to enter a code. */
  readonly #secondStep = new Signal<'unknown' | 'needed' | 'ok'>('unknown');
  #secondStepFactor = '';
  /** Resolves when the last code that was to turn the second step on has been answered. */
  #confirmed: Promise<unknown> = Promise.resolve();

  /**
   * Called when the password or the second step has changed. The backend then no longer accepts what phones could do
   * without signing in.
   */
  onSecured: (() => void) | undefined;
  /** Called when syncing has come to rest, possibly with a different plan. */
  protected abstract readonly onChange: () => void;

  async #token(otherwise = 'Sign in again.'): Promise<string> {
    const token = await this.accessToken();
    if (!token) throw new Error(otherwise);
    return token;
  }

  /** Whether the person still has to enter a code from their authenticator app. */
  get needsSecondStep(): boolean {
    return this.#secondStep.value === 'needed';
  }

  protected forgetSecondStep(): void {
    this.#secondStep.value = 'unknown';
    this.#secondStepFactor = '';
  }

  /**
   * Whether syncing may continue. If the check itself fails, syncing isn't blocked, because the backend makes its own
   * check.
   */
  async checkSecondStep(): Promise<boolean> {
    const { client, session } = this;
    if (!client || !session) return false;
    if (this.#secondStep.value === 'ok') return true;
    if (tokenAssuranceLevel(session.accessToken) === 'aal2') {
      // The previous page may have been closed right after the first code was accepted, before `settle_two_step` was
      // called.
      void this.#settleTwoStep().catch(() => {});
    } else {
      try {
        const token = await this.accessToken();
        if (!token) return false;
        const factor = (await client.totpFactors(token)).find(({ verified }) => verified);
        if (factor && !(await client.twoStepOk(token))) return this.#askForSecondStep(factor);
      } catch {
        return true;
      }
    }
    this.#secondStep.value = 'ok';
    return true;
  }

  #askForSecondStep({ id }: TotpFactor): false {
    this.#secondStepFactor = id;
    if (!this.needsSecondStep) {
      this.#secondStep.value = 'needed';
      this.onChange();
    }
    return false;
  }

  /** Passes the second step with a code from the authenticator app. */
  async verifySecondStep(code: string): Promise<void> {
    const token = await this.accessToken();
    if (!this.client || !token || !this.#secondStepFactor) throw new Error('Sign in again.');
    const session = await this.client.verifyTotp(token, this.#secondStepFactor, withoutSpaces(code));
    this.#secondStep.value = 'ok';
    await this.signedIn(session);
  }

  /**
   * If this session has passed the second step, makes it required from now on. Otherwise removes the authenticator apps
   * that aren't required yet, so a session with only the password may not call this by itself. Returns whether the
   * account has a second step.
   */
  async #settleTwoStep(): Promise<boolean> {
    await this.#removeUnwantedApp();
    return (await this.rest('POST', 'rpc/settle_two_step', {})) === true;
  }

  /** Whether signing in to the account requires a second step. */
  async twoStepOn(): Promise<boolean> {
    const token = await this.accessToken();
    if (!this.client || !token) return false;
    const isAdded = (await this.client.totpFactors(token)).some(({ verified }) => verified);
    if (!isAdded) return false;
    return tokenAssuranceLevel(token) === 'aal2'
      ? this.#settleTwoStep()
      : !(await this.client.twoStepOk(token));
  }

  /** Starts adding an authenticator app. Apps that were added before but never confirmed are removed. */
  async startTwoStep(): Promise<NewTotpFactor> {
    const { backend } = this;
    await this.#removeUnwantedApp();
    const token = await this.#token();
    // The answer to the first code of an earlier app may have been lost. The person was told that it had failed, and
    // may have deleted the entry in the app, which would keep them from adding another one.
    await this.#settleTwoStep().catch(() => {});
    for (const { id, verified } of await backend.totpFactors(token).catch(() => [])) {
      if (!verified) await backend.removeTotp(token, id).catch(() => {});
    }
    return backend.enrollTotp(token);
  }

  /** Turns the second step on with the first code from the new app. All other apps are removed. */
  async confirmTwoStep(factorId: string, code: string): Promise<void> {
    const confirming = this.#confirmTwoStep(factorId, code);
    this.#confirmed = confirming.catch(() => {});
    await confirming;
  }

  async #confirmTwoStep(factorId: string, code: string): Promise<void> {
    const { backend } = this;
    const session = await backend.verifyTotp(await this.#token(), factorId, withoutSpaces(code));
    this.#secondStep.value = 'ok';
    this.adopt(session, this.session);
    // Another device may have added an app. Signing in would then ask for its codes, which the person may no longer
    // have.
    for (const { id } of await backend.totpFactors(session.accessToken).catch(() => [])) {
      if (id !== factorId) await backend.removeTotp(session.accessToken, id).catch(() => {});
    }
    if (!(await this.#settleTwoStep().catch(() => false))) throw new Error(notOnYet);
    removeStoredKey(unwantedAppKey);
    this.onSecured?.();
  }

  /**
   * Removes an app that isn't on yet, because the person has decided against it and may delete its entry. Without an
   * answer, the device remembers to do that before the app can be put in force.
   */
  async cancelTwoStep(factorId: string): Promise<void> {
    writeSharedJson(unwantedAppKey, factorId);
    // A code that is still being checked may turn it on after all.
    await this.#confirmed;
    // If the answer to its code was lost, this session can only remove it by settling.
    if (unwantedApp()) await this.#settleTwoStep().catch(() => {});
  }

  async #removeUnwantedApp(): Promise<void> {
    const factorId = unwantedApp();
    if (!factorId) return;
    await this.backend.removeTotp(await this.#token(), factorId).catch((error) => {
      if (!(error instanceof SupabaseError && leftNothing.includes(error.status))) throw error;
    });
    removeStoredKey(unwantedAppKey);
  }

  /** Turns the second step off. This requires another code. */
  async stopTwoStep(code: string): Promise<void> {
    const { backend } = this;
    const token = await this.#token();
    const factors = (await backend.totpFactors(token)).filter(({ verified }) => verified);
    const [first] = factors;
    if (!first) return;
    const session = await backend.verifyTotp(token, first.id, withoutSpaces(code));
    this.adopt(session, this.session);
    for (const { id } of factors) await backend.removeTotp(session.accessToken, id);
  }

  /**
   * Sets a new password. An error with the code "reauthentication_needed" means that a code from an e-mail is also
   * required.
   */
  async changePassword(password: string, code = ''): Promise<void> {
    const { backend } = this;
    await backend.changePassword(
      await this.#token('Sign in again to change your password.'),
      password,
      code.trim(),
    );
    this.onSecured?.();
  }

  async sendReauthCode(): Promise<void> {
    const { backend } = this;
    await backend.sendReauthCode(await this.#token('Sign in again to change your password.'));
  }

  /** The ways in which the account can be signed in to. Undefined if they can't be determined. */
  async signInMethods(): Promise<SignInMethods | undefined> {
    const methods = await this.rest('POST', 'rpc/my_sign_in_methods', {}).catch(() => null);
    if (!methods) return undefined;
    const { password, google } = methods as Partial<SignInMethods>;
    return { password: password === true, google: google === true };
  }

  /** Removes the password, so that the person can only sign in with Google. */
  async removePassword(): Promise<void> {
    await this.rest('POST', 'rpc/remove_my_password', {});
    this.onSecured?.();
  }

  /** Deletes the account permanently. The person has typed their e-mail address to confirm this. */
  async deleteAccount(typedEmail: string): Promise<void> {
    if (!this.client) throw new Error('Sync is not configured.');
    const token = await this.#token('Sign in again first.');
    const response = await fetch(apiUrl('/api/account/delete'), {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify({ email: typedEmail.trim() }),
    }).catch((reason: unknown) => {
      throw new SupabaseError(failureMessage(reason), 0);
    });
    const answer = await readServerAnswer(response);
    if (response.ok && answer) return;
    const fallback = answer
      ? 'Couldn’t delete the account. Try again in a minute.'
      : 'Nothing was deleted: accounts can’t be deleted here.';
    throw new SupabaseError(String(answer?.error || fallback), response.status);
  }
}
