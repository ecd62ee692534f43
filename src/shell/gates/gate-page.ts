import './gates.css';
import { buildElement, setChildren } from '#foundation/ui/element.ts';

/** The element that contains the application. */
export function appElement(): HTMLElement {
  const app = document.getElementById('app');
  if (!app) throw new Error('#app not found');
  return app;
}

/** Replaces the whole page by a card. */
export function showCard(root: HTMLElement, card: HTMLElement): void {
  document.documentElement.classList.add('is-gated');
  setChildren(root, buildElement('main', { class: 'gate' }, card));
}
