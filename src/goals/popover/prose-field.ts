import '#goals/controls/goal-fields.css';
import { buildElement } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';

/** A field for a few sentences. `onSave` gets the trimmed text while it is being typed. */
export function renderProseField(
  label: string,
  value: string,
  placeholder: string,
  onSave: (text: string, field: HTMLTextAreaElement) => void,
): HTMLTextAreaElement {
  let known = value.trim();
  const save = storingShown(onSave);
  const field = buildElement('textarea', {
    class: 'cmp-input goal-prose',
    rows: 3,
    placeholder,
    spellcheck: true,
    'aria-label': label,
    defaultValue: value,
  });
  storeAsWritten(field, () => {
    const typed = field.value.trim();
    if (typed === known) return;
    known = typed;
    save(typed, field);
  });
  return field;
}
