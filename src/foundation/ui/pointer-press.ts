let isPointerDown = false;
let dragStart: DragEvent | undefined;
const waiting = new Set<() => void>();

function runWaiting(): void {
  const actions = [...waiting];
  waiting.clear();
  for (const action of actions) action();
}

/** The next press may have begun by now: its end runs them. */
function runWaitingUnlessPressed(): void {
  if (!isPointerDown) runWaiting();
}

function onPress(event: MouseEvent): void {
  // The release of another button may never be told: the system's own menu takes it.
  if (event.button !== 0) return;
  isPointerDown = true;
  dragStart = undefined;
}

function onRelease(): void {
  if (!isPointerDown) return;
  isPointerDown = false;
  // On the next task: the click that belongs to the press comes first.
  setTimeout(runWaitingUnlessPressed);
}

/** The release of a press that opened a menu may never be told either: the menu is the system's own, and took it. */
function onChoice({ target }: Event): void {
  if (target instanceof HTMLSelectElement) onRelease();
}

function onDragStart(event: DragEvent): void {
  dragStart = event;
}

/**
 * A press that becomes a drag of the browser's own is told as cancelled, yet goes on until the drop: a redraw would take
 * away what is being dragged, and where it is to be dropped.
 */
function onCancel(): void {
  if (!dragStart || dragStart.defaultPrevented) {
    onRelease();
    return;
  }
  const isOver = new AbortController();
  const end = () => {
    isOver.abort();
    onRelease();
  };
  // What has left the page is not told that its drag has ended; but the pointer tells nothing during a drag.
  for (const type of ['drop', 'dragend', 'pointermove', 'pointerdown'] as const) {
    window.addEventListener(type, end, { capture: true, signal: isOver.signal });
  }
}

if (typeof document !== 'undefined') {
  // After a touch has ended the browser tells of it once more as of a mouse, and only then does a field lose the focus.
  for (const type of ['pointerdown', 'mousedown'] as const) document.addEventListener(type, onPress, true);
  for (const type of ['pointerup', 'mouseup'] as const) document.addEventListener(type, onRelease, true);
  document.addEventListener('change', onChoice, true);
  document.addEventListener('pointercancel', onCancel, true);
  document.addEventListener('dragstart', onDragStart, true);
}

const typedIn = 'textarea, input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"])';

/** Whether the focus is on its way from a field to another control. */
export function isLeavingField(): boolean {
  // Which event is being handled, this alone tells.
  const { event } = window;
  // One that the program made moves no focus.
  if (!event?.isTrusted) return false;
  if (event.type === 'blur' || event.type === 'focusout') return true;
  return event.type === 'change' && event.target instanceof Element && event.target.matches(typedIn);
}

/**
 * Runs an action now, or once the person has done what they are at: when the pointer press that is going on has ended,
 * click included, and the focus has come to where it is going. A redraw in the middle would take away what is being
 * pressed or gone to. An action that waits already waits once.
 */
export function afterPointerUp(action: () => void): void {
  if (isPointerDown) waiting.add(action);
  else if (isLeavingField()) {
    waiting.add(action);
    setTimeout(runWaitingUnlessPressed);
  } else action();
}

/**
 * Runs an action once the click has come that the end of a press brings. On a busy page the next press can come before
 * anything that waits, and its click is another.
 */
export function afterClickOfRelease(action: () => void): void {
  const isOver = new AbortController();
  const end = () => {
    if (isOver.signal.aborted) return;
    isOver.abort();
    action();
  };
  window.addEventListener('pointerdown', end, { capture: true, signal: isOver.signal });
  setTimeout(end);
}

/**
 * Calls back when the person presses beside the window that lies on a scrim. A press that begins in the window, as in
 * marking its text, or ends there, is none.
 */
export function onPressBeside(scrim: HTMLElement, action: () => void): void {
  let isPressBeside = false;
  scrim.addEventListener('pointerdown', (event) => {
    isPressBeside = event.target === scrim;
  });
  scrim.addEventListener('pointerup', (event) => {
    isPressBeside &&= event.target === scrim;
  });
  // Whoever is writing in the window stays there until the press is known to be one beside it.
  scrim.addEventListener('mousedown', (event) => {
    if (event.target === scrim) event.preventDefault();
  });
  scrim.addEventListener('click', (event) => {
    if (event.target !== scrim || !isPressBeside) return;
    const { activeElement } = document;
    // A field that is being edited saves when it is left.
    if (activeElement instanceof HTMLElement && scrim.contains(activeElement)) activeElement.blur();
    action();
  });
}

const controls =
  'a, button, input, select, textarea, label, summary, [contenteditable="true"], [role="button"]';

/**
 * Ends the press that is going on with what it has done by now: what lies under the pointer is not pressed too,
 * unless it is a control.
 */
export function endPressHere({ target }: Event): void {
  if (!isPointerDown || (target instanceof Element && target.closest(controls))) return;
  const isOver = new AbortController();
  const keep = (event: MouseEvent) => {
    // A key has clicked, or the program.
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const listening = { capture: true, signal: isOver.signal };
  window.addEventListener('click', keep, listening);
  // On a busy page the next press can come before anything that waits.
  window.addEventListener('pointerdown', () => isOver.abort(), listening);
  afterPointerUp(() => isOver.abort());
}

const doubleClickMs = 300;

function takeNoNotice(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Has what is left of a press go unnoticed once it was answered: the second half of a double click, or the key that is
 * still held down. By now something else may lie there, which the person has not seen yet.
 */
export function answerOnce(): void {
  const clicks = new AbortController();
  const onClick = (event: MouseEvent) => {
    if (event.detail > 1) takeNoNotice(event);
  };
  window.addEventListener('click', onClick, { capture: true, signal: clicks.signal });
  setTimeout(() => clicks.abort(), doubleClickMs);

  const keys = new AbortController();
  const onKey = (event: KeyboardEvent) => {
    if (event.repeat) takeNoNotice(event);
    else keys.abort();
  };
  window.addEventListener('keydown', onKey, { capture: true, signal: keys.signal });
}

/** The page itself, or the window that lies over it. */
function layerOf(target: EventTarget | null): Element | undefined {
  const { body } = document;
  for (let part = target instanceof Element ? target : null; part; part = part.parentElement) {
    if (part.parentElement === body) return part;
  }
  return undefined;
}

/** Where the clicks that follow each other at one place have begun. */
let firstClick: { layer: Element | undefined; x: number; y: number } | undefined;

/** So far may the clicks of a double click lie apart. */
const seriesPx = 40;

/**
 * Some people click everything twice. What the first click has opened or closed is not pressed by the second, and keeps
 * the focus; a window that was only drawn anew is pressed.
 */
function onPartOfSeries(event: MouseEvent): void {
  const layer = layerOf(event.target);
  const { detail, clientX: x, clientY: y } = event;
  if (detail === 1) firstClick = { layer, x, y };
  // A first touch that became no click is counted, too: what was clicked before it lay elsewhere.
  if (detail < 2 || !firstClick || Math.hypot(x - firstClick.x, y - firstClick.y) > seriesPx) return;
  const first = firstClick.layer;
  if (!layer || !first || layer === first || layer.classList[0] === first.classList[0]) return;
  if (event.type === 'mousedown') event.preventDefault();
  else takeNoNotice(event);
}

if (typeof document !== 'undefined') {
  for (const type of ['mousedown', 'click', 'dblclick'] as const) {
    window.addEventListener(type, onPartOfSeries, true);
  }
}
