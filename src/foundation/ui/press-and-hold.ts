import './press-and-hold.css';

/** What happens while a button is held. */
interface Hold {
  /** How long the button must be held, in milliseconds. */
  readonly afterMs: number;
  /** Called when the button has been held long enough. */
  open(): void;
  /** Called when the pointer moves afterwards. */
  follow?(x: number, y: number): void;
  /** Called when the pointer is released afterwards. */
  release?(x: number, y: number): void;
}

/** The distance within which a pointer still holds the button. A finger always moves a little. */
const steadyWithin = 10;
const swallowMs = 500;

// Not stored per button, because a redraw can replace the button before the click at the end of the hold.
let swallowsUntil = 0;

/** Makes a button do something else when it is held. A short press works as usual. */
export function bindHold(button: HTMLElement, { afterMs, open, follow, release }: Hold): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let isHeld = false;

  const begin = (pointerId: number) => {
    isHeld = true;
    swallowsUntil = Number.POSITIVE_INFINITY;
    open();
    try {
      button.setPointerCapture(pointerId);
    } catch {
      // The pointer is already gone. What was opened can still be tapped.
    }
  };
  const end = () => {
    clearTimeout(timer);
    if (isHeld) swallowsUntil = performance.now() + swallowMs;
    isHeld = false;
  };

  button.classList.toggle('has-hold', follow !== undefined);
  button.addEventListener('contextmenu', (event) => event.preventDefault());
  button.addEventListener('pointerdown', ({ button: pressed, clientX, clientY, pointerId }) => {
    swallowsUntil = 0;
    if (pressed !== 0) return;
    start = { x: clientX, y: clientY };
    clearTimeout(timer);
    timer = setTimeout(() => {
      // On a busy page this is late, and the release may be waiting to be told.
      timer = setTimeout(() => begin(pointerId));
    }, afterMs);
  });
  button.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (isHeld) follow?.(clientX, clientY);
    else if (Math.hypot(clientX - start.x, clientY - start.y) > steadyWithin) clearTimeout(timer);
  });
  button.addEventListener('pointerup', ({ clientX, clientY }) => {
    const wasHeld = isHeld;
    end();
    if (wasHeld) release?.(clientX, clientY);
  });
  button.addEventListener('pointercancel', end);
  button.addEventListener(
    'click',
    (event) => {
      if (performance.now() >= swallowsUntil) return;
      swallowsUntil = 0;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
