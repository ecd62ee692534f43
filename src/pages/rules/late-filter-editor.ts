import { drawnLate } from '#foundation/ui/late.ts';

/** Draws the editor of a filter, whose code isn't needed at the start. */
export const lateLensEditor = drawnLate(async () => (await import('./filter-editor.ts')).renderLensEditor);
