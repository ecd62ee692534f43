import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { renderSecondStepForm } from '#cloud/second-step-form.ts';
import { signOutChecked } from '#cloud/sign-out.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { removeSheets } from '#foundation/ui/sheet.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';
import { gateBrand } from './brand-marks.ts';
import { cardAtDoor, nobodyIsIn } from './front-door.ts';
import { showCard } from './gate-page.ts';
import { signInCard, tellSignedOut } from './sign-in-card.ts';
import { type SourceAnswer, termsCard, termsChecking } from './terms-card.ts';
import { readTermsAcceptance, saveTermsAcceptance, termsAccepted, termsVersion } from './terms-record.ts';

/** What the gates need of the shell that they stand in. */
export type GateHost = Pick<ShellCore, 'root' | 'store' | 'sync' | 'options'>;

/** What may stand between a person and the plan, in this order. */
export type GateName = 'sign-in' | 'second-step' | 'terms' | 'preview';

/** Whether a person has agreed to the terms, as far as it is known. */
interface TermsCheck {
  readonly userId: string;
  readonly state: 'checking' | 'ask';
  /** They never agreed to any terms. */
  readonly first: boolean;
}

/** How long the question after the terms waits after each failure. */
const retriesMs = [1_500, 3_000, 6_000];

const isOffline = (error: unknown) => error instanceof SupabaseError && error.offline;

/**
 * The gates before the plan: signing in, the second step, the terms, and the terms as the preview of a new account
 * shows them. While one stands, the screen holds its card and nothing else.
 */
export class Gates {
  readonly #host: GateHost;
  /** The card on the screen. It stays the same through redraws, with everything typed and chosen in it. */
  #card: { readonly key: string; readonly element: HTMLElement } | undefined;
  readonly #terms = new Remembered<TermsCheck | undefined>(undefined);
  /** The terms could not be asked about offline: nobody is held up again before the next start. */
  readonly #termsDeferred = new Remembered(false);
  #isTermsRetrying = false;
  readonly #previewAgreed = new Remembered(false);

  constructor(host: GateHost) {
    this.#host = host;
  }

  /**
   * Draws the gate that stands, and tells which; without one the way to the plan is free. `clear` runs before a gate
   * takes the page's place: it removes everything that lies over the page.
   */
  draw(clear: () => void): GateName | undefined {
    const gate = this.#standing();
    const { classList } = document.documentElement;
    if (!gate) {
      this.#card = undefined;
      classList.remove('is-gated');
      return undefined;
    }
    if (!classList.contains('is-gated')) {
      clear();
      removeSheets();
    }
    const draws = {
      'sign-in': this.#renderGate,
      'second-step': this.#renderSecondStep,
      terms: this.#renderTerms,
      preview: this.#renderPreviewTerms,
    };
    draws[gate].call(this);
    return gate;
  }

  #standing(): GateName | undefined {
    if (this.needsSignIn()) return 'sign-in';
    if (this.#host.sync?.needsSecondStep) return 'second-step';
    if (this.needsTerms()) return 'terms';
    return this.#host.options.start && !this.#previewAgreed.value ? 'preview' : undefined;
  }

  /** Whether somebody has to sign in first. */
  needsSignIn(): boolean {
    return !this.#host.options.demo && nobodyIsIn();
  }

