import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** Buttons for a choice of any number of options. `onPick` is called with all chosen ids after each press. */
export function ruleChips(
  choices: readonly { id: string; label: string }[],
  picked: readonly string[],
  onPick: (ids: string[]) => void,
): HTMLDivElement {
  const boxes = () => [...document.querySelectorAll('.rule-chips')];
  const pick = (ids: string[]) => {
    const at = boxes().indexOf(box);
    const { scrollTop } = box;
    onPick(ids);
    // After a redraw, a long list keeps its scroll position, so that the person finds the next option nearby.
    drawNow();
    boxes()[at]?.scrollTo(0, scrollTop);
  };
  const box = makeDiv(
    'rule-chips',
    choices.map(({ id, label }) => {
      const isOn = picked.includes(id);
      return buildElement(
        'button',
        {
          class: isOn ? 'mini-btn is-round on' : 'mini-btn is-round',
          type: 'button',
          'aria-pressed': String(isOn),
          onClick: () => pick(isOn ? picked.filter((other) => other !== id) : [...picked, id]),
        },
        label,
      );
    }),
  );
  return box;
}
