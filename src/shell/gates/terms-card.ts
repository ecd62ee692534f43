import { cutText } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox, textInput } from '#foundation/ui/fields.ts';
import { gateBrand } from './brand-marks.ts';

/** Where a person has heard of the product. Both values are null without an answer. */
export interface SourceAnswer {
  readonly source: string | null;
  /** The person's own words. */
  readonly other: string | null;
}

/** The choices for where people have heard of the product. */
export const heardFrom: ReadonlyMap<string, string> = new Map([
  ['friend', 'Friend or family'],
  ['google', 'Google search'],
  ['youtube', 'YouTube'],
  ['instagram', 'Instagram or Facebook'],
  ['tiktok', 'TikTok'],
  ['reddit', 'Reddit'],
  ['linkedin', 'LinkedIn'],
  ['play', 'Google Play'],
  ['other', 'Other'],
]);

const sourceQuestion = 'Where did you hear about Orvane?';
const longestAnswer = 80;

/** A link to a legal page, which opens in a new tab. */
export function legalLink(path: '/terms' | '/privacy', name: string): HTMLAnchorElement {
  return buildElement('a', { href: path, target: '_blank', rel: 'noopener' }, name);
}

/** The card that is shown while the application asks the account for the terms or the plan. */
export function termsChecking(): HTMLElement {
  return makeDiv(
    'gate-card terms-card is-checking',
    gateBrand(),
    buildElement('p', { class: 'gate-wait', role: 'status' }, 'One moment…'),
  );
}

/** The chips that ask where the person has heard of the product. `answer` returns the current choice. */
function sourceChips(): { element: HTMLElement; answer: () => SourceAnswer } {
  let chosen: string | null = null;
  const other = textInput('Where?');
  other.maxLength = longestAnswer;
  other.ariaLabel = sourceQuestion;
  other.hidden = true;

  const chips = [...heardFrom].map(([id, label]) => {
    const chip = makeButton('mini-btn is-round', () => choose(id === chosen ? null : id), label);
    chip.ariaPressed = 'false';
    return { id, chip };
  });
  const choose = (source: string | null) => {
    chosen = source;
    for (const { id, chip } of chips) {
      chip.classList.toggle('on', id === chosen);
      chip.ariaPressed = String(id === chosen);
    }
    other.hidden = chosen !== 'other';
    if (!other.hidden) other.focus();
  };
  return {
    element: buildElement(
      'fieldset',
      { class: 'terms-source' },
      buildElement('legend', null, sourceQuestion),
      makeDiv(
        'terms-chips',
        chips.map(({ chip }) => chip),
      ),
      other,
    ),
    answer: () => ({
      source: chosen,
      other: chosen === 'other' ? cutText(other.value.trim(), longestAnswer) : null,
    }),
  };
}

/** Options for the card with the terms. */
export interface TermsCardOptions {
  /**
   * Whether the person has never accepted any terms. Only then, the card also asks where they have heard of the
   * product.
   */
  first: boolean;
  /** Stores that the person accepts the terms. Throws if that fails. */
  agree: (answer: SourceAnswer) => Promise<void>;
  signOut?: () => void;
}

/** The card that asks the person to accept the terms. */
export function termsCard({ first, agree, signOut }: TermsCardOptions): HTMLElement {
  const box = smallCheckbox(false, '');
  box.removeAttribute('aria-label');
  box.id = 'terms-agree';
  const question = sourceChips();
  const error = buildElement('p', { class: 'gate-err', role: 'alert', hidden: true });
  const submit = buildElement('button', { class: 'gate-go', type: 'submit', disabled: true }, 'Continue');
  box.addEventListener('change', () => {
    submit.disabled = !box.checked;
  });

  const send = async (event: SubmitEvent) => {
    event.preventDefault();
    if (!box.checked || submit.disabled) return;
    submit.disabled = true;
    submit.textContent = 'Saving…';
    error.hidden = true;
    try {
      await agree(question.answer());
    } catch {
      submit.disabled = false;
      submit.textContent = 'Continue';
      error.textContent = 'Couldn’t save that. Please try again.';
      error.hidden = false;
    }
  };

  const title = first ? 'Before you start' : 'Our terms have changed';
  return buildElement(
    'form',
    { class: 'gate-card terms-card', 'aria-label': title, onSubmit: (event) => void send(event) },
    gateBrand(),
    buildElement('h1', { class: 'gate-title' }, title),
    !first &&
      buildElement(
        'p',
        { class: 'gate-note' },
        'Please read and agree to the updated Terms of Service and Privacy Policy to keep going.',
      ),
    buildElement(
      'p',
      { class: 'gate-note' },
      'Orvane is in beta: things may change and you may find bugs. Tell us what you think with ',
      makeSpan('terms-way', 'Help › Send feedback.'),
    ),
    buildElement(
      'p',
      { class: 'terms-links' },
      legalLink('/terms', 'Terms of service'),
      ' · ',
      legalLink('/privacy', 'Privacy policy'),
    ),
    buildElement(
      'label',
      { class: 'terms-agree' },
      box,
      'I’m 13 or older and agree to the Terms of Service and Privacy Policy.',
    ),
    first && question.element,
    submit,
    error,
    signOut && makeButton('link-btn terms-out', signOut, 'Sign out'),
  );
}
