import './named-field.css';
import { buildElement, makeSpan } from './element.ts';

/** Gives a field a name that stands in it like a placeholder, and small above the text once there is some. */
export function namedField(input: HTMLInputElement): HTMLLabelElement {
  return buildElement(
    'label',
    { class: 'named-field' },
    input,
    makeSpan('named-field-name', input.placeholder),
  );
}
