import { nameOf } from './focus-after-redraw.ts';
import { rowMark } from './held-rows.ts';
import { controls } from './pointer-press.ts';
import { expectMoves } from './second-press.ts';
import { isBehindWindow, isWindowOpen } from './windows.ts';

/*
 * A hand that has set out keeps its aim. So when something has just moved, a press is for what the person saw in its
 * place. Whatever moves rows or fields keeps a picture of where they were, and presses follow it for a moment.
 */

/** A row or a control, and where it was at some moment. */
export interface Place {
  readonly element: HTMLElement;
  /** By which it is found again when it was redrawn. */
  readonly identity: string | undefined;
  /** The window or the page that it is in. This stays when its content is redrawn. */
  readonly around: Element | null;
  readonly box: DOMRect;
}

/** Where things were before some of them moved. */
interface Picture {
  readonly places: readonly Place[];
  /** When the person could see that it is outdated. */
  outdatedAt: number;
  /** For how long after that nobody can have aimed at what is there now. */
  readonly reactionMs: number;
  /** For how long a hand may still be on its way. Until then, a press is for what it hits more in the middle. */
  readonly onTheWayMs: number;
}

const rows = `[${rowMark}]`;
const surroundings = '[role="dialog"], main';

/** The pictures that presses can still follow, the oldest first. */
let pictures: Picture[] = [];
/** What the current press is for if that has moved: an element, or null if it is gone. */
let meant: Element | null | undefined;
/** The record of the row that was pressed last. */
let lastPressed: string | undefined;

/** What a row or a control is called. This stays the same when it is redrawn. */
function identityOf(element: HTMLElement): string | undefined {
  const record = element.closest<HTMLElement>('[data-record]')?.dataset.record;
  return element.matches(controls) ? `${record}\n${nameOf(element)}` : record;
}

/** Where an element is now. */
export function placeOf(element: HTMLElement): Place {
  const [identity, around] = [identityOf(element), element.closest(surroundings)];
  return { element, identity, around, box: element.getBoundingClientRect() };
}

/** All rows that are visible now. */
export function rowsInSight(): Place[] {
  const places = [...document.querySelectorAll<HTMLElement>(rows)].map(placeOf);
  return places.filter(({ box }) => box.bottom > 0 && box.top < innerHeight);
}

function followFromNow(picture: Picture): void {
  picture.outdatedAt = Number.POSITIVE_INFINITY;
  // On a busy page, the person sees the change later.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      picture.outdatedAt = performance.now();
    }),
  );
}

/** To be called when things leave their places. The times are those of a `Picture`. */
export function aimAtFormerPlaces(
  places: readonly Place[],
  reactionMs: number,
  onTheWayMs = reactionMs,
): void {
  // Nobody has seen what moves behind a window.
  if (isWindowOpen() && places.every(({ element }) => isBehindWindow(element))) return;
  expectMoves();
  const picture = { places, outdatedAt: 0, reactionMs, onTheWayMs };
  pictures.push(picture);
  followFromNow(picture);
}

/** The element itself, or the nearest one that has replaced it. */
function elementNow({ element, identity, around, box }: Place): HTMLElement | undefined {
  if (element.isConnected) return element;
  const distance = (each: Element) => Math.abs(each.getBoundingClientRect().top - box.top);
  return [...(around ?? document).querySelectorAll<HTMLElement>(element.matches(rows) ? rows : controls)]
    .filter((each) => identityOf(each) === identity)
    .sort((one, other) => distance(one) - distance(other))[0];
}

/** How far a press is from the middle of something, compared to its height. People aim at the middle. */
const missBy = (y: number, { top, height }: DOMRect): number => Math.abs(y - top - height / 2) / height;

function meantBy(
  target: Element,
  { clientX: x, clientY: y, timeStamp }: PointerEvent,
): Element | null | undefined {
  pictures = pictures.filter(({ outdatedAt, onTheWayMs }) => timeStamp <= outdatedAt + onTheWayMs);
  const isAt = ({ box: { left, right, top, bottom } }: Place) =>
    x >= left && x < right && y >= top && y < bottom;
  const picture = pictures.find(({ places }) => places.some(isAt));
  // A row can contain others.
  const former = picture?.places.findLast(isAt);
  if (!picture || !former) return;
  const { element, around, box } = former;
  const isRow = element.matches(rows);
  const there = target.closest<HTMLElement>(controls);
  // What has opened over it is meant itself. But a form may have become smaller.
  if (target.closest(surroundings) !== around && !target.contains(around)) return;
  // So is a heading under which rows scroll.
  if (isRow && there && !there.closest(rows)) return;

  const canBeAimed = there && timeStamp > picture.outdatedAt + picture.reactionMs;
  const now = elementNow(former);
  if (!now) return isRow ? null : undefined;
  const { left, top } = now.getBoundingClientRect();
  const [wayX, wayY] = [left - box.left, top - box.top];
  if (Math.hypot(wayX, wayY) < 1) return;
  if (canBeAimed && missBy(y, there.getBoundingClientRect()) <= missBy(y, box)) return;
  // The person hasn't noticed yet that anything has moved, so that also holds for the next press.
  followFromNow(picture);
  // A control may have become narrower.
  if (now.matches(controls)) return now;
  return document.elementsFromPoint(x + wayX, y + wayY).find((each) => now.contains(each)) ?? null;
}

function onPointerDown(event: PointerEvent): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  meant = meantBy(target, event);
  const { record } = (meant ?? target).closest<HTMLElement>(rows)?.dataset ?? {};
  if (meant?.contains(target)) meant = undefined;
  // Nobody means to take back what they have just ticked.
  else if (meant && record !== undefined && record === lastPressed) meant = null;
  lastPressed = record;
}

function onMouseDown(event: MouseEvent): void {
  // Otherwise, what is there now would get the focus. But a row can still be dragged.
  const isDragged = event.target instanceof Element && event.target.closest('[draggable="true"]');
  if (meant !== undefined && !isDragged) event.preventDefault();
}

function onClick(event: MouseEvent): void {
  const { detail, ctrlKey, metaKey, shiftKey } = event;
  // A click with detail 0 comes from a key or from code.
  if (meant === undefined || detail === 0) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const element = meant;
  meant = undefined;
  if (!element) return;
  // As the browser would press it.
  element.closest<HTMLElement>(controls)?.focus();
  const keys = { ctrlKey, metaKey, shiftKey };
  element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...keys }));
  if (element instanceof HTMLSelectElement) element.showPicker?.();
}

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', onPointerDown, { capture: true, passive: true });
  window.addEventListener('mousedown', onMouseDown, true);
  window.addEventListener('click', onClick, true);
  // Whoever scrolls, writes or goes to another page looks at what comes. A finger that scrolls is no longer a press.
  for (const type of ['wheel', 'pointercancel', 'hashchange', 'beforeinput'] as const) {
    window.addEventListener(type, () => (pictures = []), { capture: true, passive: true });
  }
}
