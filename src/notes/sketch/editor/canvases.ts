import type { Sketch } from '#plan/document/sketch-types.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { isSamePlace, type LayerContent, SketchLayer } from './sketch-layer.ts';

/** The scale of the small canvas with the whole sketch, and its maximum number of pixels. */
const wholeZoom = 0.5;
const wholePixels = 1_500_000;

/**
 * Shows the sketch on the stage. While the view moves, the browser only moves the finished canvas. The sketch is then
 * repainted sharply for the new position in the background. A small canvas with the whole sketch fills areas that
 * aren't painted yet.
 */
export class SketchCanvases {
  readonly #desk: SketchDesk;
  readonly #whole: SketchLayer;
  #front: SketchLayer;
  #back: SketchLayer;
  #wanted: LayerContent | undefined;

  constructor(desk: SketchDesk) {
    const { shapes } = desk;
    const onPictureLoaded = () => {
      for (const layer of [this.#whole, this.#front, this.#back]) layer.expire();
      desk.redraw();
    };
    this.#desk = desk;
    this.#whole = new SketchLayer({ shapes, onPictureLoaded });
    this.#front = new SketchLayer({ shapes, onPictureLoaded, pageBreaks: true });
    this.#back = new SketchLayer({ shapes, onPictureLoaded, pageBreaks: true });
    desk.sheet.stage.prepend(this.#whole.canvas, this.#back.canvas, this.#front.canvas);
    this.#whole.canvas.classList.add('is-whole');
    desk.onDraw.add(() => this.#draw());
  }

  /** The whole sketch at a small size, without page breaks. */
  get whole(): HTMLCanvasElement {
    return this.#whole.canvas;
  }

  #draw(): void {
    const { view, shownSketch: sketch } = this.#desk;
    const { ratio } = view;
    const wanted: LayerContent = {
      sketch,
      width: Math.round(view.width * ratio),
      height: Math.round(view.height * ratio),
      at: { zoom: view.zoom * ratio, x: view.x * ratio, y: view.y * ratio },
    };
    const isMoving = !isSamePlace(this.#wanted, wanted);
    this.#wanted = wanted;
    const whole = this.#wholeOf(sketch);
    this.#whole.follow(sketch);
    this.#front.follow(sketch);
    if (!this.#front.shows(wanted)) this.#paintSharp(wanted, isMoving);
    else if (!this.#whole.shows(whole)) {
      this.#whole.paint(whole);
      this.#desk.redraw();
    }
    for (const layer of [this.#whole, this.#front, this.#back]) layer.lay(view);
  }

  #paintSharp(wanted: LayerContent, isMoving: boolean): void {
    // A sketch that takes several frames to paint wouldn't be finished before the view moves again.
    const isTooMuch = isMoving && this.#front.frames > 1;
    if (!isTooMuch) this.#back.paint(wanted);
    if (this.#back.shows(wanted)) {
      [this.#front, this.#back] = [this.#back, this.#front];
      this.#front.canvas.classList.add('is-front');
      this.#back.canvas.classList.remove('is-front');
    }
    this.#desk.redraw();
  }

  #wholeOf(sketch: Sketch): LayerContent {
    const { w, h } = sketch;
    const zoom = Math.min(wholeZoom, Math.sqrt(wholePixels / (w * h)));
    return { sketch, width: Math.ceil(w * zoom), height: Math.ceil(h * zoom), at: { zoom, x: 0, y: 0 } };
  }
}
