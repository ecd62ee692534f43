import { buildElement } from '#foundation/ui/element.ts';

/** A menu of choices by id. */
export function buildRuleSelect(
  options: readonly { id: string; label: string }[],
  current: string,
  onPick: (id: string) => void,
  title?: string,
): HTMLSelectElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input rule-select', title, onChange: () => onPick(select.value) },
    options.map(({ id, label }) => buildElement('option', { value: id, selected: id === current }, label)),
  );
  return select;
}
