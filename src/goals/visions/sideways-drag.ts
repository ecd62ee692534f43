import './sideways-drag.css';
import { edgeScroller } from '#foundation/ui/edge-scroll.ts';
import { afterClickOfRelease } from '#foundation/ui/pointer-press.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';

/** A row whose elements can be put into another order. */
export interface SidewaysRow {
  /** All of them, in their order. */
  elements: () => HTMLElement[];
  /** Given what the moved one is to stand before; nothing at the end. Not called when it stays where it is. */
  drop: (before: HTMLElement | undefined) => void;
}

/** Closer than that it is still a press. */
const startPx = 6;

const marks = ['lands-before', 'lands-after'];

function clearMarks(): void {
  for (const marked of document.querySelectorAll(marks.map((name) => `.${name}`).join())) {
    marked.classList.remove(...marks);
  }
}

/** Keeps the click that ends a drag from pressing anything. */
function swallowClick(): void {
  const stop = (event: MouseEvent) => {
    // A key has clicked, or the program.
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', stop, true);
  afterClickOfRelease(() => window.removeEventListener('click', stop, true));
}

/** An element on its way along its row, under the pointer. */
class SidewaysDrag {
  readonly #element: HTMLElement;
  readonly #row: SidewaysRow;
  /** Where the pointer holds it. */
  readonly #hold: number;
  readonly #scrollAtEdge: ReturnType<typeof edgeScroller>;
  #at: { x: number; y: number };
  #moved = 0;
  #frame = 0;
  /** What it would land before, or null for nowhere else than it is. */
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
    clearMarks();
    if (before) before.classList.toggle('lands-before', this.#before !== null);
    else others.at(-1)?.classList.toggle('lands-after', this.#before !== null);
  }

  end(drops: boolean): void {
    cancelAnimationFrame(this.#frame);
    this.#element.classList.remove('is-moving');
    this.#element.style.translate = '';
    clearMarks();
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

/** Moves an element along with the pointer that presses it, from a few pixels on until that is released. */
function followPress(element: HTMLElement, row: SidewaysRow, press: PointerEvent): void {
  const over = new AbortController();
  let drag: SidewaysDrag | undefined;
  const finish = (drops: boolean) => {
    over.abort();
    drag?.end(drops);
  };
  const onMove = ({ clientX: x, clientY: y, buttons }: PointerEvent) => {
    // It was released where nobody was told, or a redraw has taken the element away.
    if (buttons === 0 || !element.isConnected) return finish(false);
    if (!drag && Math.max(Math.abs(x - press.clientX), Math.abs(y - press.clientY)) < startPx) return;
    drag ??= new SidewaysDrag(element, row, press);
    drag.move({ x, y });
  };
  window.addEventListener('pointermove', onMove, over);
  window.addEventListener('pointerup', () => finish(true), over);
  window.addEventListener('pointercancel', () => finish(false), over);
}

/** Lets an element be put elsewhere in its row: by mouse, by finger, and with Alt and the arrow keys. */
export function bindSidewaysDrag(element: HTMLElement, row: SidewaysRow): void {
  element.classList.add('moves-sideways');
  element.setAttribute('aria-keyshortcuts', 'Alt+ArrowLeft Alt+ArrowRight');
  element.addEventListener('keydown', (event) => moveByKey(element, row, event));
  // The browser's own dragging would take the pointer away.
  element.addEventListener('dragstart', (event) => event.preventDefault());
  element.addEventListener('pointerdown', (press) => {
    if (press.button === 0 && press.isPrimary) followPress(element, row, press);
  });
}
