import { buildElement, setChildren } from '#foundation/ui/element.ts';
import { onFieldLeft } from '#foundation/ui/fields.ts';
import { redrawPart } from '#foundation/ui/focus.ts';

/**
 * Replaces the heading of a block by a text field for its name, until the field is left. `rename` is called only if the
 * name was changed. Otherwise a name that is derived from something else would become fixed.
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
  // Removing the field from the page blurs it, which would end the edit a second time.
  let isOver = false;
  const finish = (save: boolean) => {
    if (isOver) return;
    isOver = true;
    const name = field.value.trim();
    redrawPart(head.closest('main') ?? head, () => setChildren(head, before));
    if (save && name !== shown.trim()) rename(name);
  };
  field.addEventListener('dblclick', (event) => event.stopPropagation());
  onFieldLeft(field, () => finish(true));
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
