/** How strong and light a colour is compared with the theme's normal strength. */
export type HueShade = 'dark' | 'same' | 'light' | 'muted';

const saturation = 'var(--pillar-sat)';
const lightness = 'var(--pillar-light)';

const shadeParts: Readonly<Record<HueShade, string>> = {
  same: `${saturation} ${lightness}`,
  dark: `${saturation} calc(${lightness} - 16%)`,
  light: `${saturation} calc(${lightness} + 16%)`,
  muted: `calc(${saturation} * 0.35) ${lightness}`,
};

/**
 * Turns a stored hue into a finite number. Text from outside must not get into a style, where it could load another
 * address.
 */
export function hueNumber(hue: unknown): number {
  return typeof hue === 'number' && Number.isFinite(hue) ? hue : 0;
}

/** A CSS colour with this hue. `tone` is its saturation and lightness. */
export function hueTone(hue: number, tone: string): string {
  return `hsl(${hueNumber(hue)} ${tone})`;
}

/** The colour of a hue in a shade. The theme sets saturation and lightness. */
export function hueShade(hue: number, shade: HueShade = 'same'): string {
  return hueTone(hue, shadeParts[shade] ?? shadeParts.same);
}

/** The colour of a hue. */
export function hueColor(hue: number): string {
  return hueShade(hue);
}
