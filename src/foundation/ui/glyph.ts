import { buildElement } from './element.ts';
import { buildIcon, type IconName, iconPaths } from './icons.ts';

/** Begins a glyph that is one of the application's own icons. */
const iconGlyphPrefix = 'i:';

/** Whether a glyph is one of the application's own icons, not an emoji. */
export function isIconGlyph(glyph: unknown): glyph is string {
  return typeof glyph === 'string' && glyph.startsWith(iconGlyphPrefix);
}

/** Draws the mark that stands beside a name: an icon in the colour, or an emoji as it is. */
export function renderGlyph(
  glyph: string | null | undefined,
  colour?: string | null,
  size = 15,
): HTMLSpanElement {
  const name = isIconGlyph(glyph) ? glyph.slice(iconGlyphPrefix.length) : '';
  const isIcon = Object.hasOwn(iconPaths, name);
  return buildElement(
    'span',
    {
      class: isIcon ? 'glyph is-icon' : 'glyph',
      style: isIcon ? { color: colour } : { fontSize: `${size}px` },
      'aria-hidden': 'true',
    },
    isIcon ? buildIcon(iconPaths[name as IconName], size) : glyph,
  );
}
