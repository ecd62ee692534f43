import './tab-strip.css';
import { buildElement, makeButton, makeSpan } from './element.ts';
import { bindTabKeys } from './focus.ts';

/** One tab of a strip. */
export interface StripTab {
  name: string;
  /** The number of items behind the tab. 0 isn't shown. */
  count?: number | undefined;
  /** Whether some of these items are overdue. */
  isLate?: boolean | undefined;
  isOn: boolean;
  choose(): void;
}

/** How much of the neighbouring tabs stays in sight beside the chosen one, in pixels. */
const besideChosen = 40;

interface Place {
  strip: HTMLElement;
  left: number;
  chosen: string | undefined;
}

/**
 * The scroll position of each strip, by the names of its tabs. Otherwise a redrawn strip would start at its first tab.
 */
const places = new Map<string, Place>();

/** Restores the scroll position of a redrawn strip. If another tab was chosen, it is scrolled into view. */
function keepPlace(strip: HTMLElement, tabs: readonly StripTab[]): void {
  const key = tabs.map(({ name }) => name).join('\n');
  const known = places.get(key);
  const before = known?.strip.isConnected ? known : undefined;
  const place: Place = { strip, left: before?.left ?? 0, chosen: tabs.find(({ isOn }) => isOn)?.name };
  places.set(key, place);
  strip.addEventListener('scroll', () => {
    place.left = strip.scrollLeft;
  });
  requestAnimationFrame(() => {
    const chosen = strip.querySelector<HTMLElement>('[aria-selected="true"]');
    let { left } = place;
    if (chosen && before?.chosen !== place.chosen) {
      const start = chosen.offsetLeft - strip.offsetLeft;
      const end = start + chosen.offsetWidth + besideChosen;
      left = Math.min(Math.max(left, end - strip.clientWidth), start - besideChosen);
    }
    strip.scrollLeft = left;
  });
}

/** A strip of tabs above a panel that shows one thing at a time. The chosen tab is scrolled into view. */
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
  keepPlace(strip, tabs);
  return strip;
}
