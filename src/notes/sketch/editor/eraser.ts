import { boxHolds, widened } from '#plan/notes/sketch/bounds.ts';
import { eraseFromStroke, strokeHit } from '#plan/notes/sketch/erasing.ts';
import { resamplePoints } from '#plan/notes/sketch/paths.ts';
import type { SketchPoint } from '#plan/notes/sketch/points.ts';
import type { SketchDesk } from './sketch-desk.ts';
import type { SketchGesture } from './sketch-gesture.ts';
import { toolMemory } from './tool-memory.ts';

/**
 * Starts erasing, either whole strokes or only the touched parts. Everything until the pointer is lifted is one step to
 * undo.
 */
export function beginErasing(desk: SketchDesk, first: SketchPoint): SketchGesture {
  let last = first;
  let hasErased = false;

  const eraseAt = ({ x, y }: SketchPoint) => {
    const { view, shapes, sketch } = desk;
    // The eraser has the same size on the screen at any zoom.
    const radius = (toolMemory.sizes.erase * view.fit) / view.zoom;
    let isTouched = false;
    const strokes = sketch.strokes.flatMap((stroke) => {
      const box = shapes.box(stroke);
      if (!box || !boxHolds(widened(box, radius), { x, y })) return stroke;
      const points = shapes.points(stroke);
      const left = toolMemory.erasesParts
        ? eraseFromStroke(stroke, x, y, radius, points)
        : strokeHit(stroke, x, y, radius, points) && [];
      if (left) isTouched = true;
      return left || stroke;
    });
    if (!isTouched) return;
    if (!hasErased) desk.step();
    hasErased = true;
    desk.put({ strokes });
  };

  eraseAt(first);
  const end = () => desk.toolsChanged();
  return {
    move(points) {
      for (const point of points) {
        // A fast movement leaves gaps between the reported points.
        const gap = Math.max(1, (toolMemory.sizes.erase * desk.view.fit) / desk.view.zoom);
        for (const each of resamplePoints([last, point], gap).slice(1)) eraseAt(each);
        last = point;
      }
    },
    end,
    abandon: end,
  };
}
