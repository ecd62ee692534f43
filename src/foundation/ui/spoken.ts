import './spoken.css';
import { buildElement } from './element.ts';

const drawnMs = 150;
const spokenMs = 5_000;

let place: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Tells those who have the page read out what others see at a glance. `wordsOf` is asked once the change is drawn; the
 * newest word takes the place of one that was not said yet.
 */
export function sayAloud(wordsOf: () => string | null | undefined): void {
  if (!place?.isConnected) {
    place = buildElement('div', { class: 'spoken', role: 'status' });
    document.body.append(place);
  }
  const spoken = place;
  spoken.textContent = '';
  clearTimeout(timer);
  timer = setTimeout(() => {
    spoken.textContent = wordsOf() ?? '';
    // Nobody is to come upon it later, reading on.
    timer = setTimeout(() => {
      spoken.textContent = '';
    }, spokenMs);
  }, drawnMs);
}

/** Where one of several things stands among them. */
export function placeAmong(things: readonly Element[], thing: Element): string {
  return `${things.indexOf(thing) + 1} of ${things.length}`;
}
