import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';

/** A way to other days than those that are planned. */
export interface RangeStep {
  readonly label: string;
  /** Missing where there are none. */
  readonly go: (() => void) | undefined;
}

function arrow(sign: string, { label, go }: RangeStep): HTMLElement {
  const step = () => {
    go?.();
    sayAloud(() => document.querySelector('.plan-range-text')?.textContent);
  };
  return buildElement(
    'button',
    { class: 'icon-btn', type: 'button', 'aria-label': label, disabled: !go, onClick: step },
    sign,
  );
}

/** Says which days are planned, between the ways to those before and after. */
export function renderPlanRange(text: string, before: RangeStep, after: RangeStep): HTMLElement {
  return makeDiv('plan-range', arrow('‹', before), makeSpan('plan-range-text', text), arrow('›', after));
}
