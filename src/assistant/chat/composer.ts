import './composer.css';
import './sync-before-message.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { followChanges } from '#foundation/ui/redraw.ts';

function showDraftIn(field: HTMLTextAreaElement): void {
  if (field.value === assistantChat.draft) return;
  field.value = assistantChat.draft;
  // Where the browser doesn't fit the field to its text, it still has the height of what was typed before.
  field.style.height = '';
}

/** Updates all message fields on the page to the current draft. */
export function showDraft(): void {
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('.coach-input')) showDraftIn(field);
}

export interface ComposerOptions {
  placeholder?: string;
  /** Called when the person sends a message, even if it still has to wait. */
  onSent?: () => void;
}

/** The form for messages to the Assistant. All of these forms share one draft. */
export function renderComposer({
  placeholder = 'Message Assistant…',
  onSent,
}: ComposerOptions = {}): HTMLFormElement {
  const send = () => {
    const text = assistantChat.draft.trim();
    if (!text) return;
    // While an answer is awaited, the text stays in the field.
    if (assistantChat.state !== 'sending') void assistantChat.send(text);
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
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      send();
    },
  });
  // A message that couldn't be sent becomes the draft again.
  followChanges(field, () => showDraftIn(field));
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
