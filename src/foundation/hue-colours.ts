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

/** The colour of a hue in a shade; how strong and light it is comes from the theme. */
export function hueShade(hue: number, shade: HueShade = 'same'): string {
  return `hsl(${hue} ${shadeParts[shade] ?? shadeParts.same})`;
}

/** The colour of a hue. */
export function hueColor(hue: number): string {
  return hueShade(hue);
}
