import { makeButton } from './element.ts';

/** A button that removes something. */
export function removeButton(
  name: string,
  remove: () => void,
  { className = 'icon-btn', title = 'Remove', face = '×' } = {},
): HTMLButtonElement {
  const button = makeButton(className, remove, face);
  button.title = title;
  button.ariaLabel = name;
  return button;
}
