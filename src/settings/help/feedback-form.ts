import './feedback-form.css';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import type { FeedbackOptions } from '#shell/openers.ts';
import { type FeedbackKind, feedbackKinds, sendFeedback } from './send-feedback.ts';

/** The person who writes the message. */
export type Writer = Pick<FeedbackOptions, 'email' | 'token'>;

const longestMessage = 5000;

/** The storage key of an unsent message. The next form starts with it, even in a later visit. */
const draftKey = 'orvane.feedback.draft';

function kindChips(onPick: (kind: FeedbackKind) => void): HTMLElement {
  const chips = feedbackKinds.map((kind) => {
    const chip = makeButton('mini-btn', () => pick(kind), kind);
    return { kind, chip };
  });
  const pick = (picked: FeedbackKind) => {
    for (const { kind, chip } of chips) {
      chip.classList.toggle('on', kind === picked);
      chip.ariaPressed = String(kind === picked);
    }
    onPick(picked);
  };
  pick(feedbackKinds[0]);
  const row = makeDiv(
    'fb-kinds',
    chips.map(({ chip }) => chip),
  );
  row.role = 'group';
  row.ariaLabel = 'Kind';
  return row;
}

function labelled(label: string, field: HTMLElement): HTMLElement {
  field.ariaLabel = label;
  return buildElement('label', { class: 'fb-field' }, label, field);
}

/** The form for feedback to the developers. `sent` is called after the message was sent. */
export function feedbackForm({ email, token }: Writer, rows: number, sent: () => void): HTMLFormElement {
  let kind: FeedbackKind = feedbackKinds[0];
  const message = buildElement('textarea', {
    class: 'cmp-input',
    rows,
    maxLength: longestMessage,
    placeholder: 'Details',
    value: readStoredText(draftKey) ?? '',
  });
  message.addEventListener('input', () => writeStoredText(draftKey, message.value));
  const replyTo = textInput('you@example.com', email);
  replyTo.type = 'email';
  replyTo.autocomplete = 'email';
  const status = buildElement('p', { class: 'fb-status', role: 'status' });
  const button = buildElement('button', { class: 'mini-btn is-main', type: 'submit' }, 'Send');

  const send = async () => {
    if (button.disabled) return;
    if (!message.value.trim()) {
      status.textContent = 'Write a message first.';
      message.focus();
      return;
    }
    button.disabled = true;
    status.textContent = 'Sending…';
    try {
      await sendFeedback({ kind, message: message.value, replyTo: replyTo.value }, await token());
      removeStoredKey(draftKey);
      sent();
    } catch (error) {
      status.textContent = (error instanceof Error && error.message) || 'Could not send.';
      button.disabled = false;
    }
  };
  message.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    void send();
  });
  const form = buildElement(
    'form',
    { class: 'fb-form', noValidate: true },
    kindChips((picked) => {
      kind = picked;
    }),
    labelled('Message', message),
    labelled('Reply to', replyTo),
    makeDiv('fb-foot', status, button),
  );
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void send();
  });
  return form;
}

/** Shown after a message was sent. */
export const feedbackThanks = 'Thanks. We’ll get back to you.';
