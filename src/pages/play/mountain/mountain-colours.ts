import type { PlayPalette } from '#pages/play/palette.ts';

/** What a mountain is painted with. */
export interface MountainColours {
  ridges: readonly [left: string, right: string];
  face: string;
  shadedFace: string;
  snow: string;
  /** The way up, camps that are still ahead, and the flag until the summit is reached. */
  path: string;
  /** The climber's lines, and the pole of the flag. */
  figure: string;
  head: string;
  /** The climber's pack, camps that are reached, and the flag once the summit is. */
  warm: string;
  label: string;
  pill: string;
}

export const mountainColours: Readonly<Record<PlayPalette, MountainColours>> = {
  light: {
    ridges: ['#c3d4ec', '#aec3e2'],
    face: '#8399bb',
    shadedFace: '#6d83a6',
    snow: '#ffffff',
    path: 'rgba(255,255,255,.9)',
    figure: '#0f1b2d',
    head: '#ffffff',
    warm: '#e0632f',
    label: '#24324a',
    pill: 'rgba(255,255,255,.85)',
  },
  blue: {
    ridges: ['#4f7ee6', '#3566d4'],
    face: '#1a3f9a',
    shadedFace: '#14337f',
    snow: '#eef3ff',
    path: 'rgba(255,255,255,.75)',
    figure: '#ffffff',
    head: '#1a3f9a',
    warm: '#ffb547',
    label: '#ffffff',
    pill: 'rgba(10,28,70,.55)',
  },
  dark: {
    ridges: ['#18243f', '#1d2b4b'],
    face: '#24345a',
    shadedFace: '#1b2846',
    snow: '#cfdcf5',
    path: 'rgba(201,215,255,.6)',
    figure: '#e6eeff',
    head: '#24345a',
    warm: '#ffcf70',
    label: '#dfe7fb',
    pill: 'rgba(6,12,29,.6)',
  },
};
