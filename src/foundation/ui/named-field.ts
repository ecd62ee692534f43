import './named-field.css';
import { buildElement, makeSpan } from './element.ts';

/**
 * Adds a label to a field. It looks like a placeholder while the field is empty, and moves above the text when there is
 * some.
 */
export function namedField(input: HTMLInputElement): HTMLLabelElement {
  return buildElement(
    'label',
    { class: 'named-field' },
    input,
    makeSpan('named-field-name', input.placeholder),
  );
}
