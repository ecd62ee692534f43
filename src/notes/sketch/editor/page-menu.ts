import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { keepFocus } from '#foundation/ui/focus.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { sketchPaperColors } from '#notes/sketch/paint.ts';
import type { PageShape, Paper, Ruling, Sketch } from '#plan/document/sketch-types.ts';
import { sketchExtent } from '#plan/notes/sketch/bounds.ts';
import { sketchPagesMax } from '#plan/notes/sketch/limits.ts';
import {
  addSketchPage,
  changeSketchDirection,
  changeSketchOrientation,
  fillPageSize,
  type PageDirection,
  type PageSize,
  sketchDirection,
  sketchOrientation,
  sketchPageCount,
} from '#plan/notes/sketch/pages.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { toolMemory } from './tool-memory.ts';
import { choiceRow, popRow, toggleToolPopover } from './tool-popover.ts';

const fillMargin = 4;
const shapeNames: Readonly<Record<PageShape, string>> = { p: 'portrait', l: 'landscape', f: 'full-screen' };

/** The size of a page that fills the stage of the editor in full-screen mode. */
export function measureFillPage({ back, stage }: SketchDesk['sheet'], leastWidth = 0): PageSize {
  const fills = back.classList.contains('is-fill');
  back.classList.add('is-fill');
  const { clientWidth, clientHeight } = stage;
  back.classList.toggle('is-fill', fills);
  return fillPageSize(clientWidth - fillMargin, clientHeight - fillMargin, leastWidth);
}

/** Applies a change of the pages, and shows one of them. */
function applyPages(desk: SketchDesk, sketch: Sketch, page?: number): void {
  desk.put(sketch);
  desk.fitStage(page);
  desk.toolsChanged();
}

/** Adds a page at the end and shows it. */
export function addPage(desk: SketchDesk): void {
  const sketch = addSketchPage(desk.sketch);
  if (sketch) applyPages(desk, sketch, sketchPageCount(sketch) - 1);
}

function changeShape(desk: SketchDesk, shape: PageShape): void {
  const { sketch, sheet } = desk;
  const reach = sketchDirection(sketch) === 'down' ? sketchExtent(sketch).x : 0;
  const changed = changeSketchOrientation(
    sketch,
    shape,
    shape === 'f' ? measureFillPage(sheet, reach) : undefined,
  );
  if (!changed) {
    showPlainToast(`The drawing doesn’t fit a ${shapeNames[shape]} page`);
    return;
  }
  toolMemory.pageShape = shape;
  applyPages(desk, changed);
}

function changeDirection(desk: SketchDesk, direction: PageDirection): void {
  const changed = changeSketchDirection(desk.sketch, direction);
  if (!changed) {
    const [past, way] = direction === 'right' ? ['down', 'right'] : ['across', 'down'];
    showPlainToast(`The drawing runs past one page ${past}, so pages can’t go ${way}`);
    return;
  }
  toolMemory.direction = direction;
  // `dir` is set explicitly, even if undefined, because the default direction isn't stored and the old value would
  // otherwise remain.
  applyPages(desk, { ...changed, dir: changed.dir } as Sketch);
}

const outline = (shape: PageShape) => makeSpan(`sk-shape is-${shape}`);
const swatch = (paper: Paper) => {
  const dot = makeSpan('sk-paper');
  dot.style.background = sketchPaperColors[paper];
  return dot;
};

function menuRows(desk: SketchDesk): HTMLElement[] {
  const { sketch, view } = desk;
  const count = sketchPageCount(sketch);
  const add = makeButton('mini-btn', () => addPage(desk), '+ Add a page');
  add.disabled = count >= sketchPagesMax;
  return [
    choiceRow(
      'Page',
      [
        { value: 'p', label: [outline('p'), 'Portrait'] },
        { value: 'l', label: [outline('l'), 'Landscape'] },
        { value: 'f', label: [outline('f'), 'Fill screen'] },
      ],
      sketchOrientation(sketch),
      (shape) => changeShape(desk, shape as PageShape),
    ),
    choiceRow(
      'Pages go',
      [
        { value: 'down', label: '↓ Down' },
        { value: 'right', label: '→ Right' },
      ],
      sketchDirection(sketch),
      (direction) => changeDirection(desk, direction as PageDirection),
    ),
    popRow('Pages', add, makeSpan('sk-page-count', `Page ${view.page + 1} of ${count}`)),
    choiceRow<Ruling>(
      'Lines',
      [
        { value: 'blank', label: 'Blank' },
        { value: 'lined', label: 'Lined' },
        { value: 'grid', label: 'Grid' },
        { value: 'dots', label: 'Dots' },
      ],
      sketch.bg ?? 'blank',
      (ruling) => {
        toolMemory.ruling = ruling;
        desk.put({ bg: ruling === 'blank' ? undefined : ruling });
        desk.toolsChanged();
      },
    ),
    choiceRow<Paper>(
      'Paper',
      [
        { value: 'white', label: [swatch('white'), 'White'] },
        { value: 'cream', label: [swatch('cream'), 'Cream'] },
        { value: 'dark', label: [swatch('dark'), 'Dark'] },
      ],
      sketch.paper ?? 'white',
      (paper) => {
        toolMemory.paper = paper;
        desk.put({ paper: paper === 'white' ? undefined : paper });
        desk.toolsChanged();
      },
    ),
  ];
}

/** Opens the page options of the sketch. The menu stays open, so that several can be tried. */
export function openPageMenu(desk: SketchDesk, anchor: HTMLElement): void {
  const rows = makeDiv('sk-rows');
  const show = () => {
    if (rows.isConnected) keepFocus(rows, () => setChildren(rows, menuRows(desk)));
    else desk.onTools.delete(show);
  };
  toggleToolPopover(desk, anchor, 'Page', () => {
    setChildren(rows, menuRows(desk));
    return rows;
  });
  desk.onTools.add(show);
}
