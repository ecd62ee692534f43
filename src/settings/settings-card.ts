import './settings-card.css';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { SelectChoice } from '#foundation/ui/setting-rows.ts';

/** A card with rows of settings. */
export function settingsCard(...rows: Child[]): HTMLElement {
  return buildElement('section', { class: 'gs-card' }, rows);
}

/** Content on a card outside its rows, with the same distance as a row. */
export function looseOnCard(...content: Child[]): HTMLElement {
  return makeDiv('gs-loose', content);
}

/** A short text on a card, above its rows or instead of them. */
export function cardBlurb(text: string): HTMLElement {
  return buildElement('p', { class: 'gs-blurb gs-loose' }, text);
}

/** A row with an explanation below its label. */
export function explainedRow(label: string, blurb: Child, control: Child): HTMLElement {
  return makeDiv(
    'sw-row',
    makeDiv('gs-words', makeDiv('sw-row-name', label), makeDiv('gs-blurb', blurb)),
    makeDiv('sw-row-control', control),
  );
}

/** A group of buttons, of which several can be pressed at the same time. */
export function toggleButtons<Id>(
  name: string,
  choices: readonly { id: Id; label: string }[],
  isOn: (id: Id) => boolean,
  onPress: (id: Id) => void,
): HTMLElement {
  return buildElement(
    'div',
    { class: 'gs-toggles', role: 'group', 'aria-label': name },
    choices.map(({ id, label }) => {
      const button = makeButton(isOn(id) ? 'mini-btn on' : 'mini-btn', () => onPress(id), label);
      button.ariaPressed = String(isOn(id));
      return button;
    }),
  );
}

/** A menu of common numbers. The current number is included if it is none of them. */
export function numberChoices(
  usual: readonly number[],
  current: number | null,
  label: (value: number) => string,
): SelectChoice[] {
  const values = new Set(current === null ? usual : [...usual, current]);
  return [...values]
    .sort((one, other) => one - other)
    .map((value) => ({ id: String(value), label: label(value) }));
}
