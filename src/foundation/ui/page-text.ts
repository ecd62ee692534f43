import './page-text.css';
import { buildElement, makeButton, makeDiv, makeSpan } from './element.ts';

/** The heading of a part of a page, with a few quiet words beside it; `warn` marks what should not stay as it is. */
export function sectionHead(title: string, note?: string, tone?: 'warn'): HTMLDivElement {
  return makeDiv(
    tone ? `section-head is-${tone}` : 'section-head',
    buildElement('h2', null, title),
    note && makeSpan('section-note', note),
  );
}

/** The way that leads to a page: the one above it, and its own name. */
export function pageTrail(above: string, goThere: () => void, name: string): HTMLDivElement {
  return makeDiv('page-trail', makeButton('', goThere, above), '/', makeSpan('', name));
}

/** What stands in place of a list that has nothing to show. */
export function emptyText(text: string): HTMLDivElement {
  return makeDiv('empty', text);
}
