import { cutText } from '#foundation/text.ts';
import type { ScenePoint } from '#pages/play/canvas.ts';
import { capsFont, drawCapsLabel } from '#pages/play/labels.ts';
import type { ClimbCamp, ClimbModel } from '#plan/play/climb.ts';
import type { MountainColours } from './mountain-colours.ts';
import type { MountainLayout } from './mountain-layout.ts';
import { flagFoot } from './progress-marks.ts';

type Surface = CanvasRenderingContext2D;

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const longestLabel = 20;
const edge = 6;

const overlap = (a: Box, b: Box) =>
  a.left < b.left + b.width &&
  b.left < a.left + a.width &&
  a.top < b.top + b.height &&
  b.top < a.top + a.height;

/** Places labels so that they don't overlap. A label that finds no free place is left out. */
class Labels {
  readonly #surface: Surface;
  readonly #colours: MountainColours;
  readonly #layout: MountainLayout;
  readonly #taken: Box[] = [];

  constructor(surface: Surface, colours: MountainColours, layout: MountainLayout) {
    this.#surface = surface;
    this.#colours = colours;
    this.#layout = layout;
  }

  take(box: Box): void {
    this.#taken.push(box);
  }

  /**
   * Writes a label beside a place. `sides` are its possible distances, to the left if negative, and the first free one
   * is taken.
   */
  write(text: string, { x, y }: ScenePoint, sides: readonly number[]): void {
    const { scale, width: sceneWidth } = this.#layout;
    const shown = text.length > longestLabel ? `${cutText(text, longestLabel - 1)}…` : text;
    this.#surface.font = capsFont;
    const size = Math.min(1.25, Math.max(1, scale));
    const width = (this.#surface.measureText(shown.toUpperCase()).width + 10) * size;
    const box = sides
      .map((side) => ({
        left: x + side * scale - (side < 0 ? width : 0),
        top: y - 8 * size,
        width,
        height: 16 * size,
      }))
      .find(
        (place) =>
          place.left >= edge &&
          place.left + width <= sceneWidth - edge &&
          !this.#taken.some((taken) => overlap(taken, place)),
      );
    if (!box) return;
    this.take(box);
    const surface = this.#surface;
    surface.save();
    surface.translate(box.left, box.top);
    surface.scale(size, size);
    surface.fillStyle = this.#colours.pill;
    surface.beginPath();
    surface.roundRect(0, 0, width / size, 16, 4);
    surface.fill();
    drawCapsLabel(surface, shown, 5, 3, this.#colours.label, 'left');
    surface.restore();
  }
}

function paintTent(
  surface: Surface,
  colours: MountainColours,
  { x, y }: ScenePoint,
  reached: boolean,
  scale: number,
): void {
  surface.beginPath();
  surface.moveTo(x - 8 * scale, y);
  surface.lineTo(x, y - 12 * scale);
  surface.lineTo(x + 8 * scale, y);
  surface.closePath();
  surface.lineWidth = 1.5 * scale;
  surface.lineJoin = 'round';
  surface.fillStyle = reached ? colours.warm : colours.face;
  surface.strokeStyle = reached ? colours.warm : colours.path;
  surface.fill();
  surface.stroke();
}

/** The position of a camp: beside the path, so that the climber can rest next to it. */
export function campPlace(layout: MountainLayout, { s }: ClimbCamp): ScenePoint & { side: 1 | -1 } {
  const { x, y } = layout.step(s);
  const side = x < layout.place([463, 0]).x ? -1 : 1;
  return { x: x + side * 13 * layout.scale, y, side };
}

/** Paints the camps, and the labels of the camps, the foot and the summit. */
export function paintCamps(
  surface: Surface,
  colours: MountainColours,
  climb: ClimbModel,
  layout: MountainLayout,
): void {
  const { scale } = layout;
  const labels = new Labels(surface, colours, layout);
  const tents = climb.camps.map((camp) => ({ camp, place: campPlace(layout, camp) }));
  for (const { camp, place } of tents) {
    paintTent(surface, colours, place, camp.reached, scale);
    labels.take({
      left: place.x - 9 * scale,
      top: place.y - 13 * scale,
      width: 18 * scale,
      height: 14 * scale,
    });
  }
  const flag = layout.place(flagFoot);
  labels.write(climb.summit, { x: flag.x, y: flag.y - 40 * scale }, [32, -32]);
  const foot = layout.step(0);
  labels.write(climb.base, { x: foot.x, y: foot.y + 6 }, [-16, 16]);
  // The next camp gets its label first, in case there isn't room for all of them.
  const isNext = ({ camp }: { camp: ClimbCamp }) => !camp.reached;
  const next = tents.find(isNext);
  for (const tent of next ? [next, ...tents.filter((each) => each !== next)] : tents) {
    const { x, y, side } = tent.place;
    labels.write(tent.camp.label, { x, y: y - 6 * scale }, [side * 13, side * -40]);
  }
}
