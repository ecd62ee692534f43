import { apiUrl } from '#foundation/server-address.ts';
import type { EmailPrefs } from '#plan/sync/share-state.ts';
import type { ShareEmail } from './record-operations.ts';
import { ShareOperations } from './share-operations.ts';

const passAfterMs = 2_500;

/**
 * Shares things of the plan with others, and brings here what others share.
 *
 * The owner's plan stays the one true copy. A pass copies it to the account, where the others see and change it, and
 * takes their changes into the plan.
 */
export class ShareEngine extends ShareOperations {
  #timer: ReturnType<typeof setTimeout> | undefined;

  async run(): Promise<void> {
    throw new Error('Passes are not there yet.');
  }

  schedule(delayMs = passAfterMs): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.run(), delayMs);
  }

  async email(request: ShareEmail): Promise<boolean> {
    try {
      const token = await this.sync.accessToken();
      if (!token) return false;
      const response = await fetch(apiUrl('/api/share/email'), {
        method: 'POST',
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify(request),
      });
      const answer = (await response.json()) as { sent?: unknown } | null;
      return answer?.sent === true;
    } catch {
      return false;
    }
  }

  /** Switches one kind of e-mail on or off. Never fails. */
  async setEmailPref(key: keyof EmailPrefs, on: boolean): Promise<void> {
    const prefs = { ...this.emailPrefs(), [key]: on };
    this.st.prefs = prefs;
    await this.#setPrefs(prefs);
  }

  /** Switches news of the product by e-mail on or off. Never fails. */
  async setProductEmails(on: boolean): Promise<void> {
    this.st.updates = on;
    await this.#setPrefs({ email_updates: on });
  }

  /** Shows what was changed here and tells the account, which may hear of it later. */
  async #setPrefs(prefs: object): Promise<void> {
    this.emit();
    const row = { ...prefs, updated_at: new Date().toISOString() };
    await this.sync
      .rest('POST', 'notify_prefs?on_conflict=user_id', row, 'resolution=merge-duplicates')
      .catch((error) => this.noteFailure(error));
  }
}
