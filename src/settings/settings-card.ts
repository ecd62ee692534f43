import './settings-card.css';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { SelectChoice } from '#foundation/ui/setting-rows.ts';

/** Rows of settings on a card. */
export function settingsCard(...rows: Child[]): HTMLElement {
  return buildElement('section', { class: 'gs-card' }, rows);
}

/** Something on a card that is no row, with the distance that rows keep. */
export function looseOnCard(...content: Child[]): HTMLElement {
  return makeDiv('gs-loose', content);
}

/** A few words on a card, above its rows or in place of them. */
export function cardBlurb(text: string): HTMLElement {
  return buildElement('p', { class: 'gs-blurb gs-loose' }, text);
}

/** A row that says under its name what it is for. */
export function explainedRow(label: string, blurb: Child, control: Child): HTMLElement {
  return makeDiv(
    'sw-row',
    makeDiv('gs-words', makeDiv('sw-row-name', label), makeDiv('gs-blurb', blurb)),
    makeDiv('sw-row-control', control),
  );
}

/** Buttons of which several can be pressed at once. */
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

/** The usual numbers to choose from, and the one that is set if it is none of these. */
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
