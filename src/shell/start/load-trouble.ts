import './load-trouble.css';
import { outOfReach } from '#cloud/failure-words.ts';
import { onLoadTrouble } from '#foundation/load-patiently.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';

let note: HTMLElement | undefined;

function makeNote(): HTMLElement {
  // Some browsers never ask again for what they failed to load once, until the page begins anew.
  const again = makeButton('load-again', () => location.reload(), 'Try again');
  return buildElement('p', { class: 'load-trouble', role: 'status' }, outOfReach.text, again);
}

/** Tells the person at the foot of the page for as long as they wait for something that can't be loaded. */
export function tellLoadTrouble(): void {
  onLoadTrouble((isWaiting) => {
    if (isWaiting && note) return;
    note?.remove();
    note = isWaiting ? makeNote() : undefined;
    if (note) document.body.append(note);
  });
}
