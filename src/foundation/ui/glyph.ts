import { makeSpan } from './element.ts';
import { buildIcon, iconPaths, isIconName } from './icons.ts';

/** Begins the glyphs that are line icons; what follows is the icon's name. */
export const iconGlyphPrefix = 'i:';

/**
 * Draws the small mark that a list, a pillar or another item has beside its name: a line icon in the given colour,
 * else the text itself.
 */
export function renderGlyph(
  glyph: string | null | undefined,
  color?: string | null,
  size = 15,
): HTMLElement | SVGSVGElement {
  const name = glyph?.startsWith(iconGlyphPrefix) ? glyph.slice(iconGlyphPrefix.length) : null;
  if (isIconName(name)) {
    const icon = buildIcon(iconPaths[name], size);
    if (color) icon.style.color = color;
    return icon;
  }
  const text = makeSpan('glyph', glyph);
  text.ariaHidden = 'true';
  text.style.fontSize = `${size}px`;
  return text;
}
