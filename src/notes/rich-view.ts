import { buildElement } from '#foundation/ui/element.ts';
import { sanitizeRichHtml } from '#plan/notes/markup.ts';
import './rich-text.css';

/** Read-only rich text from any markup. */
export function renderRichView(markup: string | null | undefined, extraClass = ''): HTMLElement {
  const view = buildElement('div', {
    class: `rich-body ${extraClass}`.trim(),
    html: sanitizeRichHtml(markup),
  });
  // These links have no address, so the browser doesn't treat them as links.
  for (const link of view.querySelectorAll<HTMLElement>('a[data-k]')) {
    link.role = 'link';
    link.tabIndex = 0;
  }
  return view;
}
