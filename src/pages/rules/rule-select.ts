import { buildElement } from '#foundation/ui/element.ts';

/** A menu of options. The name is for screen readers. */
export function buildRuleSelect(
  name: string,
  options: readonly { id: string; label: string }[],
  current: string,
  onPick: (id: string) => void,
  title?: string,
): HTMLSelectElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input rule-select', 'aria-label': name, title, onChange: () => onPick(select.value) },
    options.map(({ id, label }) => buildElement('option', { value: id, selected: id === current }, label)),
  );
  return select;
}
