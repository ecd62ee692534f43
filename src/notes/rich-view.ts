import { buildElement } from '#foundation/ui/element.ts';
import { sanitizeRichHtml } from '#plan/notes/markup.ts';
import './rich-text.css';

/** Rich text to read, from any markup. */
export function renderRichView(markup: string | null | undefined, extraClass = ''): HTMLElement {
  const view = buildElement('div', {
    class: `rich-body ${extraClass}`.trim(),
    html: sanitizeRichHtml(markup),
  });
  // Without an address a link is none to the browser.
  for (const link of view.querySelectorAll<HTMLElement>('a[data-k]')) {
    link.role = 'link';
    link.tabIndex = 0;
  }
  return view;
}
