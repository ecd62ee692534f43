import { buildElement } from '#foundation/ui/element.ts';
import { sanitizeRichHtml } from './model/markup.ts';
import './rich-text.css';

/** Rich text to read, from any markup. */
export function renderRichView(markup: string | null | undefined, extraClass = ''): HTMLElement {
  return buildElement('div', { class: `rich-body ${extraClass}`.trim(), html: sanitizeRichHtml(markup) });
}
