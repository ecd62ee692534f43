import { buildElement, setChildren } from '#foundation/ui/element.ts';
import { openRichColourPop } from './colour-row.ts';
import { openRichLinkPop } from './link-row.ts';
import type { WrittenText } from './written-text.ts';

/** The rows that some tools open below the toolbar. */
export type ToolRowName = 'colours' | 'link';

/** The two rows of an editor. At most one of them is open. */
export class ToolRows {
  readonly colours = buildElement('div', {
    class: 'rich-row',
    hidden: true,
    // Keeps the text selected that is to be coloured.
    onMouseDown: (event) => event.preventDefault(),
  });
  readonly link = buildElement('div', { class: 'rich-row', hidden: true });
  readonly #text: WrittenText;
  readonly #buttons = new Map<ToolRowName, HTMLElement>();
  #textColour: string | null = null;

  constructor(text: WrittenText) {
    this.#text = text;
  }

  /** Makes a button open a row, and updates its expanded state. */
  openBy(button: HTMLElement, name: ToolRowName): void {
    button.classList.add(`opens-${name}`);
    button.ariaExpanded = 'false';
    this.#buttons.set(name, button);
  }

  toggle(name: ToolRowName): void {
    const isOpen = !this[name].hidden;
    // From the field of the other row, which is about to go.
    this.#text.restoreSelection();
    this.close();
    if (isOpen) return;
    if (name === 'link') this.#openLink();
    else this.#openColours();
  }

  close(): void {
    this.#show('colours', false);
    this.#show('link', false);
  }

  #show(name: ToolRowName, isShown: boolean): void {
    this[name].hidden = !isShown;
    const button = this.#buttons.get(name);
    if (button) button.ariaExpanded = String(isShown);
  }

  #openColours(): void {
    const pick = (colour: string | null | undefined) => {
      this.#show('colours', false);
      if (colour === undefined) return;
      this.#textColour = colour;
      this.#buttons.get('colours')?.style.setProperty('--text-colour', colour ?? '');
    };
    setChildren(this.colours, openRichColourPop(this.#text, this.#textColour, pick));
    this.#show('colours', true);
  }

  #openLink(): void {
    const { row, field } = openRichLinkPop(this.#text, () => this.#show('link', false));
    setChildren(this.link, row);
    this.#show('link', true);
    field.focus();
  }
}
