import { buildElement } from './element.ts';
import { buildIcon, type IconName, iconPaths } from './icons.ts';

/** The prefix of glyphs that are icons of the application. */
const iconGlyphPrefix = 'i:';

/** Whether a glyph is an icon of the application, not an emoji. */
export function isIconGlyph(glyph: unknown): glyph is string {
  return typeof glyph === 'string' && glyph.startsWith(iconGlyphPrefix);
}

/** A name with its emoji, for menus, which only show text. Icons of the application are left out. */
export function nameWithEmoji(glyph: string | null | undefined, name: string): string {
  return glyph && !isIconGlyph(glyph) ? `${glyph} ${name}` : name;
}

/** Draws the glyph beside a name: an icon in the given colour, or an emoji as it is. */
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
