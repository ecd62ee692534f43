// Elements in a card that have their own reaction to a press.
const ownParts = [
  'button',
  'a',
  'input',
  'select',
  'textarea',
  'label',
  '[contenteditable="true"]',
  '.task-grip',
  '.note-grip',
  '.chip',
].join(',');

/** Opens an item by a press anywhere in its card, except on a control or a chip, or when selecting text. */
export function wholeCardOpener(card: HTMLElement, open: () => void): void {
  card.classList.add('opens-whole');
  card.addEventListener('click', (event) => {
    const { target } = event;
    if (event.defaultPrevented || !(target instanceof Element) || !card.contains(target)) return;
    const part = target.closest(ownParts);
    if (part && card.contains(part)) return;
    if (getSelection()?.toString()) return;
    open();
  });
}
