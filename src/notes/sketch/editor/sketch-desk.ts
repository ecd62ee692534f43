import { StrokeShapes } from '#notes/sketch/paint.ts';
import { type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { sketchExtent } from '#plan/notes/sketch/bounds.ts';
import { type SketchSelection, selectionBounds } from '#plan/notes/sketch/lasso.ts';
import { growSketchToFit, sketchOrientation } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';
import { sketchName } from '#plan/notes/sketch/sketches.ts';
import type { SketchSheet } from './sketch-sheet.ts';
import { SketchView } from './sketch-view.ts';
import { type SketchTool, toolMemory } from './tool-memory.ts';

/** The part of the sketch that undo restores. Lists are shared between steps, so changes must replace them. */
type Content = Required<Pick<Sketch, 'strokes' | 'imgs' | 'texts'>>;

/** A text box that is being edited. */
export interface OpenText {
  /** The id of the text box. Undefined for a new one. */
  id: string | undefined;
  /** Returns the texts of the sketch with the current input, or undefined if nothing was changed. */
  written(): Pick<Sketch, 'texts'> | undefined;
  /** Moves the field to the position of the text box in the view. */
  place(): void;
  /** Removes the field. */
  remove(): void;
}

/**
 * The state of an open sketch editor: the sketch with its undo steps, the current tool, the selection, and the view.
 * All parts of the editor use it, and are told by it when to draw.
 */
export class SketchDesk {
  readonly sheet: SketchSheet;
  sketch: Sketch;
  readonly view = new SketchView(() => this.sketch);
  readonly shapes = new StrokeShapes();
  /** Whether the sketch was changed since it was last saved. */
  isChanged = false;
  /** Whether the sketch was changed since the editor was opened. */
  isTouched = false;
  tool: SketchTool = toolMemory.tool;
  selection: SketchSelection | undefined;
  /** The id of the picture that is selected with the picture tool. */
  pictureId: string | undefined;
  openText: OpenText | undefined;
  /** Set while pictures are being stored. Resolved when they are on the sketch. */
  coming: Promise<void> | undefined;
  /** Whether a pen has been used. Fingers then no longer draw. */
  isPenSeen = false;
  /** Whether the button of the pen is held, which makes it erase. */
  isPenErasing = false;
  /** Whether the current press has closed a popover. It then does nothing else. */
  isPressTaken = false;
  /** Called in the next frame after the sketch or the view has changed. */
  readonly onDraw = new Set<() => void>();
  /** Called when the tools, or the available actions, have changed. */
  readonly onTools = new Set<() => void>();

  #past: Content[] = [];
  #future: Content[] = [];
  #frame = 0;

  constructor(sheet: SketchSheet, sketch: Sketch) {
    this.sheet = sheet;
    this.sketch = sketch;
    sheet.live.ariaLabel = sketchName(sketch);
    if (this.tool === 'lasso' || this.tool === 'img') this.tool = toolMemory.inkTool;
  }

  get canUndo(): boolean {
    return this.#past.length > 0;
  }

  get canRedo(): boolean {
    return this.#future.length > 0;
  }

  get #content(): Content {
    const { strokes, imgs = [], texts = [] } = this.sketch;
    return { strokes, imgs, texts };
  }

  /** Starts a step. Undo reverts everything until the next one. */
  step(): void {
    this.#past.push(this.#content);
    this.#future = [];
  }

  /** Applies changes to the sketch. Empty lists are left out. */
  put(changes: Changes<Sketch>): void {
    const { imgs, texts } = { ...this.sketch, ...changes };
    const lists = { imgs: imgs?.length ? imgs : undefined, texts: texts?.length ? texts : undefined };
    this.sketch = withoutAbsent({ ...this.sketch, ...changes, ...lists }) as Sketch;
    this.sheet.live.ariaLabel = sketchName(this.sketch);
    this.isChanged = this.isTouched = true;
    this.redraw();
  }

  /** Adds pages until there is room beyond this position. */
  growTo({ x, y }: Place): void {
    const { w, h } = growSketchToFit(this.sketch, x, y);
    if (w !== this.sketch.w || h !== this.sketch.h) this.put({ w, h });
  }

  #go(from: Content[], to: Content[]): void {
    const content = from.pop();
    if (!content) return;
    to.push(this.#content);
    this.put(content);
    this.selection = undefined;
    if (!content.imgs.some(({ id }) => id === this.pictureId)) this.pictureId = undefined;
    this.toolsChanged();
  }

  undo(): void {
    this.#go(this.#past, this.#future);
  }

  redo(): void {
    this.#go(this.#future, this.#past);
  }

  /** Closes the open text box. Its changes are a separate step to undo. */
  finishText(): void {
    const { openText } = this;
    if (!openText) return;
    this.openText = undefined;
    const written = openText.written();
    openText.remove();
    if (written) {
      this.step();
      this.put(written);
      this.growTo(sketchExtent(this.sketch));
    }
    this.redraw();
    this.toolsChanged();
  }

  #shown: { sketch: Sketch; textId: string | undefined; without: Sketch } | undefined;

  /** The sketch as the stage shows it, without the text box that is being edited in a field above it. */
  get shownSketch(): Sketch {
    const { sketch } = this;
    const textId = this.openText?.id;
    if (textId === undefined) return sketch;
    if (this.#shown?.sketch !== sketch || this.#shown.textId !== textId) {
      const texts = sketch.texts?.filter(({ id }) => id !== textId) ?? [];
      this.#shown = { sketch, textId, without: { ...sketch, texts } };
    }
    return this.#shown.without;
  }

  /** The sketch including the text that is being edited. */
  get withOpenText(): Sketch {
    const written = this.openText?.written();
    return written ? { ...this.sketch, ...written } : this.sketch;
  }

  /** Selects a tool. */
  take(tool: SketchTool): void {
    this.finishText();
    if (tool === 'pen' || tool === 'hl') toolMemory.inkTool = tool;
    this.tool = toolMemory.tool = tool;
    if (tool !== 'img') this.pictureId = undefined;
    if (tool !== 'lasso') this.selection = undefined;
    this.toolsChanged();
  }

  /** Selects parts of the sketch, or nothing. */
  pick(selection: SketchSelection | undefined): void {
    const isThere = selection && selectionBounds(this.sketch, selection);
    this.selection = isThere ? selection : undefined;
    this.toolsChanged();
  }

  /** Updates the size of the stage. */
  measureStage(): void {
    const { back, stage } = this.sheet;
    back.classList.toggle('is-fill', sketchOrientation(this.sketch) === 'f');
    this.view.measure(stage.clientWidth, stage.clientHeight);
    this.redraw();
  }

  /** Shows a whole page after the pages or the stage have changed. */
  fitStage(page?: number): void {
    this.measureStage();
    this.view.fitPage(page);
  }

  /** Redraws the sketch in the next frame. */
  redraw(): void {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      for (const draw of this.onDraw) draw();
      this.openText?.place();
    });
  }

  /** Updates the toolbar and the frames around the selection. */
  toolsChanged(): void {
    for (const draw of this.onTools) draw();
    this.redraw();
  }

  /** Stops all drawing. */
  clear(): void {
    cancelAnimationFrame(this.#frame);
    this.onDraw.clear();
    this.onTools.clear();
  }
}
