import { edgeScroller, type Point } from './edge-scroll.ts';
import { liftedCopy } from './lifted-copy.ts';
import { swipeLockPx } from './swipe.ts';

/** Something that a finger can drag. */
export interface TouchDragged {
  element: HTMLElement;
  begin: () => void;
  /** Called once, wherever the drag ends. */
  end: () => void;
}

const holdMs = 500;

const beforeDrop = new Set<() => void>();

/** Registers what is to be settled before something that a finger has carried is dropped. */
export function onTouchDrop(settle: () => void): void {
  beforeDrop.add(settle);
}

/** A drag that a finger has begun. Drop targets are told of it as they are of one by mouse. */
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
    if (drops && this.#isTaken) {
      for (const settle of beforeDrop) settle();
      this.#tell('drop', this.#over);
    }
    this.#tell('dragleave', this.#over);
  }
}

/**
 * Lets things be dragged by a finger that has rested on them; `find` gives what an element that is touched belongs
 * to. Where the browser begins a drag of its own by then, it takes the touch away, and this one does not begin.
 */
export function watchTouchDrags(find: (touched: Element) => TouchDragged | undefined): void {
  document.addEventListener('touchstart', (event) => follow(event, find), { capture: true, passive: true });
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
  // A redraw may take the element away under the finger. What the finger does is told to it all the same, to nothing
  // around it though.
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
    if (!drag) {
      if (Math.hypot(point.x - start.x, point.y - start.y) < swipeLockPx) return;
      // It scrolls, or swipes.
      if (event.timeStamp - since < holdMs || !event.cancelable) return finish(false);
      dragged.begin();
      drag = new FingerDrag(dragged.element, box, start);
    }
    event.preventDefault();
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
}
