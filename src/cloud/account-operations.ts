import { Remembered } from '#foundation/reads.ts';
import { apiUrl, readServerAnswer } from '#foundation/server-address.ts';
import { AccountSession } from './account-session.ts';
import type { NewTotpFactor, TotpFactor } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import { failureMessage } from './failure-words.ts';
import { tokenAssuranceLevel } from './session.ts';

/** How an account can be signed in to. */
export interface SignInMethods {
  password: boolean;
  google: boolean;
}

const withoutSpaces = (code: string): string => code.replace(/\s/g, '');

/** The second step of signing in, and what a person can do with their account. */
export abstract class AccountOperations extends AccountSession {
  /** Whether the session has passed the second step; "needed" while the person has yet to type its code. */
  readonly #secondStep = new Remembered<'unknown' | 'needed' | 'ok'>('unknown');
  #secondStepFactor = '';

  /** Called when the account has a new password or second step, which ends what phones could do without signing in. */
  onSecured: (() => void) | undefined;
  /** Called when syncing has come to a stand, and with it perhaps another plan. */
  protected abstract readonly onChange: () => void;

  async #token(otherwise = 'Sign in again.'): Promise<string> {
    const token = await this.accessToken();
    if (!token) throw new Error(otherwise);
    return token;
  }

  /** Whether the person has yet to type the code of their authenticator app. */
  get needsSecondStep(): boolean {
    return this.#secondStep.value === 'needed';
  }

  protected forgetSecondStep(): void {
    this.#secondStep.value = 'unknown';
    this.#secondStepFactor = '';
  }

  /** Whether syncing may go on. A failure to find out never blocks it: the backend checks for itself. */
  async checkSecondStep(): Promise<boolean> {
    const { client, session } = this;
    if (!client || !session) return false;
    if (this.#secondStep.value === 'ok') return true;
    if (tokenAssuranceLevel(session.accessToken) === 'aal2') {
      // The answer to the first code may have come in the last moment before the page went.
      void this.#settleTwoStep();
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
   * Has the backend ask for the codes of the person's app from now on, when this session has come with one. Otherwise it
   * drops an app whose first code was taken while its answer was lost: the person may have deleted the entry there.
   * Tells whether the account has a second step.
   */
  async #settleTwoStep(): Promise<boolean> {
    return (await this.rest('POST', 'rpc/settle_two_step', {}).catch(() => true)) === true;
  }

  /** Whether the account asks for a second step. */
  async twoStepOn(): Promise<boolean> {
    const token = await this.accessToken();
    if (!this.client || !token) return false;
    const isAdded = (await this.client.totpFactors(token)).some(({ verified }) => verified);
    return isAdded && this.#settleTwoStep();
  }

  /** Begins to add an authenticator app; those begun before and never confirmed go. */
  async startTwoStep(): Promise<NewTotpFactor> {
    const { backend } = this;
    const token = await this.#token();
    await this.#settleTwoStep();
    for (const { id, verified } of await backend.totpFactors(token).catch(() => [])) {
      if (!verified) await backend.removeTotp(token, id).catch(() => {});
    }
    return backend.enrollTotp(token);
  }

  /** Turns the second step on with the first code of the new app, whose codes are the only ones from then on. */
  async confirmTwoStep(factorId: string, code: string): Promise<void> {
    const { backend } = this;
    const session = await backend.verifyTotp(await this.#token(), factorId, withoutSpaces(code));
    this.#secondStep.value = 'ok';
    this.adopt(session, this.session);
    // Another device may have added one. Signing in would ask for its codes, which nobody may have any more.
    for (const { id } of await backend.totpFactors(session.accessToken).catch(() => [])) {
      if (id !== factorId) await backend.removeTotp(session.accessToken, id).catch(() => {});
    }
    void this.#settleTwoStep().then(() => this.onSecured?.());
  }

  /** Turns the second step off, for which it has to be passed once more. */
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

  /** Sets a new password. An error with the code "reauthentication_needed" asks for an e-mailed code as well. */
  async changePassword(password: string, code = ''): Promise<void> {
    const { backend } = this;
    await backend.changePassword(
      await this.#token('Sign in again to change your password.'),
      password,
      code.trim(),
    );
    this.renewNext();
    this.onSecured?.();
  }

  async sendReauthCode(): Promise<void> {
    const { backend } = this;
    await backend.sendReauthCode(await this.#token('Sign in again to change your password.'));
  }

  /** How the account can be signed in to; none when that can't be found out. */
  async signInMethods(): Promise<SignInMethods | undefined> {
    const methods = await this.rest('POST', 'rpc/my_sign_in_methods', {}).catch(() => null);
    if (!methods) return undefined;
    const { password, google } = methods as Partial<SignInMethods>;
    return { password: password === true, google: google === true };
  }

  /** Leaves Google as the only way in. */
  async removePassword(): Promise<void> {
    await this.rest('POST', 'rpc/remove_my_password', {});
    this.renewNext();
    this.onSecured?.();
  }

  /** Deletes the account for good; the person has typed their e-mail address to confirm it. */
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
