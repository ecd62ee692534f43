import './page-text.css';
import { buildElement, makeButton, makeDiv, makeSpan } from './element.ts';

/**
 * The heading of a section of a page, with an optional short note beside it. The tone `warn` marks something that needs
 * attention.
 */
export function sectionHead(title: string, note?: string, tone?: 'warn'): HTMLDivElement {
  return makeDiv(
    tone ? `section-head is-${tone}` : 'section-head',
    buildElement('h2', null, title),
    note && makeSpan('section-note', note),
  );
}

/** The path to a page: a link to the page above it, and its own name. */
export function pageTrail(above: string, goThere: () => void, name: string): HTMLDivElement {
  return makeDiv('page-trail', makeButton('', goThere, above), '/', makeSpan('', name));
}

/** The text shown instead of an empty list. */
export function emptyText(text: string): HTMLDivElement {
  return makeDiv('empty', text);
}
