import type { Surface } from '#notes/sketch/paint.ts';
import type { SketchDesk } from './sketch-desk.ts';

/** The canvas above the sketch, which shows a stroke while it is being drawn. */
export class LiveLayer {
  readonly #desk: SketchDesk;
  readonly #surface: Surface | null;
  #isEmpty = true;

  constructor(desk: SketchDesk) {
    this.#desk = desk;
    this.#surface = desk.sheet.live.getContext('2d');
  }

  /** Replaces the content of the canvas. `draw` uses the coordinates of the sketch. */
  paint(draw: (surface: Surface) => void): void {
    const surface = this.#surface;
    if (!surface) return;
    this.clear();
    this.#isEmpty = false;
    const { view, sketch } = this.#desk;
    const { ratio } = view;
    surface.save();
    surface.setTransform(view.zoom * ratio, 0, 0, view.zoom * ratio, view.x * ratio, view.y * ratio);
    surface.beginPath();
    surface.rect(0, 0, sketch.w, sketch.h);
    surface.clip();
    draw(surface);
    surface.restore();
  }

  /** Clears the canvas, and adjusts it to the size of the stage. */
  clear(): void {
    const { live } = this.#desk.sheet;
    const { width, height, ratio } = this.#desk.view;
    const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)];
    if (live.width !== wide || live.height !== high) {
      live.width = wide;
      live.height = high;
    } else if (!this.#isEmpty) this.#surface?.clearRect(0, 0, wide, high);
    this.#isEmpty = true;
  }
}
