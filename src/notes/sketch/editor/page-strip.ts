/*
 * Fills the strip with one button per page and a button that adds a page. A change of the tools
 * runs `follow`, which acts only when the setting and the `has-pages` class differ. Drawing starts
 * a timer instead, and `show` then rebuilds the whole strip from `whole`. `show` clears that
 * timer, so a direct call also replaces a waiting one.
 */
import { drawSmaller } from '#foundation/ui/draw-smaller.ts';
import { buildElement, makeButton, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { keepFocus } from '#foundation/ui/focus.ts';
import { sketchPaperColors } from '#notes/sketch/paint.ts';
import { sketchPagesMax } from '#plan/notes/sketch/limits.ts';
import { sketchPageCount, sketchPageSize } from '#plan/notes/sketch/pages.ts';
import { addPage } from './page-menu.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { toolMemory } from './tool-memory.ts';

const thumbnailWidth = 84;
const restMs = 400;

/**
 * Shows small images of the pages beside the stage if this is turned on. They are copied from `whole`, the canvas with
 * the whole sketch.
 */
export function showPageStrip(desk: SketchDesk, whole: HTMLCanvasElement): void {
  const { back, strip } = desk.sheet;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const thumbnail = (page: number): HTMLElement => {
    const { sketch, view } = desk;
    const { pw, ph } = sketchPageSize(sketch);
    // Capped at 2 to limit the pixels: a ratio of 3 still gives a canvas 168 pixels wide.
    const ratio = Math.min(2, devicePixelRatio || 1);
    const canvas = buildElement('canvas', {
      width: Math.round(thumbnailWidth * ratio),
      height: Math.round((thumbnailWidth * ratio * ph) / pw),
      'aria-hidden': 'true',
    });
    const surface = canvas.getContext('2d');
    const scale = whole.width / sketch.w;
    const [across, down] = sketch.dir === 'right' ? [page, 0] : [0, page];
    if (surface) {
      surface.fillStyle = sketchPaperColors[sketch.paper ?? 'white'];
      surface.fillRect(0, 0, canvas.width, canvas.height);
      // The source area is in pixels of `whole`, not sketch units. With a scale of 2, page 1 of a
      // downward sketch starts at 2 * `ph`.
      drawSmaller(surface, whole, [across * pw * scale, down * ph * scale, pw * scale, ph * scale]);
    }
    const isCurrent = page === view.page;
    const button = makeButton(
      isCurrent ? 'sk-thumb on' : 'sk-thumb',
      () => {
        view.fitPage(page);
        desk.redraw();
        show();
      },
      canvas,
      makeSpan('sk-thumb-number', page + 1),
    );
    button.ariaLabel = `Page ${page + 1}`;
    if (isCurrent) button.ariaCurrent = 'page';
    return button;
  };
  const show = () => {
    clearTimeout(timer);
    timer = undefined;
    // The timer may fire after the strip was hidden or removed.
    if (!toolMemory.showsPages || !strip.isConnected) return;
    const add = makeButton('sk-thumb-add', () => addPage(desk), '+');
    add.ariaLabel = add.title = 'Add a page';
    const count = sketchPageCount(desk.sketch);
    add.disabled = count >= sketchPagesMax;
    const pages = Array.from({ length: count }, (_, page) => thumbnail(page));
    keepFocus(strip, () => setChildren(strip, pages, add));
  };
  const follow = () => {
    if (back.classList.contains('has-pages') === toolMemory.showsPages) return;
    back.classList.toggle('has-pages', toolMemory.showsPages);
    setChildren(strip);
    show();
    desk.measureStage();
  };
  desk.onTools.add(follow);
  desk.onDraw.add(() => {
    // Later draws don't restart a running timer, so the strip also updates during continuous
    // drawing, about every 400 ms.
    if (toolMemory.showsPages) timer ??= setTimeout(show, restMs);
  });
  follow();
}
