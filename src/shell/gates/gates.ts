import { signOutChecked } from '#cloud/account/sign-out.ts';
import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';
import { gateBrand } from './brand-marks.ts';
import { cardAtDoor, nobodyIsIn } from './front-door.ts';
import { showCard } from './gate-page.ts';
import { renderSecondStepForm } from './second-step-form.ts';
import { signInCard, tellSignedOut } from './sign-in-card.ts';
import { type SourceAnswer, termsCard, termsChecking } from './terms-card.ts';
import { readTermsAcceptance, saveTermsAcceptance, termsAccepted, termsVersion } from './terms-record.ts';

/** The parts of the shell that the gates use. */
export type GateHost = Pick<ShellCore, 'root' | 'store' | 'sync' | 'options'>;

/** The gates that may come before the plan, in this order. */
export type GateName = 'sign-in' | 'second-step' | 'terms' | 'waiting' | 'preview';

/** Whether a person has accepted the terms, as far as that is known. */
interface TermsCheck {
  readonly userId: string;
  readonly state: 'checking' | 'ask';
  /** Whether the person has never accepted any terms. */
  readonly first: boolean;
}

/** The pauses before each new attempt to check the terms. */
const retriesMs = [1_500, 3_000, 6_000];

const latePlanText = 'Your plan hasn’t arrived yet. It will be here soon, with anything you add until then.';
const latePlanMs = 12_000;

const isOffline = (error: unknown) => error instanceof SupabaseError && error.offline;

/**
 * The gates before the plan: signing in, the second step, the terms, waiting for the plan of the account on a new
 * device, and the terms in the preview of a new account.
 * While there is a gate, its card is the only thing on the screen.
 */
export class Gates {
  readonly #host: GateHost;
  /** The current card. It is kept through redraws, with everything typed and selected in it. */
  #card: { readonly key: string; readonly element: HTMLElement } | undefined;
  readonly #terms = new Signal<TermsCheck | undefined>(undefined);
  /** Set if the terms couldn't be checked without a network. The person isn't stopped again until the next start. */
  readonly #termsDeferred = new Signal(false);
  #isTermsRetrying = false;
  readonly #previewAgreed = new Signal(false);
  #isLatePlanTold = false;

  constructor(host: GateHost) {
    this.#host = host;
  }

  /**
   * Draws the current gate and returns its name, or undefined if there is none. Before a gate replaces the page,
   * `clear` removes everything above the page.
   */
  draw(clear: () => void): GateName | undefined {
    const gate = this.#standing();
    const { classList } = document.documentElement;
    if (!gate) {
      this.#card = undefined;
      classList.remove('is-gated');
      this.#tellLatePlan();
      return undefined;
    }
    if (!classList.contains('is-gated')) clear();
    const draws = {
      'sign-in': this.#renderGate,
      'second-step': this.#renderSecondStep,
      terms: this.#renderTerms,
      waiting: this.#renderWaiting,
      preview: this.#renderPreviewTerms,
    };
    draws[gate].call(this);
    return gate;
  }

  #standing(): GateName | undefined {
    if (this.needsSignIn()) return 'sign-in';
    if (this.#host.sync?.needsSecondStep) return 'second-step';
    if (this.needsTerms()) return 'terms';
    if (this.#host.sync?.isFetchingPlan) return 'waiting';
    return this.#host.options.start && !this.#previewAgreed.value ? 'preview' : undefined;
  }

  needsSignIn(): boolean {
    return !this.#host.options.demo && nobodyIsIn();
  }

  /** Whether the person still has to accept the current terms. */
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
      // Meanwhile, another person may have signed in.
      if (readTermsAcceptance()?.userId === userId) saveTermsAcceptance({ userId, version: termsVersion });
    } catch {
      // The next redraw tries again.
    } finally {
      this.#isTermsRetrying = false;
    }
  }

  /** Shows a card. If it already exists, the same element is used. */
  #show(key: string, make: () => HTMLElement): HTMLElement {
    const before = this.#card;
    const { element } = before?.key === key ? before : { element: make() };
    this.#card = { key, element };
    if (element.isConnected) return element;
    const isNext = before !== undefined || cardAtDoor() !== undefined;
    showCard(this.#host.root, element);
    // After a card was completed, the focus moves to the next one.
    if (isNext) {
      element.tabIndex = -1;
      element.focus({ preventScroll: true });
    }
    return element;
  }

  #renderGate(): void {
    const { sync } = this.#host;
    const card = this.#show('sign-in', () => cardAtDoor() ?? signInCard(sync));
    tellSignedOut(card, sync?.status.detail ?? '', sync?.hasUnsynced);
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

  /** Says once that the plan is still missing. Otherwise the fresh one would look as if everything were lost. */
  #tellLatePlan(): void {
    const isLate = this.#host.sync?.isPlanLate === true;
    if (isLate && !this.#isLatePlanTold) queueMicrotask(() => showPlainToast(latePlanText, latePlanMs));
    this.#isLatePlanTold = isLate;
  }

  #renderWaiting(): void {
    this.#show('waiting', () => cardAtDoor() ?? termsChecking());
  }

  /** Asks the account whether the person has accepted the terms on another device, and remembers the answer. */
  async #checkTerms(sync: AccountSync, userId: string): Promise<void> {
    const check: TermsCheck = { userId, state: 'checking', first: false };
    this.#terms.value = check;
    const next = await this.#askForTerms(sync, userId);
    // Meanwhile, another person may have signed in.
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

  /**
   * Stores that the person has accepted the terms. Without a network, the device remembers it and tells the account
   * later.
   */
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
      // The answer is optional, so a failure is ignored.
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
