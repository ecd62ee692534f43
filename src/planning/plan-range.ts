import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';

/** A button that leads to earlier or later days. */
export interface RangeStep {
  readonly label: string;
  /** Undefined if there are no such days. */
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

/** The planned days as text, between the buttons for earlier and later days. */
export function renderPlanRange(text: string, before: RangeStep, after: RangeStep): HTMLElement {
  return makeDiv('plan-range', arrow('‹', before), makeSpan('plan-range-text', text), arrow('›', after));
}
