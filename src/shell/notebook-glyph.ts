import { hueColor } from '#foundation/hue-colours.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import type { Notebook } from '#plan/document/note-types.ts';

/**
 * The icon of a notebook in its colour, or the usual one if none was chosen. Behind an emoji, which has colours of its
 * own, the colour is a patch.
 */
export function notebookGlyph(
  { glyph, hue }: Pick<Notebook, 'glyph' | 'hue'>,
  size: number,
  usual = '📓',
): HTMLElement {
  const colour = hue === undefined ? 'var(--ink-soft)' : hueColor(hue);
  const drawn = renderGlyph(glyph || usual, colour, size);
  if (hue !== undefined && !drawn.matches('.is-icon')) {
    drawn.style.background = `color-mix(in srgb, ${colour} 35%, transparent)`;
    drawn.style.borderRadius = 'var(--radius-s)';
  }
  return drawn;
}
