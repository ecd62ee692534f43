import { showPlainToast } from '#foundation/ui/toasts.ts';
import { newSketchPartId } from '#notes/sketch/sketch-ids.ts';
import type { SketchPicture, SketchText } from '#plan/document/sketch-types.ts';
import { boxHolds, sketchExtent, widened } from '#plan/notes/sketch/bounds.ts';
import {
  lassoOutline,
  lassoPick,
  type SketchSelection,
  selectionBounds,
  transformStroke,
} from '#plan/notes/sketch/lasso.ts';
import {
  pictureSides,
  sketchPicturesMax,
  sketchTextSizes,
  sketchTextsMax,
  within,
} from '#plan/notes/sketch/limits.ts';
import { distance, type Place } from '#plan/notes/sketch/paths.ts';
import type { LiveLayer } from './live-layer.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { beginDrag, grip, type SketchGesture } from './sketch-gesture.ts';
import { markColour } from './sketch-sheet.ts';
import { toolMemory } from './tool-memory.ts';

const cornerGrip = 1.4 * grip;
const leastFactor = 0.1;
const pasteOffset = 40;

type Movable = SketchPicture | SketchText;

/** Draws an outline and then selects everything inside it. */
function beginOutline(desk: SketchDesk, live: LiveLayer, start: Place): SketchGesture {
  const path: Place[] = [start];
  const outline = () => lassoOutline(toolMemory.lassoShape, start, path);
  return {
    move(points) {
      path.push(...points);
      live.paint((surface) => {
        const unit = 1 / desk.view.zoom;
        surface.beginPath();
        for (const { x, y } of outline()) surface.lineTo(x, y);
        surface.closePath();
        surface.setLineDash([8 * unit, 6 * unit]);
        surface.lineWidth = 2 * unit;
        surface.strokeStyle = markColour;
        surface.fillStyle = 'rgba(37,99,235,.06)';
        surface.fill();
        surface.stroke();
      });
    },
    end() {
      live.clear();
      desk.pick(lassoPick(desk.sketch, outline(), (stroke) => desk.shapes.points(stroke)));
    },
    abandon: () => live.clear(),
  };
}

/**
 * Moves the selected items, or resizes them from their top left corner. Each step starts from their original positions.
 */
function beginMove(
  desk: SketchDesk,
  selection: SketchSelection,
  start: Place,
  isSizing: boolean,
): SketchGesture {
  const { strokes, imgs = [], texts = [] } = desk.sketch;
  const box = selectionBounds(desk.sketch, selection) ?? { x: 0, y: 0, w: 0, h: 0 };
  const picked = new Set(selection.strokes);
  return beginDrag(desk, start, (across, down) => {
    const factor = isSizing ? Math.max(leastFactor, (box.w + across) / Math.max(1, box.w)) : 1;
    const [dx, dy] = isSizing ? [0, 0] : [across, down];
    const moved = ({ x, y }: Movable) => ({
      x: Math.round(box.x + (x - box.x) * factor + dx),
      y: Math.round(box.y + (y - box.y) * factor + dy),
    });
    const side = (length: number) => within(pictureSides, Math.round(length * factor));
    desk.put({
      strokes: strokes.map((stroke, index) =>
        picked.has(index) ? transformStroke(stroke, dx, dy, factor, box.x, box.y) : stroke,
      ),
      imgs: imgs.map((picture) =>
        selection.imgs.includes(picture.id)
          ? { ...picture, ...moved(picture), w: side(picture.w), h: side(picture.h) }
          : picture,
      ),
      texts: texts.map((text) =>
        selection.texts.includes(text.id)
          ? { ...text, ...moved(text), size: within(sketchTextSizes, Math.round(text.size * factor)) }
          : text,
      ),
    });
  });
}

/**
 * Starts using the lasso: moves or resizes the selection if the press is on its frame or corner, otherwise draws a new
 * outline.
 */
