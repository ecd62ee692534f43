import { clearDropMarks, currentDragItem, makeDraggable } from '#foundation/ui/drag.ts';
import { allowDrop, hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { BlockSide } from '#plan/pages/arrange-moves.ts';
import { type ArrangedPage, changeLayout, tileOf } from './arranged-page.ts';
import { followPress } from './follow-press.ts';

const blockKind = 'block';

/** What happens if a block is dropped at the pointer. */
export interface DropSpot {
  /** The side of the element at which the block will go. */
  side?: BlockSide;
  drop(layout: Dashboard, blockId: string): boolean;
}

/** Finds the drop spot for a pointer position within the element, given as fractions from 0 to 1. */
type SpotFinder = (across: number, down: number, blockId: string) => DropSpot | undefined;

const finders = new WeakMap<Element, SpotFinder>();

/** Lets blocks be dropped on an element of the canvas. */
export function acceptBlocks(element: HTMLElement, find: SpotFinder): void {
  finders.set(element, find);
}

interface Aim {
  element: HTMLElement;
  spot: DropSpot;
}

function aimAt(from: EventTarget | null, x: number, y: number, blockId: string): Aim | undefined {
  let element = from instanceof HTMLElement ? from : null;
  while (element && !finders.has(element)) element = element.parentElement;
  if (!element) return undefined;
  const { left, top, width, height } = element.getBoundingClientRect();
  const spot = finders.get(element)?.((x - left) / width, (y - top) / height, blockId);
  return spot && { element, spot };
}

const sideMarks: Record<BlockSide, string> = {
  above: 'order-above',
  below: 'order-below',
  left: 'order-before',
  right: 'order-after',
};

function markAim(aim: Aim | undefined): void {
  clearDropMarks();
  aim?.element.classList.add(aim.spot.side ? sideMarks[aim.spot.side] : 'drop-on');
}

function dropAt(aim: Aim | undefined, blockId: string, page: ArrangedPage): void {
  markAim(undefined);
  if (!aim || !changeLayout(page, 'Moved a block', (layout) => aim.spot.drop(layout, blockId))) return;
  // Below a tall block that is now lower, its new place may have moved out of sight. The dragging has to end first.
  requestAnimationFrame(() => {
    drawNow();
    glideTo(tileOf(blockId)?.querySelector('.arr-bar'), 'nearest');
  });
}

function draggedBlock(): string | undefined {
  const item = currentDragItem();
  return item?.kind === blockKind ? item.id : undefined;
}

/** Makes a canvas take dropped blocks, on the elements that were passed to `acceptBlocks`. */
export function bindBlockDrops(canvas: HTMLElement, page: ArrangedPage): void {
  const aimOf = ({ target, clientX, clientY }: DragEvent) => {
    const blockId = draggedBlock();
    return blockId === undefined ? undefined : aimAt(target, clientX, clientY, blockId);
  };
  canvas.addEventListener('dragover', (event) => {
    const aim = aimOf(event);
    markAim(aim);
    if (!aim) return;
    allowDrop(event);
  });
  canvas.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(canvas, event)) markAim(undefined);
  });
  canvas.addEventListener('drop', (event) => {
    const blockId = draggedBlock();
    if (blockId === undefined) return;
    event.preventDefault();
    dropAt(aimOf(event), blockId, page);
  });
}

// Within how many pixels of the window's edge a dragging finger scrolls the page, and by how many pixels per frame.
const scrollZone = 80;
const scrollStep = 12;

function scrollerOf(element: HTMLElement): Element | null {
  for (let at = element.parentElement; at; at = at.parentElement) {
    if (at.scrollHeight > at.clientHeight && /auto|scroll/.test(getComputedStyle(at).overflowY)) return at;
  }
  return document.scrollingElement;
}

/** A copy of the dragged block that follows the finger. */
function liftPicture(face: HTMLElement): HTMLElement {
  const { width } = face.getBoundingClientRect();
  const picture = face.cloneNode(true) as HTMLElement;
  picture.classList.add('drag-lift', 'arr-lift');
  picture.style.width = `${width}px`;
  document.body.append(picture);
  return picture;
}

/** Lets a finger drag a block by its grip. The browser's own dragging starts only after a long press, or not at all. */
function dragByTouch(grip: HTMLElement, face: HTMLElement, blockId: string, page: ArrangedPage): void {
  grip.addEventListener('pointerdown', (press) => {
    if (press.pointerType === 'mouse' || !press.isPrimary) return;
    const scroller = scrollerOf(face);
    const offset = press.clientX - face.getBoundingClientRect().left;
    let at = { x: press.clientX, y: press.clientY };
    let aim: Aim | undefined;
    let picture: HTMLElement | undefined;
    let frame = 0;

    const look = () => {
      aim = aimAt(document.elementFromPoint(at.x, at.y), at.x, at.y, blockId);
      markAim(aim);
    };
    const scroll = () => {
      const step = at.y < scrollZone ? -scrollStep : at.y > innerHeight - scrollZone ? scrollStep : 0;
      if (step) {
        scroller?.scrollBy(0, step);
        look();
      }
      frame = requestAnimationFrame(scroll);
    };
    const follow = ({ clientX, clientY }: PointerEvent) => {
      at = { x: clientX, y: clientY };
      if (!picture) {
        if (Math.hypot(clientX - press.clientX, clientY - press.clientY) < 4) return;
        picture = liftPicture(face);
        document.body.classList.add('is-dragging');
        frame = requestAnimationFrame(scroll);
      }
      picture.style.translate = `${clientX - offset}px ${clientY + 8}px`;
      look();
    };
    followPress(press, follow, (wasReleased) => {
      cancelAnimationFrame(frame);
      picture?.remove();
      document.body.classList.remove('is-dragging');
      dropAt(wasReleased ? aim : undefined, blockId, page);
    });
  });
}

/** Lets a block be dragged: with the mouse anywhere on it, with a finger only by its grip. */
export function dragBlock(face: HTMLElement, grip: HTMLElement, blockId: string, page: ArrangedPage): void {
  makeDraggable(face, blockId, blockKind);
  dragByTouch(grip, face, blockId, page);
}
