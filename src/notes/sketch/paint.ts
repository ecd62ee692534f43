import { buildElement } from '#foundation/ui/element.ts';
import type { Sketch, SketchStroke, SketchText } from '#plan/document/sketch-types.ts';
import {
  type Box,
  boxesMeet,
  measureTextBy,
  strokeBounds,
  textBoxBounds,
  textLineHeight,
} from '#plan/notes/sketch/bounds.ts';
import { sketchPageSize } from '#plan/notes/sketch/pages.ts';
import { decodeSketchPoints, type SketchPoint } from '#plan/notes/sketch/points.ts';
import { defaultInk } from '#plan/notes/sketch/record.ts';
import { sketchPictureImage } from './picture-images.ts';
import { type StrokeShape, strokeShape } from './stroke-shape.ts';

/** What a sketch is painted on. */
export type Surface = CanvasRenderingContext2D;

/** The colours of the paper. */
export const sketchPaperColors = { white: '#ffffff', cream: '#fbf6e9', dark: '#1e1f22' } as const;

/** How far apart ruled lines and dots lie. */
const rulingStep = 48;
const lightInk = '#f3f4f6';

/** The font of text boxes. */
export const sketchFont = "Inter, system-ui, -apple-system, 'Segoe UI', sans-serif";

let ruler: CanvasRenderingContext2D | null | undefined;
const rulerSize = 100;

measureTextBy((line) => {
  ruler ??= buildElement('canvas').getContext('2d');
  if (!ruler) return line.length;
  ruler.font = `${rulerSize}px ${sketchFont}`;
  return ruler.measureText(line).width / rulerSize;
});

type PaperOf = Sketch['paper'];

/** The colour that an ink shows on a paper: what is black on white is white on black. */
export function inkOnPaper(colour: string, paper: PaperOf): string {
  return paper === 'dark' && colour.toLowerCase() === defaultInk ? lightInk : colour;
}

/** The places of ruled lines and dots along a side, from `first` on. */
function steps(length: number, first = rulingStep): number[] {
  return Array.from(
    { length: Math.max(0, Math.ceil((length - first) / rulingStep)) },
    (_, i) => first + i * rulingStep,
  );
}

/** Paints the paper with what is printed on it, and where pages end. */
export function drawSketchPaper(
  surface: Surface,
  sketch: Sketch,
  lineScale: number,
  pageBreaks: boolean,
): void {
  const { w, h, bg, paper, dir } = sketch;
  const isDark = paper === 'dark';
  surface.save();
  surface.fillStyle = sketchPaperColors[paper ?? 'white'];
  surface.fillRect(0, 0, w, h);

  const printed = bg === 'lined' ? 'rgba(37,99,235,.20)' : 'rgba(0,0,0,.12)';
  surface.strokeStyle = surface.fillStyle = isDark ? 'rgba(255,255,255,.14)' : printed;
  surface.lineWidth = Math.max(lineScale, 1);
  surface.beginPath();
  if (bg === 'dots') {
    const r = Math.max(1.6, lineScale * 1.2);
    for (const y of steps(h)) for (const x of steps(w)) surface.rect(x - r, y - r, 2 * r, 2 * r);
    surface.fill();
  } else if (bg) {
    for (const y of steps(h, bg === 'lined' ? 2 * rulingStep : rulingStep)) {
      surface.moveTo(0, y);
      surface.lineTo(w, y);
    }
    for (const x of bg === 'grid' ? steps(w) : []) {
      surface.moveTo(x, 0);
      surface.lineTo(x, h);
    }
    surface.stroke();
  }

  if (pageBreaks) {
    const { pw, ph } = sketchPageSize(sketch);
    surface.strokeStyle = isDark ? 'rgba(255,255,255,.3)' : 'rgba(0,0,0,.25)';
    surface.lineWidth = lineScale;
    surface.setLineDash([10 * lineScale, 8 * lineScale]);
    surface.beginPath();
    for (let x = pw; dir === 'right' && x < w - 1; x += pw) {
      surface.moveTo(x, 0);
      surface.lineTo(x, h);
    }
    for (let y = ph; dir !== 'right' && y < h - 1; y += ph) {
      surface.moveTo(0, y);
      surface.lineTo(w, y);
    }
    surface.stroke();
  }
  surface.restore();
}

/** Paints a stroke in its ink. */
export function drawSketchStroke(
  surface: Surface,
  { t, c }: Pick<SketchStroke, 't' | 'c'>,
  { path, width }: StrokeShape,
  paper: PaperOf,
): void {
  const isDark = paper === 'dark';
  surface.fillStyle = surface.strokeStyle = inkOnPaper(c, paper);
  if (t === 'pencil') surface.globalAlpha = 0.8;
  if (t === 'hl') {
    surface.globalAlpha = isDark ? 0.5 : 0.35;
    surface.globalCompositeOperation = isDark ? 'screen' : 'multiply';
  }
  if (width === undefined) surface.fill(path);
  else {
    surface.lineWidth = width;
    surface.lineCap = t === 'marker' ? 'square' : 'round';
    surface.lineJoin = 'round';
    surface.stroke(path);
  }
  surface.globalAlpha = 1;
  surface.globalCompositeOperation = 'source-over';
}

