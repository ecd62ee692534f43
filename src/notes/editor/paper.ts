import './paper.css';
import { textFonts, textHeights, textPaperStyles, textSizes } from '#plan/notes/note-looks.ts';
import type { PaperLook } from './editor-options.ts';

const lineHeight = 1.65;
const stripHeight = 62;
const aroundLines = 16;
const linesAtLeast = 6;

const idOr = (options: readonly { id: string }[], id: string | undefined, otherwise: string) =>
  options.some((option) => option.id === id) ? id : otherwise;

// In rem, so that the text also follows the person's text size.
const inText = (pixels: number) => `${pixels / 16}rem`;

/** Sets the paper, text size and font of a text. */
export function layOnPaper(body: HTMLElement, look: PaperLook): void {
  const size = textSizes.find(({ id }) => id === look.size) ?? textSizes.find(({ id }) => id === 'medium');
  const pixels = size?.pixels ?? 16;
  const line = Math.round(pixels * lineHeight);
  const lift = Math.max(0, Math.round((line - pixels) / 2) - 1);
  body.classList.add(
    'notepad',
    `is-${idOr(textPaperStyles, look.paper, 'plain')}`,
    `font-${idOr(textFonts, look.font, 'app')}`,
  );
  const { style } = body;
  style.setProperty('--np-size', inText(pixels));
  style.setProperty('--np-lh', inText(line));
  style.setProperty('--np-lift', inText(lift));
  style.fontSize = inText(pixels);
  style.lineHeight = inText(line);
  if (look.fill) {
    body.classList.add('is-fill');
    return;
  }
  const lines = textHeights.find(({ id }) => id === String(look.lines ?? '0'))?.lines ?? 0;
  if (lines === 0) style.minHeight = inText(aroundLines + linesAtLeast * line);
  else style.height = inText(lines < 0 ? stripHeight : aroundLines + lines * line);
}
