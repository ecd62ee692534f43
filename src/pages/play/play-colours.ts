import { hueNumber } from '#foundation/hue-colours.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { themeOnPage } from '#shell/themes.ts';

/** The colour schemes of the play scenes. */
export type PlayPalette = 'light' | 'blue' | 'dark';

const tones: Readonly<Record<PlayPalette, string>> = {
  light: '62% 42%',
  blue: '90% 88%',
  dark: '80% 76%',
};

/** The palette of a play block: the one from its settings, or else the one that matches the theme. */
export function playTheme(block: Pick<Block, 'config'>): PlayPalette {
  const { theme } = block.config;
  if (theme === 'light' || theme === 'blue' || theme === 'dark') return theme;
  return themeOnPage().dark ? 'dark' : 'light';
}

/** The colour for a hue in a palette. */
export function playHueColor(palette: PlayPalette, hue: number, alpha = 1): string {
  return `hsla(${hueNumber(hue)} ${tones[palette]} / ${alpha})`;
}
