import './composer.css';
import './plan-news.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { followChanges } from '#foundation/ui/following.ts';

const tallestPx = 140;

function fitHeight(field: HTMLTextAreaElement): void {
  field.style.height = 'auto';
  // Out of sight it has no height.
  if (field.scrollHeight > 0) field.style.height = `${Math.min(tallestPx, field.scrollHeight)}px`;
}

function showDraftIn(field: HTMLTextAreaElement): void {
  if (field.value !== assistantChat.draft) field.value = assistantChat.draft;
  fitHeight(field);
}

/** Shows what is written to the Assistant in every place where it can be written. */
export function showDraft(): void {
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('.coach-input')) showDraftIn(field);
}

export interface ComposerOptions {
  placeholder?: string;
  /** Called when a message is on its way. */
  onSent?: () => void;
}

/** Where the person writes to the Assistant. What they have typed stands in all of these places. */
export function renderComposer({
  placeholder = 'Message Assistant…',
  onSent,
}: ComposerOptions = {}): HTMLFormElement {
  const send = () => {
    const text = assistantChat.draft.trim();
    // What can't go out yet stays to be sent.
    if (!text || assistantChat.state === 'sending') return;
    void assistantChat.send(text);
    onSent?.();
    if (field.isConnected) field.focus();
  };
  const field = buildElement('textarea', {
    class: 'cmp-input coach-input',
    rows: 1,
    placeholder,
    'aria-label': placeholder.replace('…', ''),
    value: assistantChat.draft,
    onInput: () => {
      assistantChat.draft = field.value;
      showDraft();
    },
    // It may have been out of sight until now.
    onFocus: () => fitHeight(field),
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      send();
    },
  });
  requestAnimationFrame(() => fitHeight(field));
  // What could not be sent comes back, to be sent again, also while the person writes on.
  followChanges(field, () => {
    if (field.value !== assistantChat.draft) showDraftIn(field);
  });
  return buildElement(
    'form',
    {
      class: 'coach-composer',
      onSubmit: (event) => {
        event.preventDefault();
        send();
      },
    },
    field,
    buildElement('button', { class: 'mini-btn is-main', type: 'submit' }, 'Send'),
  );
}
