import { safeLink } from '#foundation/safe-link.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { linkProvider, mailLink } from './item-links.ts';
import { selectedRange } from './lines.ts';
import type { WrittenText } from './written-text.ts';

// A temporary address that marks new links until they get their attributes. Nobody can enter such an address.
const placeholderAddress = 'about:blank#new-link';
const scheme = /^[a-z][a-z0-9+.-]*:/i;

/** Links the selected text. If nothing is selected, `label` is inserted. */
function insertLink(text: WrittenText, label: string, attributes: Readonly<Record<string, string>>): void {
  const { body } = text;
  text.change(() => {
    const selection = getSelection();
    if (selectedRange(body)?.collapsed) {
      document.execCommand('insertText', false, label);
      const end = selectedRange(body);
      if (end)
        selection?.setBaseAndExtent(
          end.endContainer,
          end.endOffset - label.length,
          end.endContainer,
          end.endOffset,
        );
    }
    document.execCommand('createLink', false, placeholderAddress);
    const links = [...body.querySelectorAll(`a[href="${placeholderAddress}"]`)];
    for (const link of links) {
      link.removeAttribute('href');
      for (const [name, value] of Object.entries(attributes)) link.setAttribute(name, value);
    }
    const last = links.at(-1);
    if (!last) return;
    // Moves the caret behind the link, so that text typed next isn't part of it.
    const after = last.nextSibling;
    const isSpaced = after instanceof Text && /^\s/.test(after.data);
    const space = isSpaced ? after : new Text('\u00a0');
    if (!isSpaced) last.after(space);
    selection?.collapse(space, 1);
  });
}

/** Opens the row with a field for a web address and a button for linking to an item of the plan. */
export function openRichLinkPop(
  text: WrittenText,
  close: () => void,
): { row: HTMLElement; field: HTMLElement } {
  const field = textInput('Paste a web address');
  field.ariaLabel = 'Web address';
  field.inputMode = 'url';

  const add = () => {
    const typed = field.value.trim();
    const address = typed && !scheme.test(typed) ? `https://${typed}` : typed;
    if (!mailLink.test(address) && !safeLink(address)) {
      field.focus();
      return;
    }
    close();
    insertLink(text, address.replace(/^https?:\/\//i, ''), {
      href: address,
      target: '_blank',
      rel: 'noopener noreferrer',
    });
  };
  field.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    add();
  });

  const provider = linkProvider();
  const pick = () => {
    close();
    const place = text.rememberPlace();
    provider?.pick(({ kind, id, label }) => insertLink(place(), label, { 'data-k': kind, 'data-id': id }));
  };
  const row = buildElement(
    'div',
    { class: 'rich-link' },
    field,
    makeButton('mini-btn', add, 'Add'),
    provider && makeButton('mini-btn', pick, 'Task or event…'),
  );
  takeEscape(row, () => {
    close();
    text.restoreSelection();
    return true;
  });
  return { row, field };
}
