import './tab-strip.css';
import { buildElement, makeButton } from '#foundation/ui/element.ts';

/** One tab of a strip. */
export interface StripTab {
  name: string;
  isOn: boolean;
  choose(): void;
}

/** The strip of buttons above a panel that shows one thing at a time. */
export function tabStrip(tabs: readonly StripTab[]): HTMLElement {
  return buildElement(
    'div',
    { class: 'tab-strip', role: 'tablist' },
    tabs.map(({ name, isOn, choose }) => {
      const tab = makeButton('tab-strip-tab', () => !isOn && choose(), name);
      tab.role = 'tab';
      tab.ariaSelected = String(isOn);
      return tab;
    }),
  );
}
