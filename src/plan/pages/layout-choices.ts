/** The widths that a page can have. */
export const layoutWidthChoices = [
  { id: 'reading', label: 'Reading column', blurb: 'Narrow and centered.' },
  { id: 'fit', label: 'Full width', blurb: 'Columns shrink to fit the window.' },
  {
    id: 'wide',
    label: 'Full width, scroll sideways',
    blurb: 'Columns keep their width and the page scrolls sideways.',
  },
] as const;

/** The heights that a page can have. */
export const layoutHeightChoices = [
  { id: 'page', label: 'Page scrolls', blurb: 'Blocks are as tall as what is in them.' },
  {
    id: 'screen',
    label: 'Fit the screen',
    blurb: 'Everything fits the window; long blocks scroll inside.',
  },
] as const;

/** The screens that a row or a block can show on. */
export const showChoices = [
  { id: 'both', label: 'Desktop & phone' },
  { id: 'desktop', label: 'Desktop only' },
  { id: 'phone', label: 'Phone only' },
] as const;

/** The heights offered for rows and blocks, in pixels; 0 is as tall as the contents. */
export const heightPresets = [
  { label: 'Auto', pixels: 0 },
  { label: 'Super small', pixels: 110 },
  { label: 'Small', pixels: 180 },
  { label: 'Medium', pixels: 300 },
  { label: 'Large', pixels: 460 },
] as const;

/** What a height is called. */
export function heightText(pixels: number): string {
  return heightPresets.find((preset) => preset.pixels === pixels)?.label ?? `${pixels}px`;
}

// The heights to which a dragged row snaps.
const rowStops = [110, 180, 300, 460, 600, 760, 920] as const;

/**
 * The height to which a row snaps that was dragged to a number of pixels. Of two that are equally near, it is the
 * smaller.
 */
export function nearestRowStop(pixels: number): number {
  return rowStops.reduce((best, stop) => (Math.abs(stop - pixels) < Math.abs(best - pixels) ? stop : best));
}
