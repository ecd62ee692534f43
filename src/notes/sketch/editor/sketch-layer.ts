import { buildElement } from '#foundation/ui/element.ts';
import { changedPart } from '#notes/sketch/changed-part.ts';
import {
  drawSketch,
  drawSketchStroke,
  type PaintOptions,
  paintingOf,
  type StrokeShapes,
} from '#notes/sketch/paint.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { Box } from '#plan/notes/sketch/bounds.ts';
import type { ViewPlace } from './sketch-view.ts';

// How much is painted per frame: the length of stroke data, and milliseconds. A frame has 16 ms, and the browser itself
// needs a good part of them for the canvas.
const strokeTextPerFrame = 16_000;
const msPerFrame = 6;

export interface LayerOptions extends Pick<PaintOptions, 'pageBreaks' | 'onPictureLoaded'> {
  shapes: StrokeShapes;
}

/** The size of a canvas, and the position of the sketch on it. */
interface LayerPlace {
  width: number;
  height: number;
  at: ViewPlace;
}

/** The sketch and the position that a layer shows. */
export interface LayerContent extends LayerPlace {
  sketch: Sketch;
}

/** Whether a sketch is at the same position on two canvases. */
export function isSamePlace(one: LayerPlace | undefined, other: LayerPlace | undefined): boolean {
  const numbersOf = (place: LayerPlace | undefined) =>
    place && [place.width, place.height, place.at.zoom, place.at.x, place.at.y].join();
  return numbersOf(one) === numbersOf(other);
}

/** A canvas with a sketch. A large sketch is painted over several frames. */
export class SketchLayer {
  readonly canvas = buildElement('canvas', { class: 'sk-layer', 'aria-hidden': 'true' });
  /** How many frames the last painting took. */
  frames = 0;
  readonly #surface = this.canvas.getContext('2d');
  readonly #options: LayerOptions;
  #content: LayerContent | undefined;
  #painting: Generator<number> | undefined;

  constructor(options: LayerOptions) {
    this.#options = options;
  }

  /** Whether this content is completely painted. */
  shows(content: LayerContent): boolean {
    return !this.#painting && this.#isFor(content);
  }

  #isFor(content: LayerContent): boolean {
    return this.#content?.sketch === content.sketch && isSamePlace(this.#content, content);
  }

  /** Moves and scales the canvas to match a view. The browser does this without repainting. */
  lay(view: ViewPlace): void {
    if (!this.#content) return;
    const { at } = this.#content;
    const scale = view.zoom / at.zoom;
    const [x, y] = [view.x - at.x * scale, view.y - at.y * scale];
    this.canvas.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
  }

  /** Paints for one frame. Continues with this content, or starts again if it has changed. */
  paint(content: LayerContent): void {
    if (!this.#isFor(content)) this.#begin(content);
    this.frames += 1;
    const end = performance.now() + msPerFrame;
    for (let work = 0; this.#painting && work < strokeTextPerFrame && performance.now() < end; ) {
      const { done, value } = this.#painting.next();
      if (done) this.#painting = undefined;
      else work += value;
    }
  }

  /** Makes the layer repaint everything next time, even if the content is the same. */
  expire(): void {
    this.#content = this.#painting = undefined;
  }

  #begin(content: LayerContent): void {
    const { at, width, height, sketch } = content;
    this.#content = content;
    this.frames = 0;
    // Setting the size also clears the canvas and resets what an unfinished painting has set.
    this.canvas.width = width;
    this.canvas.height = height;
    const part = { x: -at.x / at.zoom, y: -at.y / at.zoom, w: width / at.zoom, h: height / at.zoom };
    this.#surface?.setTransform(at.zoom, 0, 0, at.zoom, at.x, at.y);
    if (!this.#surface) return;
    this.#painting = paintingOf(this.#surface, sketch, { ...this.#options, lineScale: 1 / at.zoom, part });
  }

  /** Repaints only what has changed in a sketch, unless everything has. */
  follow(sketch: Sketch): void {
    const content = this.#content;
    const surface = this.#surface;
    if (!content || !surface || this.#painting || content.sketch === sketch) return;
    const { shapes } = this.#options;
    const change = changedPart(content.sketch, sketch, (stroke) => shapes.box(stroke));
    if (!change) return;
    this.#content = { ...content, sketch };
    if (change.part) {
      const part = this.#wholePixelsAround(change.part, content.at);
      surface.save();
      surface.beginPath();
      surface.rect(part.x, part.y, part.w, part.h);
      surface.clip();
      surface.clearRect(part.x, part.y, part.w, part.h);
      drawSketch(surface, sketch, { ...this.#options, lineScale: 1 / content.at.zoom, part });
      surface.restore();
    }
    surface.save();
    surface.beginPath();
    surface.rect(0, 0, sketch.w, sketch.h);
    surface.clip();
    for (const stroke of change.added) drawSketchStroke(surface, stroke, shapes.shape(stroke), sketch.paper);
    surface.restore();
  }

  /**
   * An area of the sketch, extended to whole pixels. A pixel that is partly painted twice would be visible as a seam.
   */
  #wholePixelsAround({ x, y, w, h }: Box, { zoom, x: left, y: top }: ViewPlace): Box {
    const before = (value: number, offset: number) => (Math.floor(value * zoom + offset) - 1 - offset) / zoom;
    const behind = (value: number, offset: number) => (Math.ceil(value * zoom + offset) + 1 - offset) / zoom;
    const [x0, y0] = [before(x, left), before(y, top)];
    return { x: x0, y: y0, w: behind(x + w, left) - x0, h: behind(y + h, top) - y0 };
  }
}
