import { makeButton } from './element.ts';

/**
 * The button beside a field that adds what is typed there. In a field of one line, Enter does the same. Either way, the
 * person goes on in the field with the next one.
 */
export function addButton(
  field: HTMLInputElement | HTMLTextAreaElement,
  add: () => unknown,
  label: string,
  className = 'mini-btn',
): HTMLButtonElement {
  const press = () => {
    // This comes first, so that a redraw leaves the focus in the field.
    field.focus();
    add();
  };
  const button = makeButton(className, press, label);
  if (field instanceof HTMLInputElement) {
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      button.click();
    });
  }
  return button;
}
