import type { Sketch } from '#plan/document/sketch-types.ts';
import { within } from '#plan/notes/sketch/limits.ts';
import { sketchOrientation, sketchPageCount, sketchPageSize } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';

/** Which part of the sketch stands where on the stage. */
export interface ViewPlace {
  /** How many pixels of the screen a unit of the sketch takes. */
  zoom: number;
  /** Where the top left corner of the sketch lies on the stage. */
  x: number;
  y: number;
}

/** So much of the sketch stays on the stage wherever it is moved. */
const leastInSight = 80;
const zooms = { least: 0.5, most: 8 };

/** How the stage shows the sketch: its size, the zoom, and how far the sketch was moved. */
export class SketchView implements ViewPlace {
  width = 50;
  height = 50;
  /** Pixels of the canvas for one of the screen. */
  ratio = 1;
  /** The zoom at which a whole page is in sight. */
  fit = 1;
  zoom = 1;
  x = 0;
  y = 0;
  readonly #sketch: () => Sketch;

  constructor(sketch: () => Sketch) {
    this.#sketch = sketch;
  }

  /** Takes over the size of the stage: what is in the middle stays there, and its size against a page. */
  measure(width: number, height: number): void {
    const relative = this.zoom / this.fit;
    const { centre } = this;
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

  /** Shows the sketch there, or as near to it as the limits allow. */
  place({ zoom, x, y }: ViewPlace): void {
    const { w, h } = this.#sketch();
    this.zoom = within({ least: zooms.least * this.fit, most: zooms.most * this.fit }, zoom);
    this.x = within({ least: leastInSight - w * this.zoom, most: this.width - leastInSight }, x);
    this.y = within({ least: leastInSight - h * this.zoom, most: this.height - leastInSight }, y);
  }

  /** The place of the sketch that lies under a place of the stage. */
  onSketch(x: number, y: number): Place {
    return { x: (x - this.x) / this.zoom, y: (y - this.y) / this.zoom };
  }

  /** The place of the sketch in the middle of the stage. */
  get centre(): Place {
    return this.onSketch(this.width / 2, this.height / 2);
  }

  /** The number of the page in the middle of the stage, from 0. */
  get page(): number {
    const sketch = this.#sketch();
    const { pw, ph } = sketchPageSize(sketch);
    const page = sketch.dir === 'right' ? this.centre.x / pw : this.centre.y / ph;
    return within({ least: 0, most: sketchPageCount(sketch) - 1 }, Math.floor(page));
  }

  /** Shows a whole page in the middle of the stage. */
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

  /** Zooms while what lies under a place of the stage stays there. */
  zoomAbout(x: number, y: number, factor: number): void {
    const { zoom } = this;
    const next = within({ least: zooms.least * this.fit, most: zooms.most * this.fit }, zoom * factor);
    const under = this.onSketch(x, y);
    this.place({ zoom: next, x: x - under.x * next, y: y - under.y * next });
  }

  /** The zoom as the person reads it: a whole page in sight is 100 %. */
  get percent(): string {
    return `${Math.round((this.zoom / this.fit) * 100)}%`;
  }
}
