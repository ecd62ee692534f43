import './progress-bar.css';
import { buildElement } from './element.ts';

/**
 * A bar that is filled from 0 to 1. Without a colour, it has the accent colour. Screen readers don't notice it, so the
 * progress must also be told in words.
 */
export function progressBar(fraction: number, colour?: string): HTMLElement {
  return buildElement('div', { class: 'progress-bar', style: { '--done': fraction, '--bar': colour } });
}