export function beginLasso(desk: SketchDesk, live: LiveLayer, start: Place): SketchGesture {
  const { selection } = desk;
  const box = selection && selectionBounds(desk.sketch, selection);
  if (selection && box) {
    const unit = 1 / desk.view.zoom;
    const corner = { x: box.x + box.w, y: box.y + box.h };
    const isOnCorner = distance(start, corner) <= cornerGrip * unit;
    if (isOnCorner || boxHolds(widened(box, grip * unit), start))
      return beginMove(desk, selection, start, isOnCorner);
  }
  if (selection) desk.pick(undefined);
  return beginOutline(desk, live, start);
}

/** Copies the selected items, for this sketch or another. */
export function copySelection(desk: SketchDesk): void {
  const { sketch, selection } = desk;
  const box = selection && selectionBounds(sketch, selection);
  if (!box) return;
  const { strokes, imgs = [], texts = [] } = sketch;
  toolMemory.clipboard = {
    strokes: strokes.filter((_, index) => selection.strokes.includes(index)),
    imgs: imgs.filter(({ id }) => selection.imgs.includes(id)),
    texts: texts.filter(({ id }) => selection.texts.includes(id)),
    box,
  };
  showPlainToast('Copied');
  desk.toolsChanged();
}

/** Deletes the selected items. */
export function deleteSelection(desk: SketchDesk): void {
  const { selection, sketch } = desk;
  if (!selection) return;
  const { strokes, imgs, texts } = sketch;
  const picked = new Set(selection.strokes);
  desk.step();
  desk.put({
    strokes: strokes.filter((_, index) => !picked.has(index)),
    imgs: imgs?.filter(({ id }) => !selection.imgs.includes(id)),
    texts: texts?.filter(({ id }) => !selection.texts.includes(id)),
  });
  desk.pick(undefined);
}

/** Inserts a copy of the copied items in the visible part of the sketch, and selects it. */
export function pasteCopied(desk: SketchDesk): void {
  const { clipboard } = toolMemory;
  if (!clipboard) return;
  const { box } = clipboard;
  const { x, y } = desk.view.centre;
  // Beside the original, or in the middle of the view if the original isn't visible.
  const isBeside = box.x <= x && x <= box.x + box.w;
  const [dx, dy] = isBeside ? [pasteOffset, pasteOffset] : [x - box.x - box.w / 2, y - box.y - box.h / 2];
  const copied = <Item extends Movable>(items: readonly Item[], kind: 'ski' | 'skt', room: number): Item[] =>
    items.slice(0, Math.max(0, room)).map((item) => ({
      ...item,
      id: newSketchPartId(kind, true),
      x: Math.round(item.x + dx),
      y: Math.round(item.y + dy),
    }));

  desk.finishText();
  const { strokes, imgs = [], texts = [] } = desk.sketch;
  const pictures = copied(clipboard.imgs, 'ski', sketchPicturesMax - imgs.length);
  const words = copied(clipboard.texts, 'skt', sketchTextsMax - texts.length);
  desk.step();
  desk.put({
    strokes: [...strokes, ...clipboard.strokes.map((stroke) => transformStroke(stroke, dx, dy))],
    imgs: [...imgs, ...pictures],
    texts: [...texts, ...words],
  });
  desk.growTo(sketchExtent(desk.sketch));
  desk.take('lasso');
  desk.pick({
    strokes: clipboard.strokes.map((_, index) => strokes.length + index),
    imgs: pictures.map(({ id }) => id),
    texts: words.map(({ id }) => id),
  });
}

/** Changes the colour of the selected strokes and texts. */
export function recolourSelection(desk: SketchDesk, colour: string): void {
  const { selection, sketch } = desk;
  if (desk.tool !== 'lasso' || !selection || selection.strokes.length + selection.texts.length === 0) return;
  const picked = new Set(selection.strokes);
  desk.step();
  desk.put({
    strokes: sketch.strokes.map((stroke, index) => (picked.has(index) ? { ...stroke, c: colour } : stroke)),
    texts: sketch.texts?.map((text) => (selection.texts.includes(text.id) ? { ...text, c: colour } : text)),
  });
}
