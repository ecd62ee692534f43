import { makeButton } from './element.ts';
import { leaveFromAmong } from './row-moves.ts';

/**
 * A button that removes the row that it is put in, or the one around it that matches the selector `row`. The other rows
 * stay where they are until the pointer rests. They aren't redrawn until then, so `remove` must start from what is stored.
 */
export function removeButton(
  name: string,
  remove: () => void,
  { className = 'icon-btn', title = 'Remove', face = '×', row = '*' } = {},
): HTMLButtonElement {
  const press = () => {
    const leaving = button.parentElement?.closest(row);
    if (leaving) leaveFromAmong(leaving);
    remove();
  };
  const button = makeButton(className, press, face);
  button.title = title;
  button.ariaLabel = name;
  return button;
}
