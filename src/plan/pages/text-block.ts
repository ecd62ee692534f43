import type { BlockConfig } from '#plan/document/layout-types.ts';
import { escapeHtmlText, sanitizeRichHtml } from '#plan/notes/markup.ts';
import { arrangeHelpText, legacyArrangeHelpText } from './own-views.ts';

/** The sizes of a text block that is stored as plain text, with the tag of its lines in markup. */
export const textBlockSizes = [
  { id: 'small', label: 'Small', pixels: 13, tag: 'h6' },
  { id: 'normal', label: 'Normal', pixels: 15, tag: 'p' },
  { id: 'large', label: 'Large', pixels: 20, tag: 'h2' },
  { id: 'xl', label: 'Extra large', pixels: 28, tag: 'h1' },
  { id: 'huge', label: 'Huge', pixels: 40, tag: 'h1' },
] as const;

/** The colours of such a text block. On the page they follow the theme, while markup contains fixed colours. */
export const textBlockColours = [
  { id: 'ink', label: 'Normal', onPage: '', inMarkup: '' },
  { id: 'muted', label: 'Quiet', onPage: 'var(--ink-soft)', inMarkup: '#6b7280' },
  { id: 'accent', label: 'Theme color', onPage: 'var(--accent)', inMarkup: '#2563eb' },
  { id: 'red', label: 'Red', onPage: 'hsl(4 70% 52%)', inMarkup: '#dc2626' },
  { id: 'orange', label: 'Orange', onPage: 'hsl(28 85% 50%)', inMarkup: '#ea580c' },
  { id: 'green', label: 'Green', onPage: 'hsl(145 50% 40%)', inMarkup: '#16a34a' },
  { id: 'blue', label: 'Blue', onPage: 'hsl(215 70% 52%)', inMarkup: '#2563eb' },
  { id: 'purple', label: 'Purple', onPage: 'hsl(270 50% 55%)', inMarkup: '#7c3aed' },
] as const;

const plainStyles = [
  { key: 'bold', tag: 'b' },
  { key: 'italic', tag: 'i' },
  { key: 'underline', tag: 'u' },
] as const;

/** The words of a text block that is stored as plain text. */
export function textBlockBody({ body }: BlockConfig): string {
  const text = typeof body === 'string' ? body.trim() : '';
  return text === legacyArrangeHelpText ? arrangeHelpText : text;
}

/** The clean markup of a text block, however it is stored; empty when it has no words. */
export function textBlockHtml(config: BlockConfig): string {
  if (config.html && typeof config.html === 'string') return sanitizeRichHtml(config.html);
  const body = textBlockBody(config);
  if (!body) return '';
  const tag = textBlockSizes.find(({ id }) => id === config.size)?.tag ?? 'p';
  const colour = textBlockColours.find(({ id }) => id === config.colour)?.inMarkup;
  const align = config.align === 'center' || config.align === 'right' ? config.align : '';
  const style = [align && `text-align:${align}`, colour && `color:${colour}`].filter(Boolean).join(';');
  const open = style ? `<${tag} style="${style}">` : `<${tag}>`;
  const lines = body.split('\n').map((line) => {
    const inner = plainStyles.reduce(
      (text, { key, tag: mark }) => (config[key] === true ? `<${mark}>${text}</${mark}>` : text),
      escapeHtmlText(line),
    );
    return `${open}${line ? inner : '<br>'}</${tag}>`;
  });
  return sanitizeRichHtml(lines.join(''));
}
