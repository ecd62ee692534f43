/** How strongly a hue is painted beside the theme's own strength. */
export type HueShade = 'dark' | 'same' | 'light' | 'muted';

const saturation = 'var(--pillar-sat)';
const lightness = 'var(--pillar-light)';

const shadeParts: Readonly<Record<HueShade, string>> = {
  same: `${saturation} ${lightness}`,
  dark: `${saturation} calc(${lightness} - 16%)`,
  light: `${saturation} calc(${lightness} + 16%)`,
  muted: `calc(${saturation} * 0.35) ${lightness}`,
};

/** A stored hue as a number, whatever was stored: a text in a style could lead the page to another address. */
export function hueNumber(hue: unknown): number {
  return typeof hue === 'number' && Number.isFinite(hue) ? hue : 0;
}

/** The colour of a hue as strong and light as asked, in every theme. */
export function hueTone(hue: number, tone: string): string {
  return `hsl(${hueNumber(hue)} ${tone})`;
}

/** The colour of a hue in a shade; how strong and light it is comes from the theme. */
export function hueShade(hue: number, shade: HueShade = 'same'): string {
  return hueTone(hue, shadeParts[shade] ?? shadeParts.same);
}

/** The colour of a hue. */
export function hueColor(hue: number): string {
  return hueShade(hue);
}
