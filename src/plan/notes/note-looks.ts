import type { DisplayOption } from '#plan/pages/display-options.ts';

/** The colours that a note can have. */
export const noteColors: readonly DisplayOption[] = [
  { id: 'yellow', label: 'Yellow' },
  { id: 'orange', label: 'Orange' },
  { id: 'pink', label: 'Pink' },
  { id: 'purple', label: 'Purple' },
  { id: 'blue', label: 'Blue' },
  { id: 'green', label: 'Green' },
  { id: 'grey', label: 'Gray' },
];

/** The paper of a text box or note page; the first is the default. */
export const textPaperStyles: readonly DisplayOption[] = [
  { id: 'plain', label: 'Plain — no box' },
  { id: 'white', label: 'White page' },
  { id: 'lined', label: 'White, lined' },
  { id: 'yellow', label: 'Yellow legal pad' },
];

/** The sizes of text, in pixels; the default is "medium". */
export const textSizes: readonly (DisplayOption & { pixels: number })[] = [
  { id: 'small', label: 'Small', pixels: 14 },
  { id: 'medium', label: 'Medium', pixels: 16 },
  { id: 'large', label: 'Large', pixels: 19 },
  { id: 'huge', label: 'Extra large', pixels: 23 },
];

/** The heights of a text box in lines: 0 grows with the text, −1 is a strip one task high. The first is the default. */
export const textHeights: readonly (DisplayOption & { lines: number })[] = [
  { id: '0', label: 'Auto', lines: 0 },
  { id: 'task', label: 'Super small (one task)', lines: -1 },
  { id: '4', label: 'Small (4 lines)', lines: 4 },
  { id: '8', label: 'Medium (8 lines)', lines: 8 },
  { id: '15', label: 'Large (15 lines)', lines: 15 },
  { id: '25', label: 'Extra large (25 lines)', lines: 25 },
];

/** The fonts of text; the first is the default. */
export const textFonts: readonly DisplayOption[] = [
  { id: 'app', label: 'The app’s font' },
  { id: 'serif', label: 'Serif' },
  { id: 'hand', label: 'Handwriting' },
  { id: 'mono', label: 'Typewriter' },
];
