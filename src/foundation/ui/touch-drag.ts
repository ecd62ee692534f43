import { edgeScroller, type Point } from './edge-scroll.ts';
import { liftedCopy } from './lifted-copy.ts';
import { keepMenuClosed } from './pointer-press.ts';
import { swipeLockPx } from './swipe.ts';

/** An element that can be dragged by touch. */
export interface TouchDragged {
  element: HTMLElement;
  begin: () => void;
  /** Called once when the drag has ended, wherever that is. */
  end: () => void;
}

const holdMs = 500;

const beforeDrop = new Set<() => void>();

/** Registers a function that runs before an item that was dragged by touch is dropped, even where nothing takes it. */
export function onTouchDrop(settle: () => void): void {
  beforeDrop.add(settle);
}

/** A drag by touch. It dispatches the same drag events to drop targets as a drag by mouse. */
class FingerDrag {
  readonly #copy: HTMLElement;
  readonly #offset: Point;
  readonly #scrollAtEdge: (at: Point) => boolean;
  #at: Point;
  #over: Element | null = null;
  #isTaken = false;
  #frame = 0;

  constructor(source: HTMLElement, { left, top, width }: DOMRect, start: Point) {
    this.#copy = liftedCopy(source, width);
    this.#offset = { x: start.x - left, y: start.y - top };
    this.#scrollAtEdge = edgeScroller(start);
    this.#at = start;
    document.body.classList.add('is-carrying');
    this.#follow();
  }

  #tell(type: string, target: Element | null, relatedTarget: Element | null = null): boolean {
    const { x: clientX, y: clientY } = this.#at;
    const event = new DragEvent(type, { bubbles: true, cancelable: true, clientX, clientY, relatedTarget });
    return target ? !target.dispatchEvent(event) : false;
  }

  #follow = (): void => {
    this.#scrollAtEdge(this.#at);
    this.move(this.#at);
    this.#frame = requestAnimationFrame(this.#follow);
  };

  move(point: Point): void {
    this.#at = point;
    this.#copy.style.translate = `${point.x - this.#offset.x}px ${point.y - this.#offset.y}px`;
    const target = document.elementFromPoint(point.x, point.y);
    if (target !== this.#over) this.#tell('dragleave', this.#over, target);
    this.#over = target;
    this.#isTaken = this.#tell('dragover', target);
  }

  end(drops: boolean): void {
    cancelAnimationFrame(this.#frame);
    this.#copy.remove();
    document.body.classList.remove('is-carrying');
    if (drops) {
      for (const settle of beforeDrop) settle();
      if (this.#isTaken) this.#tell('drop', this.#over);
    }
    this.#tell('dragleave', this.#over);
  }
}

/**
 * Lets elements be dragged by touch after a long press. `find` returns the draggable element that a touched element
 * belongs to. If the browser starts its own drag, it cancels the touch, and this drag doesn't start.
 */
export function watchTouchDrags(find: (touched: Element) => TouchDragged | undefined): void {
  // If no listener could prevent the first touch, browsers wouldn't let a drag keep the page from scrolling. This also
  // holds for the grid of the calendar.
  document.addEventListener('touchstart', (event) => follow(event, find), { capture: true, passive: false });
}

function follow(
  { target, touches, timeStamp: since }: TouchEvent,
  find: Parameters<typeof watchTouchDrags>[0],
) {
  const [touch] = touches;
  const dragged = target instanceof Element && touches.length === 1 ? find(target) : undefined;
  if (!target || !touch || !dragged) return;
  const start = { x: touch.clientX, y: touch.clientY };
  const box = dragged.element.getBoundingClientRect();
  // A redraw may remove the element under the finger. The browser still sends its touch events to that element, but
  // they no longer bubble to the page. So the listeners are added to the element itself.
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  let drag: FingerDrag | undefined;

  const finish = (drops: boolean) => {
    listening.abort();
    if (!drag) return;
    try {
      drag.end(drops);
    } finally {
      dragged.end();
    }
  };
  const onMove = (event: TouchEvent) => {
    const [now] = event.touches;
    if (!now || event.touches.length > 1) return finish(false);
    const point = { x: now.clientX, y: now.clientY };
    const isHeld = event.timeStamp - since >= holdMs && event.cancelable;
    // Firefox scrolls the page during the whole drag, unless this is prevented from the first movement on.
    if (isHeld) event.preventDefault();
    if (!drag) {
      if (Math.hypot(point.x - start.x, point.y - start.y) < swipeLockPx) return;
      // An early movement is scrolling or swiping.
      if (!isHeld) return finish(false);
      dragged.begin();
      drag = new FingerDrag(dragged.element, box, start);
    }
    event.stopImmediatePropagation();
    drag.move(point);
  };
  target.addEventListener('touchmove', (event) => onMove(event as TouchEvent), {
    ...options,
    passive: false,
  });
  target.addEventListener(
    'touchend',
    (event) => {
      if (drag) event.stopImmediatePropagation();
      finish(true);
    },
    options,
  );
  target.addEventListener('touchcancel', () => finish(false), options);
  keepMenuClosed(listening.signal);
}
