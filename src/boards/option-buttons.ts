import './option-buttons.css';
import { buildElement, type Child, makeGroup } from '#foundation/ui/element.ts';

/** One of several things that a view or a column can be. */
export interface OptionButton {
  id: string;
  label: string;
  /** Says more, beside the label. */
  hint?: string | undefined;
  icon?: Child;
}

/** Things of which one holds, each a button; the one that holds is shown pressed. The name tells what they are. */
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
