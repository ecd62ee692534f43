import '#goals/controls/goal-fields.css';
import { buildElement } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { mergePlainTexts } from '#plan/sync/merge-texts.ts';

/**
 * Returns the function that saves a text while it is being typed. What another device has written there meanwhile
 * stays: `stored` returns the text that the plan has.
 */
export function textKeeper(
  stored: () => string | undefined,
  save: (text: string) => void,
): (typed: string) => void {
  const now = () => stored()?.trim() ?? '';
  let known = now();
  const keep = storingShown(save);
  return (typed) => {
    if (typed === known) return;
    const text = mergePlainTexts(known, typed, now());
    known = typed;
    keep(text);
  };
}

/** A field for a few sentences. `onSave` gets the trimmed text while it is being typed. */
export function renderProseField(
  label: string,
  stored: () => string | undefined,
  placeholder: string,
  onSave: (text: string, field: HTMLTextAreaElement) => void,
): HTMLTextAreaElement {
  const field = buildElement('textarea', {
    class: 'cmp-input goal-prose',
    rows: 3,
    placeholder,
    spellcheck: true,
    'aria-label': label,
    defaultValue: stored() ?? '',
  });
  const keep = textKeeper(stored, (text) => onSave(text, field));
  storeAsWritten(field, () => keep(field.value.trim()));
  return field;
}
