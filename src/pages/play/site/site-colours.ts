import type { PlayPalette } from '#pages/play/play-colours.ts';

/** The colours of a building site. */
export interface SiteColours {
  /** The colour of the crane, the ground and the dust. */
  readonly line: string;
  readonly label: string;
  /** Painted behind each brick, so that the lines of the sky don't show through. */
  readonly backing: string;
  readonly overdue: string;
  readonly overdueFill: string;
  /** The supports of the belt and its frame. */
  readonly beltFrame: string;
  readonly belt: string;
  readonly beltTicks: string;
  readonly pastFill: string;
  readonly pastEdge: string;
}

export const siteColours: Readonly<Record<PlayPalette, SiteColours>> = {
  light: {
    line: '#3369e0',
    label: '#41598f',
    backing: 'rgba(248,250,255,.8)',
    overdue: '#c2611f',
    overdueFill: 'rgba(194,97,31,.16)',
    beltFrame: '#8f9bb0',
    belt: '#5d6878',
    beltTicks: 'rgba(255,255,255,.55)',
    pastFill: 'rgba(255,255,255,.55)',
    pastEdge: 'rgba(31,79,191,.25)',
  },
  blue: {
    line: 'rgba(255,255,255,.92)',
    label: '#cfe0ff',
    backing: 'rgba(32,72,170,.55)',
    overdue: '#e0884a',
    overdueFill: 'rgba(224,136,74,.22)',
    beltFrame: 'rgba(255,255,255,.55)',
    belt: 'rgba(255,255,255,.75)',
    beltTicks: 'rgba(0,0,0,.35)',
    pastFill: 'rgba(0,0,0,.18)',
    pastEdge: 'rgba(255,255,255,.2)',
  },
  dark: {
    line: '#7fd4ff',
    label: '#8fc9e6',
    backing: 'rgba(16,27,54,.8)',
    overdue: '#e0884a',
    overdueFill: 'rgba(224,136,74,.22)',
    beltFrame: '#6f7c90',
    belt: '#9aa6b8',
    beltTicks: 'rgba(0,0,0,.35)',
    pastFill: 'rgba(0,0,0,.18)',
    pastEdge: 'rgba(255,255,255,.2)',
  },
};
