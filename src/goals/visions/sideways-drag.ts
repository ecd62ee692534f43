import './sideways-drag.css';
import { clearDropMarks } from '#foundation/ui/drag.ts';
import { edgeScroller } from '#foundation/ui/edge-scroll.ts';
import { afterClickOfRelease, keepMenuClosed } from '#foundation/ui/pointer-press.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';

/** A row of elements that can be reordered. */
export interface SidewaysRow {
  /** Returns all elements in their current order. */
  elements: () => HTMLElement[];
  /**
   * Called with the element before which the moved one was dropped, or undefined for the end. Not called if nothing has
   * moved.
   */
  drop: (before: HTMLElement | undefined) => void;
}

/** The distance after which a press becomes a drag. */
const startPx = 6;

/** Suppresses the click that follows the end of a drag. */
function swallowClick(): void {
  const stop = (event: MouseEvent) => {
    // This click comes from a key or from code, not from the drag.
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', stop, true);
  afterClickOfRelease(() => window.removeEventListener('click', stop, true));
}

/** A drag in progress. The element follows the pointer along its row. */
class SidewaysDrag {
  readonly #element: HTMLElement;
  readonly #row: SidewaysRow;
  /** The distance from the left edge of the element to the pointer. */
  readonly #hold: number;
  readonly #scrollAtEdge: ReturnType<typeof edgeScroller>;
  #at: { x: number; y: number };
  #moved = 0;
  #frame = 0;
  /** The element before which the dragged one would land, undefined for the end, or null if it would stay in place. */
  #before: HTMLElement | undefined | null = null;

  constructor(element: HTMLElement, row: SidewaysRow, { clientX: x, clientY: y }: PointerEvent) {
    this.#element = element;
    this.#row = row;
    this.#hold = x - element.getBoundingClientRect().left;
    this.#at = { x, y };
    this.#scrollAtEdge = edgeScroller(this.#at);
    element.classList.add('is-moving');
    this.#follow();
  }

  #follow = (): void => {
    if (this.#scrollAtEdge(this.#at)) this.move(this.#at);
    this.#frame = requestAnimationFrame(this.#follow);
  };

  move(at: { x: number; y: number }): void {
    this.#at = at;
    const element = this.#element;
    const { left } = element.getBoundingClientRect();
    this.#moved += at.x - this.#hold - left;
    element.style.translate = `${Math.round(this.#moved)}px`;

    const all = this.#row.elements();
    const others = all.filter((other) => other !== element);
    const before = others.find((other) => {
      const box = other.getBoundingClientRect();
      return box.left + box.width / 2 > at.x;
    });
    this.#before = before === all[all.indexOf(element) + 1] ? null : before;
    clearDropMarks();
    if (before) before.classList.toggle('order-before', this.#before !== null);
    else others.at(-1)?.classList.toggle('order-after', this.#before !== null);
  }

  end(drops: boolean): void {
    cancelAnimationFrame(this.#frame);
    this.#element.classList.remove('is-moving');
    this.#element.style.translate = '';
    clearDropMarks();
    if (drops) swallowClick();
    if (drops && this.#before !== null) this.#row.drop(this.#before);
  }
}

function moveByKey(element: HTMLElement, { elements, drop }: SidewaysRow, event: KeyboardEvent): void {
  if (!event.altKey || (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight')) return;
  event.preventDefault();
  event.stopPropagation();
  const all = elements();
  const at = all.indexOf(element);
  const to = event.key === 'ArrowLeft' ? at - 1 : at + 1;
  if (to < 0 || to >= all.length) return;
  drop(all[to > at ? to + 1 : to]);
  sayAloud(() => `${to + 1} of ${all.length}`);
}

/** Turns a press into a drag once the pointer has moved a few pixels. */
function followPress(element: HTMLElement, row: SidewaysRow, press: PointerEvent): void {
  const over = new AbortController();
  let drag: SidewaysDrag | undefined;
  const finish = (drops: boolean) => {
    over.abort();
    drag?.end(drops);
  };
  const onMove = ({ clientX: x, clientY: y, buttons }: PointerEvent) => {
    // The release happened outside the window, or a redraw has removed the element.
    if (buttons === 0 || !element.isConnected) return finish(false);
    if (!drag && Math.max(Math.abs(x - press.clientX), Math.abs(y - press.clientY)) < startPx) return;
    drag ??= new SidewaysDrag(element, row, press);
    drag.move({ x, y });
  };
  window.addEventListener('pointermove', onMove, over);
  window.addEventListener('pointerup', () => finish(true), over);
  window.addEventListener('pointercancel', () => finish(false), over);
  keepMenuClosed(over.signal);
}

/** Makes an element movable within its row, by mouse, by finger, and with Alt and the arrow keys. */
export function bindSidewaysDrag(element: HTMLElement, row: SidewaysRow): void {
  element.classList.add('moves-sideways');
  element.setAttribute('aria-keyshortcuts', 'Alt+ArrowLeft Alt+ArrowRight');
  element.addEventListener('keydown', (event) => moveByKey(element, row, event));
  // The browser's own drag and drop would end the pointer events.
  element.addEventListener('dragstart', (event) => event.preventDefault());
  element.addEventListener('pointerdown', (press) => {
    if (press.button === 0 && press.isPrimary) followPress(element, row, press);
  });
}
