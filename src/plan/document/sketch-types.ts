import type { IsoTime } from '#foundation/basic-types.ts';

/** What a stroke was drawn with. */
export type StrokeTool = 'pen' | 'hl' | 'pencil' | 'fountain' | 'marker';

/** A line drawn in one go. Strokes are replaced, never changed. */
export interface SketchStroke {
  /** "hl" is the highlighter. */
  t: StrokeTool;
  /** The colour, as "#rrggbb". */
  c: string;
  /** How wide it is at full pressure, from 1 to 80. */
  s: number;
  /** Its points, as `encodeSketchPoints` writes them. */
  p: string;
}

/** A picture that lies on a sketch, stretched into its box. */
export interface SketchPicture {
  id: string;
  /** The picture in the image store. */
  imageId: string;
  x: number;
  y: number;
  w: number;
  h: number;
  /** Lies above the strokes, not below. */
  front?: true;
}

/** Words on a sketch; `x` and `y` are the top left corner of the first line. */
export interface SketchText {
  id: string;
  x: number;
  y: number;
  /** The size of the letters. */
  size: number;
  c: string;
  /** The words, with their line breaks. */
  v: string;
}

/** The shape of a page: portrait, landscape, or that of the screen it was made on. */
export type PageShape = 'p' | 'l' | 'f';

/** What is printed on the paper. */
export type Ruling = 'blank' | 'lined' | 'grid' | 'dots';

/** The colour of the paper. */
export type Paper = 'white' | 'cream' | 'dark';

/**
 * A drawing: a strip of equal pages that runs down or to the right. Positions and sizes are in pixels at 100 % zoom,
 * from the top left corner. Fields that have their default value are left out.
 */
export interface Sketch {
  id: string;
  w: number;
  h: number;
  /** Later ones lie on top. */
  strokes: readonly SketchStroke[];
  updatedAt: IsoTime;
  o?: PageShape;
  /** The size of a page. Drawings made before there were page sizes have none. */
  pw?: number;
  ph?: number;
  /** Where the next page lies, if not below. */
  dir?: 'right';
  imgs?: readonly SketchPicture[];
  texts?: readonly SketchText[];
  bg?: Exclude<Ruling, 'blank'>;
  paper?: Exclude<Paper, 'white'>;
}

/** A drawing as the plan stores it. One written by a newer version may not be readable here. */
export type StoredSketch = Pick<Sketch, 'id'>;
