/** How many points the strokes of a sketch have together at most. */
export const sketchPointsMax = 14_000;

/** How many pictures lie on a sketch at most. */
export const sketchPicturesMax = 12;

/** How many text boxes a sketch has at most. */
export const sketchTextsMax = 60;

/** How many pages a sketch has at most. */
export const sketchPagesMax = 10;

/** Text sizes, stroke sizes and the sides of pictures that a sketch may have. */
export const sketchTextSizes = { least: 12, most: 200 };
export const strokeSizes = { least: 1, most: 80 };
export const pictureSides = { least: 4, most: 40_000 };

/** How long the words of one text box are at most. */
export const textLengthMax = 2000;

/** A number, brought between the least and the most that is allowed. */
export function within({ least, most }: { least: number; most: number }, value: number): number {
  return Math.min(most, Math.max(least, value));
}
