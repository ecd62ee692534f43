import './load-trouble.css';
import { outOfReach } from '#cloud/failure-words.ts';
import { onLoadTrouble } from '#foundation/load-patiently.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';

let note: HTMLElement | undefined;

function makeNote(): HTMLElement {
  // Some browsers don't request a failed module again until the page is reloaded.
  const again = makeButton('load-again', () => location.reload(), 'Try again');
  return buildElement('p', { class: 'load-trouble', role: 'status' }, outOfReach.text, again);
}

/** Shows a message at the bottom of the page while the person waits for code that can't be loaded. */
export function tellLoadTrouble(): void {
  onLoadTrouble((isWaiting) => {
    if (isWaiting && note) return;
    note?.remove();
    note = isWaiting ? makeNote() : undefined;
    if (note) document.body.append(note);
  });
}
