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
import { defaultInk } from '#plan/notes/sketch/sketches.ts';
import { type StrokeShape, strokeShape } from '#plan/notes/sketch/stroke-shape.ts';
import { sketchPictureImage } from './picture-images.ts';

/** The canvas context that a sketch is painted on. */
export type Surface = CanvasRenderingContext2D;

/** The colours of the paper. */
export const sketchPaperColors = { white: '#ffffff', cream: '#fbf6e9', dark: '#1e1f22' } as const;

/** The distance between ruled lines or dots, in units of the sketch. */
const rulingStep = 48;
const lightInk = '#f3f4f6';

/** The font of text boxes. */
export const sketchFont = "Inter, system-ui, -apple-system, 'Segoe UI', sans-serif";

/** Sets the font of text boxes. Its letters have the same proportions at every size, so text fits at every zoom. */
function setSketchFont(surface: Surface, size: number): void {
  surface.font = `${size}px ${sketchFont}`;
  surface.textRendering = 'geometricPrecision';
}

let ruler: Surface | null | undefined;
const rulerSize = 100;

measureTextBy((line) => {
  ruler ??= buildElement('canvas').getContext('2d');
  if (!ruler) return line.length;
  setSketchFont(ruler, rulerSize);
  return ruler.measureText(line).width / rulerSize;
});

type PaperOf = Sketch['paper'];

/** The colour of an ink on a certain paper. On dark paper, black ink is shown light. */
export function inkOnPaper(colour: string, paper: PaperOf): string {
  return paper === 'dark' && colour.toLowerCase() === defaultInk ? lightInk : colour;
}

/** The positions of ruled lines or dots along a side. */
function steps(length: number, first = rulingStep): number[] {
  return Array.from(
    { length: Math.max(0, Math.ceil((length - first) / rulingStep)) },
    (_, i) => first + i * rulingStep,
  );
}

/** Paints the paper with its lines or dots, and the page breaks. */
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

/** Paints a stroke. */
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

/** Paints the pictures below or above the strokes. A picture that isn't loaded yet is a grey box. */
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

/** Paints a text box. */
export function drawSketchText(surface: Surface, { x, y, size, c, v }: SketchText, paper: PaperOf): void {
  surface.fillStyle = inkOnPaper(c, paper);
  setSketchFont(surface, size);
  surface.textBaseline = 'top';
  v.split('\n').forEach((line, index) => {
    surface.fillText(line, x, y + index * size * textLineHeight);
  });
}

/** Caches the shape and the bounding box of each stroke. */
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

export interface PaintOptions {
  /** The size of a pixel in units of the sketch. */
  lineScale: number;
  /** Whether to show where pages end. */
  pageBreaks?: boolean;
  /** Called when a missing picture has loaded, so that the sketch can be repainted. */
  onPictureLoaded: () => void;
  /** The visible area. Strokes outside it are skipped. */
  part?: Box | undefined;
  shapes?: StrokeShapes;
}

/**
 * Paints a sketch step by step. After each stroke it yields how much was painted, so that a large sketch can be painted
 * over several frames. The context must use the coordinates of the sketch.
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
    // The loop only runs the generator to its end.
  }
}