/** Paints the pictures below or above the strokes; one that is not there yet is a grey box until it has loaded. */
export function drawSketchPictures(
  surface: Surface,
  { imgs = [] }: Pick<Sketch, 'imgs'>,
  front: boolean,
  onPictureLoaded: () => void,
): void {
  for (const { imageId, x, y, w, h, front: isFront = false } of imgs) {
    if (isFront !== front) continue;
    const image = sketchPictureImage(imageId, onPictureLoaded);
    surface.fillStyle = 'rgba(100,116,139,.15)';
    if (image) surface.drawImage(image, x, y, w, h);
    else surface.fillRect(x, y, w, h);
  }
}

/** Paints the words of a text box. */
export function drawSketchText(surface: Surface, { x, y, size, c, v }: SketchText, paper: PaperOf): void {
  surface.fillStyle = inkOnPaper(c, paper);
  surface.font = `${size}px ${sketchFont}`;
  surface.textBaseline = 'top';
  v.split('\n').forEach((line, index) => {
    surface.fillText(line, x, y + index * size * textLineHeight);
  });
}

/** What each stroke looks like and where it lies, worked out once while somebody keeps this. */
export class StrokeShapes {
  readonly #points = new WeakMap<SketchStroke, SketchPoint[]>();
  readonly #boxes = new WeakMap<SketchStroke, Box | undefined>();
  readonly #shapes = new WeakMap<SketchStroke, StrokeShape>();

  points(stroke: SketchStroke): readonly SketchPoint[] {
    return kept(this.#points, stroke, () => decodeSketchPoints(stroke.p));
  }

  box(stroke: SketchStroke): Box | undefined {
    return kept(this.#boxes, stroke, () => strokeBounds(stroke, this.points(stroke)));
  }

  shape(stroke: SketchStroke): StrokeShape {
    return kept(this.#shapes, stroke, () => strokeShape(stroke, this.points(stroke)));
  }
}

function kept<Value>(values: WeakMap<SketchStroke, Value>, stroke: SketchStroke, find: () => Value): Value {
  const known = values.get(stroke);
  if (known !== undefined) return known;
  const value = find();
  values.set(stroke, value);
  return value;
}

/** How a sketch is painted. */
export interface PaintOptions {
  /** How large a pixel of the surface is on the sketch. */
  lineScale: number;
  /** Shows where pages end. */
  pageBreaks?: boolean;
  /** Called when a picture that was missing has loaded: the sketch is to be painted again. */
  onPictureLoaded: () => void;
  /** The part of the sketch that shows; the rest need not be painted. */
  part?: Box | undefined;
  shapes?: StrokeShapes;
}

/**
 * Paints a sketch bit by bit: it stops after every stroke and tells how much that was, so that a large one can be
 * painted over several frames. The surface is to be in the measures of the sketch.
 */
export function* paintingOf(surface: Surface, sketch: Sketch, options: PaintOptions): Generator<number> {
  const { lineScale, pageBreaks = false, onPictureLoaded, part, shapes = new StrokeShapes() } = options;
  const { w, h, strokes, texts = [], paper } = sketch;
  const shows = (box: Box | undefined) => box !== undefined && (!part || boxesMeet(box, part));
  surface.save();
  drawSketchPaper(surface, sketch, lineScale, pageBreaks);
  surface.beginPath();
  surface.rect(0, 0, w, h);
  surface.clip();
  drawSketchPictures(surface, sketch, false, onPictureLoaded);
  for (const stroke of strokes) {
    const isInSight = shows(shapes.box(stroke));
    if (isInSight) drawSketchStroke(surface, stroke, shapes.shape(stroke), paper);
    yield isInSight ? stroke.p.length : 0;
  }
  drawSketchPictures(surface, sketch, true, onPictureLoaded);
  for (const text of texts) if (shows(textBoxBounds(text))) drawSketchText(surface, text, paper);
  surface.restore();
  if (!pageBreaks) return;
  surface.strokeStyle = 'rgba(0,0,0,.18)';
  surface.lineWidth = lineScale;
  surface.strokeRect(0, 0, w, h);
}

/** Paints a whole sketch at once. */
export function drawSketch(surface: Surface, sketch: Sketch, options: PaintOptions): void {
  for (const _ of paintingOf(surface, sketch, options)) {
    // Nothing waits for it.
  }
}
