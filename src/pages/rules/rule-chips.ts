import { buildElement, makeDiv } from '#foundation/ui/element.ts';

/** Choices as small buttons, of which any number can be on; a press hands on the picked ids as they then are. */
export function ruleChips(
  choices: readonly { id: string; label: string }[],
  picked: readonly string[],
  onPick: (ids: string[]) => void,
): HTMLDivElement {
  return makeDiv(
    'rule-chips',
    choices.map(({ id, label }) => {
      const isOn = picked.includes(id);
      return buildElement(
        'button',
        {
          class: isOn ? 'rule-chip on' : 'rule-chip',
          type: 'button',
          'aria-pressed': String(isOn),
          onClick: () => onPick(isOn ? picked.filter((other) => other !== id) : [...picked, id]),
        },
        label,
      );
    }),
  );
}
