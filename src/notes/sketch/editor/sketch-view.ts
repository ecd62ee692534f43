import type { Sketch } from '#plan/document/sketch-types.ts';
import { within } from '#plan/notes/sketch/limits.ts';
import { sketchOrientation, sketchPageCount, sketchPageSize } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';

/** The position and scale of the sketch on the stage. */
export interface ViewPlace {
  /** The number of screen pixels per unit of the sketch. */
  zoom: number;
  /** The position of the sketch's top left corner on the stage. */
  x: number;
  y: number;
}

/** How much of the sketch always stays visible when it is moved, in pixels. */
const leastInSight = 80;
const zooms = { least: 0.5, most: 8 };

/** The view of the sketch on the stage: the size of the stage, and the scale and position of the sketch. */
export class SketchView implements ViewPlace {
  width = 50;
  height = 50;
  /** The number of canvas pixels per screen pixel. */
  ratio = 1;
  /** The zoom at which a whole page is visible. */
  fit = 1;
  zoom = 1;
  x = 0;
  y = 0;
  readonly #sketch: () => Sketch;

  constructor(sketch: () => Sketch) {
    this.#sketch = sketch;
  }

  /** Sets the size of the stage. The zoom in relation to a page is kept, and what is in the middle stays there. */
  measure(width: number, height: number): void {
    const { centre } = this;
    const relative = this.zoom / this.fit;
    this.width = Math.max(50, width);
    this.height = Math.max(50, height);
    this.ratio = Math.min(3, devicePixelRatio || 1);
    const { pw, ph } = sketchPageSize(this.#sketch());
    const margin = sketchOrientation(this.#sketch()) === 'f' ? 4 : 16;
    this.fit = Math.min((this.width - margin) / pw, (this.height - margin) / ph);
    const zoom = relative * this.fit;
    this.place({ zoom, x: this.width / 2 - centre.x * zoom, y: this.height / 2 - centre.y * zoom });
  }

  get now(): ViewPlace {
    return { zoom: this.zoom, x: this.x, y: this.y };
  }

  /** Moves the view, within the limits. */
  place({ zoom, x, y }: ViewPlace): void {
    const { w, h } = this.#sketch();
    this.zoom = within({ least: zooms.least * this.fit, most: zooms.most * this.fit }, zoom);
    this.x = within({ least: leastInSight - w * this.zoom, most: this.width - leastInSight }, x);
    this.y = within({ least: leastInSight - h * this.zoom, most: this.height - leastInSight }, y);
  }

  /** Converts a position on the stage to one in the sketch. */
  onSketch(x: number, y: number): Place {
    return { x: (x - this.x) / this.zoom, y: (y - this.y) / this.zoom };
  }

  /** The position in the sketch at the middle of the stage. */
  get centre(): Place {
    return this.onSketch(this.width / 2, this.height / 2);
  }

  /** The index of the page in the middle of the stage. */
  get page(): number {
    const sketch = this.#sketch();
    const { pw, ph } = sketchPageSize(sketch);
    const page = sketch.dir === 'right' ? this.centre.x / pw : this.centre.y / ph;
    return within({ least: 0, most: sketchPageCount(sketch) - 1 }, Math.floor(page));
  }

  /** Shows a whole page, centred on the stage. */
  fitPage(page = this.page): void {
    const sketch = this.#sketch();
    const { pw, ph } = sketchPageSize(sketch);
    const [width, height] = [pw * this.fit, ph * this.fit];
    const [across, down] = sketch.dir === 'right' ? [page, 0] : [0, page];
    this.place({
      zoom: this.fit,
      x: (this.width - width) / 2 - across * width,
      y: (this.height - height) / 2 - down * height,
    });
  }

  /** Zooms in or out around a position on the stage. */
  zoomAbout(x: number, y: number, factor: number): void {
    const { zoom } = this;
    const next = within({ least: zooms.least * this.fit, most: zooms.most * this.fit }, zoom * factor);
    const under = this.onSketch(x, y);
    this.place({ zoom: next, x: x - under.x * next, y: y - under.y * next });
  }

  /** The zoom as shown to the person. 100% shows a whole page. */
  get percent(): string {
    return `${Math.round((this.zoom / this.fit) * 100)}%`;
  }
}
