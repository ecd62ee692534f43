import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';

/** Buttons for a choice of any number of options. `onPick` is called with all chosen ids after each press. */
export function ruleChips(
  choices: readonly { id: string; label: string }[],
  picked: readonly string[],
  onPick: (ids: string[]) => void,
): HTMLDivElement {
  return makeDiv(
    'rule-chips',
    choices.map(({ id, label }) => {
      const isOn = picked.includes(id);
      const next = isOn ? picked.filter((other) => other !== id) : [...picked, id];
      const chip = buildElement(
        'button',
        {
          class: isOn ? 'mini-btn is-round on' : 'mini-btn is-round',
          type: 'button',
          'aria-pressed': String(isOn),
          onClick: () => keepUnderPointer(chip, () => onPick(next)),
        },
        label,
      );
      return chip;
    }),
  );
}
