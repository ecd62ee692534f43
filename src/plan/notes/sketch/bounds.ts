import type { Sketch, SketchStroke, SketchText } from '#plan/document/sketch-types.ts';
import { decodeSketchPoints, type SketchPoint } from './points.ts';

/** A box on a sketch. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The distance between lines of text, as a multiple of the text size. */
export const textLineHeight = 1.3;
const letterWidth = 0.56;

/**
 * The width of a line as a multiple of the text size. This is an estimate until `measureTextBy` sets a real
 * measurement.
 */
let widthOfLine = (line: string): number => line.length * letterWidth;

/** Sets the function that measures lines of text. It comes from code that draws text and so knows the font. */
export function measureTextBy(widthOf: (line: string) => number): void {
  widthOfLine = widthOf;
}

/** The smallest box around others, or undefined if there are none. */
export function boxAround(boxes: Iterable<Box>): Box | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, w, h } of boxes) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + w);
    bottom = Math.max(bottom, y + h);
  }
  return left <= right ? { x: left, y: top, w: right - left, h: bottom - top } : undefined;
}

/** A box with some more room on every side. */
export function widened({ x, y, w, h }: Box, by: number): Box {
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by };
}

/** Whether two boxes overlap or touch. */
export function boxesMeet(one: Box, other: Box): boolean {
  return (
    one.x <= other.x + other.w &&
    other.x <= one.x + one.w &&
    one.y <= other.y + other.h &&
    other.y <= one.y + one.h
  );
}

/** Whether a point lies in a box or on its edge. */
export function boxHolds({ x, y, w, h }: Box, point: { x: number; y: number }): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h;
}

/** The box that a text covers. */
export function textBoxBounds({ x, y, size, v }: Pick<SketchText, 'x' | 'y' | 'size' | 'v'>): Box {
  const lines = v.split('\n');
  const longest = Math.max(1, ...lines.map(widthOfLine));
  return { x, y, w: longest * size, h: lines.length * size * textLineHeight };
}

/** A text with line breaks where its lines would be wider than `width`. Only words wider than that are split. */
export function wrapText({ size, v }: Pick<SketchText, 'size' | 'v'>, width: number): string {
  const wrapLine = (line: string): string => {
    let end = 0;
    for (const letter of line) {
      const next = end + letter.length;
      if (end > 0 && widthOfLine(line.slice(0, next).trimEnd()) * size > width) break;
      end = next;
    }
    if (end === line.length) return line;
    const space = line.lastIndexOf(' ', end);
    const [cut, from] = space > 0 ? [space, space + 1] : [end, end];
    return `${line.slice(0, cut)}\n${wrapLine(line.slice(from))}`;
  };
  return v.split('\n').map(wrapLine).join('\n');
}

/** The box around a stroke, including its width; undefined for a stroke without points. */
export function strokeBounds(
  stroke: SketchStroke,
  points: readonly SketchPoint[] = decodeSketchPoints(stroke.p),
): Box | undefined {
  const around = boxAround(points.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  return around && widened(around, stroke.s / 2);
}

/** How far what is drawn reaches to the right and down. */
export function sketchExtent({
  strokes,
  imgs = [],
  texts = [],
}: Pick<Sketch, 'strokes' | 'imgs' | 'texts'>): {
  x: number;
  y: number;
} {
  const origin: Box = { x: 0, y: 0, w: 0, h: 0 };
  const boxes = strokes.map((stroke) => strokeBounds(stroke) ?? origin);
  let extent = { x: 0, y: 0 };
  for (const { x, y, w, h } of [...boxes, ...imgs, ...texts.map(textBoxBounds)]) {
    extent = { x: Math.max(extent.x, x + w), y: Math.max(extent.y, y + h) };
  }
  return extent;
}
