import { buildElement } from '#foundation/ui/element.ts';

/** A menu for choosing one option. */
export function choiceMenu(
  label: string,
  choices: readonly (readonly [value: string | number, label: string])[],
  value: string | number,
  onPick: (value: string) => void,
): HTMLSelectElement {
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': label,
      onChange: () => onPick(select.value),
    },
    choices.map(([choice, text]) => buildElement('option', { value: choice }, text)),
  );
  select.value = String(value);
  return select;
}
