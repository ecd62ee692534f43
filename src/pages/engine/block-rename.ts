import { buildElement, setChildren } from '#foundation/ui/element.ts';
import { redrawPart } from '#foundation/ui/focus.ts';

/**
 * Turns the head of a block into a field for its name, until that is left. Only a changed name is handed over: leaving the
 * field as it was must not fix a name that follows something else.
 */
export function renameInHead(head: HTMLElement, shown: string, rename: (name: string) => void): void {
  const before = [...head.childNodes];
  const field = buildElement('input', {
    class: 'cmp-input dash-block-rename',
    value: shown,
    placeholder: 'Name this column',
    'aria-label': 'Name',
    autocomplete: 'off',
    spellcheck: 'false',
  });
  // Taking the field out blurs it, so whatever ends the edit first must be the only one.
  let isOver = false;
  const finish = (save: boolean) => {
    if (isOver) return;
    isOver = true;
    const name = field.value.trim();
    redrawPart(head.closest('main') ?? head, () => setChildren(head, before));
    if (save && name !== shown.trim()) rename(name);
  };
  field.addEventListener('dblclick', (event) => event.stopPropagation());
  field.addEventListener('blur', () => finish(true));
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    finish(event.key === 'Enter');
  });
  setChildren(head, field);
  field.focus();
  field.select();
}
