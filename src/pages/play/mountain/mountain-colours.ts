import type { PlayPalette } from '#pages/play/play-colours.ts';

/** The colours of a mountain. */
export interface MountainColours {
  ridges: readonly [left: string, right: string];
  face: string;
  shadedFace: string;
  snow: string;
  /** The bright line along the ridges, which separates them from the sky. */
  crest: string;
  /** Semi-transparent colours that brighten and darken parts of the rock. */
  light: string;
  shade: string;
  /** The colour of the haze between the mountain and the ridges behind it, as "red,green,blue". */
  haze: string;
  meadow: string;
  trees: string;
  /** The path, the camps ahead, and the flag until the summit is reached. */
  path: string;
  /** The lines of the climber, and the pole of the flag. */
  figure: string;
  head: string;
  /** The climber's backpack, the camps that were reached, and the flag once the summit is reached. */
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
    crest: 'rgba(255,255,255,.7)',
    light: 'rgba(255,255,255,.12)',
    shade: 'rgba(36,58,104,.08)',
    haze: '246,249,255',
    meadow: '#5f7699',
    trees: '#4c6285',
    path: 'rgba(255,255,255,.9)',
    figure: '#0f1b2d',
    head: '#ffffff',
    warm: '#e0632f',
    label: '#24324a',
    pill: 'rgba(255,255,255,.9)',
  },
  blue: {
    ridges: ['#4f7ee6', '#3566d4'],
    face: '#1a3f9a',
    shadedFace: '#14337f',
    snow: '#eef3ff',
    crest: 'rgba(255,255,255,.32)',
    light: 'rgba(255,255,255,.07)',
    shade: 'rgba(6,16,64,.16)',
    haze: '74,124,226',
    meadow: '#0f2b73',
    trees: '#0b2160',
    path: 'rgba(255,255,255,.75)',
    figure: '#ffffff',
    head: '#1a3f9a',
    warm: '#ffb547',
    label: '#ffffff',
    pill: 'rgba(10,28,70,.82)',
  },
  dark: {
    ridges: ['#18243f', '#1d2b4b'],
    face: '#24345a',
    shadedFace: '#1b2846',
    snow: '#cfdcf5',
    crest: 'rgba(201,215,255,.2)',
    light: 'rgba(201,215,255,.05)',
    shade: 'rgba(0,0,12,.14)',
    haze: '38,56,100',
    meadow: '#121c36',
    trees: '#0c142a',
    path: 'rgba(201,215,255,.6)',
    figure: '#e6eeff',
    head: '#24345a',
    warm: '#ffcf70',
    label: '#dfe7fb',
    pill: 'rgba(6,12,29,.82)',
  },
};
