import { StrokeShapes } from '#notes/sketch/paint.ts';
import { type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { sketchExtent } from '#plan/notes/sketch/bounds.ts';
import { type SketchSelection, selectionBounds } from '#plan/notes/sketch/lasso.ts';
import { growSketchToFit, sketchOrientation } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';
import { sketchName } from '#plan/notes/sketch/record.ts';
import type { SketchSheet } from './sketch-sheet.ts';
import { SketchView } from './sketch-view.ts';
import { type SketchTool, toolMemory } from './tool-memory.ts';

/** What undo takes back. The lists are shared, and replaced by every change. */
type Content = Required<Pick<Sketch, 'strokes' | 'imgs' | 'texts'>>;

/** A text box that somebody is writing in. */
export interface OpenText {
  /** The text box that is being changed; a new one has no id yet. */
  id: string | undefined;
  /** What the sketch has with the words as they stand, or nothing when they changed nothing. */
  written(): Pick<Sketch, 'texts'> | undefined;
  /** Lays the field where the words belong in the view. */
  place(): void;
  /** Takes the field away. */
  remove(): void;
}

/**
 * What lies on the desk while somebody draws: the sketch with its steps to undo, what is in the hand, what is picked,
 * and how it is all shown. Every part of the editor works on this and is told by it when to draw.
 */
export class SketchDesk {
  readonly sheet: SketchSheet;
  sketch: Sketch;
  readonly view = new SketchView(() => this.sketch);
  readonly shapes = new StrokeShapes();
  /** Since it was last kept. */
  isChanged = false;
  /** Since the editor was opened. */
  isTouched = false;
  tool: SketchTool = toolMemory.tool;
  selection: SketchSelection | undefined;
  /** The picture that is picked while the tool for pictures is in the hand. */
  pictureId: string | undefined;
  openText: OpenText | undefined;
  /** Pictures that are still being stored, and lie on the sketch once that is done. */
  coming: Promise<void> | undefined;
  /** A pen has touched the sheet: fingers no longer draw. */
  isPenSeen = false;
  /** The pen's button is held, and so it erases. */
  isPenErasing = false;
  /** The press that is going on has closed something that lay over the sketch, and does no more. */
  isPressTaken = false;
  /** Called with the frame after any change of what is shown. */
  readonly onDraw = new Set<() => void>();
  /** Called when the tools have changed, or what can be done with them. */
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

  /** Opens a step: undo takes back all that follows up to the next one. */
  step(): void {
    this.#past.push(this.#content);
    this.#future = [];
  }

  /** Lays changes over the sketch. A list without anything in it is left out. */
  put(changes: Changes<Sketch>): void {
    const { imgs, texts } = { ...this.sketch, ...changes };
    const lists = { imgs: imgs?.length ? imgs : undefined, texts: texts?.length ? texts : undefined };
    this.sketch = withoutAbsent({ ...this.sketch, ...changes, ...lists }) as Sketch;
    this.sheet.live.ariaLabel = sketchName(this.sketch);
    this.isChanged = this.isTouched = true;
    this.redraw();
  }

  /** Adds pages until the last one has room behind what reaches as far as this. */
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

  /** Ends the writing in the open text box; what was written is a step of its own. */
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

  /** The sketch as the stage shows it: without the words that stand in a field over it. */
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

  /** The sketch with the words that are being written. */
  get withOpenText(): Sketch {
    const written = this.openText?.written();
    return written ? { ...this.sketch, ...written } : this.sketch;
  }

  /** Takes a tool into the hand. */
  take(tool: SketchTool): void {
    this.finishText();
    if (tool === 'pen' || tool === 'hl') toolMemory.inkTool = tool;
    this.tool = toolMemory.tool = tool;
    if (tool !== 'img') this.pictureId = undefined;
    if (tool !== 'lasso') this.selection = undefined;
    this.toolsChanged();
  }

  /** Picks parts of the sketch, or lets go of them. */
  pick(selection: SketchSelection | undefined): void {
    const isThere = selection && selectionBounds(this.sketch, selection);
    this.selection = isThere ? selection : undefined;
    this.toolsChanged();
  }

  /** Takes over the size of the stage. */
  measureStage(): void {
    const { back, stage } = this.sheet;
    back.classList.toggle('is-fill', sketchOrientation(this.sketch) === 'f');
    this.view.measure(stage.clientWidth, stage.clientHeight);
    this.redraw();
  }

  /** Shows a whole page, after the pages or the stage have changed. */
  fitStage(page?: number): void {
    this.measureStage();
    this.view.fitPage(page);
  }

  /** Has everything that shows the sketch drawn with the next frame. */
  redraw(): void {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      for (const draw of this.onDraw) draw();
      this.openText?.place();
    });
  }

  /** Has the tools drawn, and the frames around what is picked. */
  toolsChanged(): void {
    for (const draw of this.onTools) draw();
    this.redraw();
  }

  /** Nothing is drawn any more. */
  clear(): void {
    cancelAnimationFrame(this.#frame);
    this.onDraw.clear();
    this.onTools.clear();
  }
}
