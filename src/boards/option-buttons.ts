import './option-buttons.css';
import { buildElement, type Child, makeGroup } from '#foundation/ui/element.ts';

/** A choice for a view or column. */
export interface OptionButton {
  id: string;
  label: string;
  /** An explanation beside the label. */
  hint?: string | undefined;
  icon?: Child;
}

/** A group of buttons for choices of which one is current. `name` is the accessible name of the group. */
export function optionButtons(
  name: string,
  options: readonly OptionButton[],
  current: string | undefined,
  onPick: (id: string) => void,
): HTMLDivElement {
  return makeGroup(
    'option-list',
    name,
    options.map(({ id, label, hint, icon }) =>
      buildElement(
        'button',
        {
          class: id === current ? 'option on' : 'option',
          type: 'button',
          'aria-pressed': String(id === current),
          onClick: () => onPick(id),
        },
        icon,
        label,
        hint && buildElement('span', { class: 'option-hint' }, hint),
      ),
    ),
  );
}
