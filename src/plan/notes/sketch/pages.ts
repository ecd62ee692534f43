import type { PageShape, Sketch } from '#plan/document/sketch-types.ts';
import { sketchExtent } from './bounds.ts';
import { sketchPagesMax, within } from './limits.ts';

/** The size of a page. */
export interface PageSize {
  pw: number;
  ph: number;
}

/** The way in which pages follow each other. */
export type PageDirection = 'down' | 'right';

/** The sizes of pages that do not fill the screen. */
export const sketchPageSizes: Readonly<Record<Exclude<PageShape, 'f'>, PageSize>> = {
  p: { pw: 1200, ph: 1600 },
  l: { pw: 1600, ph: 1200 },
};

/** Drawing in this last part of the last page adds another page. */
const growZone = 0.2;

/** The shape of a sketch's pages. */
export function sketchOrientation({ o, w, h }: Pick<Sketch, 'o' | 'w' | 'h'>): PageShape {
  return o ?? (w > h ? 'l' : 'p');
}

/** The way in which a sketch's pages follow each other. */
export function sketchDirection({ dir }: Pick<Sketch, 'dir'>): PageDirection {
  return dir ?? 'down';
}

/** The size of a sketch's pages. For sketches from before pages had sizes, it follows from their shape. */
export function sketchPageSize(sketch: Omit<Sketch, 'strokes'>): PageSize {
  const { w, h, pw, ph, dir } = sketch;
  if (pw && ph) return { pw, ph };
  const shape = sketchOrientation(sketch);
  if (shape === 'f') return { pw: w, ph: h };
  if (dir === 'right') return sketchPageSizes[shape];
  return { pw: w, ph: Math.round(shape === 'l' ? (w * 3) / 4 : (w * 4) / 3) };
}

/** How many pages a sketch has. */
export function sketchPageCount(sketch: Omit<Sketch, 'strokes'>): number {
  const { pw, ph } = sketchPageSize(sketch);
  return Math.max(1, Math.round(sketch.dir === 'right' ? sketch.w / pw : sketch.h / ph));
}

/** The right edge of the page on which a position lies. */
export function pageEdge(sketch: Omit<Sketch, 'strokes'>, x: number): number {
  const { pw } = sketchPageSize(sketch);
  return Math.min(sketch.w, (Math.floor(x / pw) + 1) * pw);
}

/** The size of a page that has the proportions of the stage it is drawn on. */
export function fillPageSize(stageWidth: number, stageHeight: number, leastWidth = 0): PageSize {
  const usual = stageWidth >= stageHeight ? sketchPageSizes.l.pw : sketchPageSizes.p.pw;
  const pw = Math.min(4000, Math.max(usual, Math.ceil(leastWidth)));
  const ph = (pw * Math.max(1, stageHeight)) / Math.max(1, stageWidth);
  return { pw, ph: Math.round(within({ least: 300, most: 4000 }, ph)) };
}

/** The sketch enlarged to whole pages, with all fields about its pages filled in. */
export function snapSketchToPages(sketch: Sketch): Sketch {
  const { pw, ph } = sketchPageSize(sketch);
  // Less than a hundredth of a page too much does not count as another page.
  const snap = (length: number, page: number) =>
    Math.min(sketchPagesMax, Math.max(1, Math.ceil(length / page - 0.01))) * page;
  const size = sketch.dir === 'right' ? { w: snap(sketch.w, pw), h: ph } : { w: pw, h: snap(sketch.h, ph) };
  return { ...sketch, ...size, o: sketchOrientation(sketch), pw, ph };
}

/** The size that a sketch grows to when something reaches as far as this point. */
export function growSketchToFit(
  sketch: Omit<Sketch, 'strokes'>,
  x: number,
  y: number,
): Pick<Sketch, 'w' | 'h'> {
  const { pw, ph } = sketchPageSize(sketch);
  const grown = (length: number, page: number, reach: number) => {
    let size = length;
    while (reach > size - page * growZone && size + page <= page * sketchPagesMax) size += page;
    return size;
  };
  return sketch.dir === 'right'
    ? { w: grown(sketch.w, pw, x), h: sketch.h }
    : { w: sketch.w, h: grown(sketch.h, ph, y) };
}

/** The sketch with one more page, or undefined if it has the most pages already. */
export function addSketchPage(sketch: Sketch): Sketch | undefined {
  if (sketchPageCount(sketch) >= sketchPagesMax) return undefined;
  const { pw, ph } = sketchPageSize(sketch);
  return sketch.dir === 'right' ? { ...sketch, w: sketch.w + pw } : { ...sketch, h: sketch.h + ph };
}

const pagesFor = (reach: number, page: number) => Math.max(page, Math.ceil(reach / page) * page);

/** The sketch without the empty pages at its end. */
export function trimSketchPages(sketch: Sketch): Sketch {
  const { pw, ph } = sketchPageSize(sketch);
  const { x, y } = sketchExtent(sketch);
  return sketch.dir === 'right'
    ? { ...sketch, w: Math.min(sketch.w, pagesFor(x, pw)) }
    : { ...sketch, h: Math.min(sketch.h, pagesFor(y, ph)) };
}

/** The size of a sketch on pages of this size, or undefined if what is drawn does not fit on them. */
export function fitSketchToPages(
  sketch: Sketch,
  { pw, ph }: PageSize,
  direction: PageDirection,
): Pick<Sketch, 'w' | 'h'> | undefined {
  const { x, y } = sketchExtent(sketch);
  if (direction === 'right') {
    return y > ph || x > sketchPagesMax * pw ? undefined : { w: pagesFor(x, pw), h: ph };
  }
  return x > pw || y > sketchPagesMax * ph ? undefined : { w: pw, h: pagesFor(y, ph) };
}

/**
 * The sketch on pages of another shape, or undefined if what is drawn does not fit on them. Pages that fill the screen
 * always take the size in `fillSize`, even if they filled it before.
 */
export function changeSketchOrientation(
  sketch: Sketch,
  shape: PageShape,
  fillSize?: PageSize,
): Sketch | undefined {
  if (shape !== 'f' && shape === sketchOrientation(sketch)) return sketch;
  const page = shape === 'f' ? fillSize : sketchPageSizes[shape];
  const size = page && fitSketchToPages(sketch, page, sketchDirection(sketch));
  return size && { ...sketch, ...size, ...page, o: shape };
}

/** The sketch with its pages in another direction, or undefined if what is drawn does not fit then. */
export function changeSketchDirection(sketch: Sketch, direction: PageDirection): Sketch | undefined {
  if (direction === sketchDirection(sketch)) return sketch;
  const page = sketchPageSize(sketch);
  const size = fitSketchToPages(sketch, page, direction);
  if (!size) return undefined;
  const { dir: _, ...rest } = sketch;
  return { ...rest, ...size, ...page, ...(direction === 'right' && { dir: direction }) };
}
