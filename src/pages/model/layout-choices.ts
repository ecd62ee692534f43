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
