import './tab-strip.css';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { bindTabKeys } from '#foundation/ui/focus.ts';

/** One tab of a strip. */
export interface StripTab {
  name: string;
  /** How many things it holds; none are not told. */
  count?: number | undefined;
  /** What it holds should have been done by now. */
  isLate?: boolean | undefined;
  isOn: boolean;
  choose(): void;
}

/** How much is seen of the tab after the chosen one, in pixels. */
const afterChosen = 40;

/** The strip of buttons above a panel that shows one thing at a time. The chosen one is in sight. */
export function tabStrip(tabs: readonly StripTab[]): HTMLElement {
  const strip = bindTabKeys(
    buildElement(
      'div',
      { class: 'tab-strip', role: 'tablist' },
      tabs.map(({ name, count, isLate, isOn, choose }) => {
        const tab = makeButton(
          'tab-strip-tab',
          () => !isOn && choose(),
          name,
          Boolean(count) && makeSpan(isLate ? 'tab-strip-count is-late' : 'tab-strip-count', ` ${count}`),
        );
        tab.role = 'tab';
        tab.ariaSelected = String(isOn);
        return tab;
      }),
    ),
  );
  // Drawn anew, it begins at its first tab.
  requestAnimationFrame(() => {
    const chosen = strip.querySelector<HTMLElement>('[aria-selected="true"]');
    if (!chosen) return;
    const end = chosen.offsetLeft - strip.offsetLeft + chosen.offsetWidth;
    strip.scrollLeft = end + afterChosen - strip.clientWidth;
  });
  return strip;
}
