import { showPlainToast } from '#foundation/ui/toasts.ts';
import { drawSketchStroke } from '#notes/sketch/paint.ts';
import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';
import { sketchPointsMax } from '#plan/notes/sketch/limits.ts';
import { distance, thinPoints } from '#plan/notes/sketch/paths.ts';
import { encodeSketchPoints, type SketchPoint, sketchPointCount } from '#plan/notes/sketch/points.ts';
import { recognizeShape } from '#plan/notes/sketch/shapes.ts';
import { strokeShape } from '#plan/notes/sketch/stroke-shape.ts';
import type { LiveLayer } from './live-layer.ts';
import type { SketchDesk } from './sketch-desk.ts';
import type { SketchGesture } from './sketch-gesture.ts';
import { inkOf, toolMemory } from './tool-memory.ts';

/** If the pen is held still for this time, in milliseconds and pixels, its stroke becomes a clean shape. */
const stillMs = 550;
const stillPixels = 4;
const fewestOfShape = 5;
/** A stroke with no more points than this was probably drawn by accident. */
const longestSlip = 3;

/** A stroke that is being drawn. */
export interface InkGesture extends SketchGesture {
  /** Ends the stroke because the pen has switched to erasing. It is kept unless it was very short. */
  cut(): void;
}

/** Whether a stroke never came onto the paper. Points beside it are recorded on its edge. */
const isBesidePaper = ({ w, h }: Sketch, points: readonly SketchPoint[]): boolean =>
  points.every(({ x, y }) => x === 0 || x === w || y === 0 || y === h);

/** Starts a stroke with the pen or the highlighter. Undefined if the sketch is full. */
export function beginInk(desk: SketchDesk, live: LiveLayer, first: SketchPoint): InkGesture | undefined {
  const room = sketchPointsMax - sketchPointCount(desk.sketch);
  if (room <= 0) {
    showPlainToast('This sketch is full. Start another with + Sketch.');
    return undefined;
  }
  const tool = desk.tool === 'hl' || desk.tool === 'pen' ? desk.tool : toolMemory.inkTool;
  const look: Omit<SketchStroke, 'p'> = {
    t: tool === 'hl' ? 'hl' : toolMemory.penStyle,
    c: inkOf(tool),
    s: toolMemory.sizes[tool],
  };
  let points = [first];
  let isShape = false;
  let frame = 0;
  let still: { at: SketchPoint; timer: ReturnType<typeof setTimeout> } | undefined;

  const paint = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      const stroke = { ...look, p: '' };
      live.paint((surface) =>
        drawSketchStroke(surface, stroke, strokeShape(stroke, points), desk.sketch.paper),
      );
    });
  };
  const snap = () => {
    const shape = points.length >= fewestOfShape ? recognizeShape(points) : undefined;
    if (!shape) return;
    isShape = true;
    const hasCorners = shape.shape === 'triangle' || shape.shape === 'rectangle';
    points = hasCorners ? shape.pts.flatMap((corner) => [corner, corner]) : [...thinPoints(shape.pts)];
    paint();
  };
  const watch = (point: SketchPoint) => {
    if (still && distance(still.at, point) * desk.view.zoom < stillPixels) return;
    clearTimeout(still?.timer);
    still = { at: point, timer: setTimeout(snap, stillMs) };
  };
  const leave = () => {
    clearTimeout(still?.timer);
    cancelAnimationFrame(frame);
    live.clear();
    desk.sheet.live.style.mixBlendMode = '';
  };
  const keep = () => {
    leave();
    if (isBesidePaper(desk.sketch, points)) return;
    const kept = (isShape ? points : thinPoints(points)).slice(0, room);
    desk.step();
    desk.put({ strokes: [...desk.sketch.strokes, { ...look, p: encodeSketchPoints(kept) }] });
    desk.growTo({ x: Math.max(0, ...kept.map(({ x }) => x)), y: Math.max(0, ...kept.map(({ y }) => y)) });
    desk.toolsChanged();
  };

  // The highlighter is transparent while drawing, too.
  if (tool === 'hl')
    desk.sheet.live.style.mixBlendMode = desk.sketch.paper === 'dark' ? 'screen' : 'multiply';
  watch(first);
  paint();
  return {
    move(more) {
      if (isShape) return;
      points.push(...more);
      const last = more.at(-1);
      if (last) watch(last);
      paint();
    },
    end: keep,
    abandon: leave,
    cut: () => (points.length > longestSlip ? keep() : leave()),
  };
}
