/*
 * Builds complete HTML pages with a shared inline style, so that a page needs no further request
 * for its looks. The title is escaped here, while the body is inserted as it is, which leaves the
 * escaping of its parts to the caller.
 */
import type { Answer } from './exchange.ts';

const style = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 40rem; margin: 3rem auto; padding: 0 1.25rem; }
  h1 { font-size: 1.5rem; }
  h1 + p { margin-bottom: 1.5rem; }
  h2 { font-size: 1rem; margin: 0; }
  article { padding: 1rem 0; border-top: 1px solid color-mix(in srgb, currentColor 20%, transparent); }
  p { margin: 0.25rem 0; }
  .code { font: 600 1.75rem/1.4 ui-monospace, monospace; letter-spacing: 0.15em; }
  .quiet { opacity: 0.7; }
  input, button { font: inherit; padding: 0.5rem 0.75rem; }
`;

/** A plain page of the stand-in. `body` is markup, so text from outside has to go through `escapeText` first. */
export function page(title: string, body: string, status = 200): Answer {
  return {
    status,
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeText(title)}</title>
<style>${style}</style>
<h1>${escapeText(title)}</h1>
${body}
</html>`,
  };
}

const escapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export function escapeText(text: string): string {
  // A single pass over the text keeps the ampersands of new entities from being escaped again:
  // `a<b` becomes `a&lt;b`, not `a&amp;lt;b`.
  return text.replace(/[&<>"']/g, (character) => escapes[character] ?? character);
}
