import './composer.css';
import './sync-before-message.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { followChanges } from '#foundation/ui/redraw.ts';

function fitHeight(field: HTMLTextAreaElement): void {
  field.style.height = 'auto';
  const { scrollHeight, clientHeight, offsetHeight } = field;
  // A hidden field has no height.
  if (scrollHeight > 0) field.style.height = `${scrollHeight + offsetHeight - clientHeight}px`;
}

function showDraftIn(field: HTMLTextAreaElement): void {
  if (field.value !== assistantChat.draft) field.value = assistantChat.draft;
  fitHeight(field);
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
    // The field may have been hidden until now, so its height couldn't be measured.
    onFocus: () => fitHeight(field),
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      send();
    },
  });
  requestAnimationFrame(() => fitHeight(field));
  // A message that couldn't be sent becomes the draft again.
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