  /** Whether the person has yet to agree to the terms that hold now. */
  needsTerms(): boolean {
    const { sync, options } = this.#host;
    const userId = sync?.storedUserId;
    if (options.demo || this.#termsDeferred.value || !sync?.configured || !userId) return false;
    const record = readTermsAcceptance();
    if (!termsAccepted(userId, record)) return true;
    if (record?.pending) void this.#sendPendingTerms(sync, userId);
    return false;
  }

  async #sendPendingTerms(sync: AccountSync, userId: string): Promise<void> {
    if (this.#isTermsRetrying) return;
    this.#isTermsRetrying = true;
    try {
      await sync.acceptTerms(termsVersion);
      // Somebody else may have signed in meanwhile.
      if (readTermsAcceptance()?.userId === userId) saveTermsAcceptance({ userId, version: termsVersion });
    } catch {
      // A later drawing tries again.
    } finally {
      this.#isTermsRetrying = false;
    }
  }

  /** Shows a card; one that is made already comes back as it is. */
  #show(key: string, make: () => HTMLElement): HTMLElement {
    const before = this.#card;
    const { element } = before?.key === key ? before : { element: make() };
    this.#card = { key, element };
    if (element.isConnected) return element;
    const isNext = before !== undefined || cardAtDoor() !== undefined;
    showCard(this.#host.root, element);
    // Whoever has dealt with one card goes on at the next.
    if (isNext) {
      element.tabIndex = -1;
      element.focus({ preventScroll: true });
    }
    return element;
  }

  #renderGate(): void {
    const { sync } = this.#host;
    const card = this.#show('sign-in', () => cardAtDoor() ?? signInCard(sync));
    tellSignedOut(card, sync?.status.detail ?? '');
  }

  #renderSecondStep(): void {
    const { sync, store } = this.#host;
    if (!sync) return;
    this.#show('second-step', () =>
      makeDiv(
        'gate-card',
        gateBrand(),
        buildElement('h1', { class: 'gate-title' }, 'Two-step sign-in'),
        renderSecondStepForm(sync, () => signOutChecked(sync, store)),
      ),
    );
  }

  #renderTerms(): void {
    const { sync, store } = this.#host;
    const userId = sync?.storedUserId;
    if (!sync || !userId) return;
    if (this.#terms.value?.userId !== userId) void this.#checkTerms(sync, userId);
    const { state, first } = this.#terms.value ?? { state: 'checking', first: false };
    this.#show(`terms ${state} ${userId}`, () =>
      state === 'checking'
        ? (cardAtDoor() ?? termsChecking())
        : termsCard({
            first,
            agree: (answer) => this.#acceptTerms(sync, userId, first ? answer : undefined),
            signOut: () =>
              signOutChecked(sync, store, () => {
                this.#terms.value = undefined;
              }),
          }),
    );
  }

  /** Finds out whether somebody agreed to the terms elsewhere, and remembers it. */
  async #checkTerms(sync: AccountSync, userId: string): Promise<void> {
    const check: TermsCheck = { userId, state: 'checking', first: false };
    this.#terms.value = check;
    const next = await this.#askForTerms(sync, userId);
    // Somebody else may have signed in meanwhile.
    if (this.#terms.value !== check) return;
    this.#terms.value = next;
  }

  async #askForTerms(sync: AccountSync, userId: string): Promise<TermsCheck | undefined> {
    for (let tries = 0; ; tries++) {
      try {
        const agreed = await sync.latestTerms();
        if (agreed !== termsVersion) return { userId, state: 'ask', first: !agreed };
        saveTermsAcceptance({ userId, version: termsVersion });
        return undefined;
      } catch (error) {
        const wait = retriesMs[tries];
        if (wait !== undefined) {
          await new Promise((resolve) => setTimeout(resolve, wait));
          continue;
        }
        if (!isOffline(error)) return { userId, state: 'ask', first: false };
        this.#termsDeferred.value = true;
        return undefined;
      }
    }
  }

  /** Keeps that somebody agrees. Offline the device remembers it, and the account hears of it later. */
  async #acceptTerms(sync: AccountSync, userId: string, answer: SourceAnswer | undefined): Promise<void> {
    let pending = false;
    try {
      await sync.acceptTerms(termsVersion);
    } catch (error) {
      if (!isOffline(error)) throw error;
      pending = true;
    }
    if (answer && !pending) {
      const body = { p_source: answer.source, p_other: answer.other, p_first: ensureFirstTouch() };
      // Nobody waits for it, and nobody is held up without it.
      sync.rest('POST', 'rpc/save_account_source', body).catch(() => {});
    }
    saveTermsAcceptance({ userId, version: termsVersion, ...(pending && { pending }) });
    this.#terms.value = undefined;
  }

  #renderPreviewTerms(): void {
    this.#show('preview', () =>
      termsCard({
        first: true,
        agree: async () => {
          this.#previewAgreed.value = true;
        },
      }),
    );
  }
}
