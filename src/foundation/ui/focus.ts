import { afterPointerUp, isLeavingField } from './pointer-press.ts';
import { type ControlIdentity, identify, successorsOf } from './standing-for.ts';

const reachable = 'a[href], button, input, select, textarea, [tabindex], [contenteditable="true"]';

/** Whether the Tab key stops at a control. */
function isTabStop(control: HTMLElement): boolean {
  // What is written in stops it without saying so.
  const takesTab = control.tabIndex >= 0 || (control.isContentEditable && !control.hasAttribute('tabindex'));
  return (
    takesTab &&
    !control.matches(':disabled') &&
    !control.closest('[inert]') &&
    control.checkVisibility({ visibilityProperty: true })
  );
}

// The field that was left for the window around it.
let leftField: HTMLElement | undefined;

/** Leaves the field that the person is in for the window around it. The Tab key goes on from the field. */
export function leaveFieldFor(root: HTMLElement): void {
  const { activeElement } = document;
  root.focus({ preventScroll: true });
  if (!(activeElement instanceof HTMLElement)) return;
  leftField = activeElement;
  const forget = () => {
    leftField = undefined;
  };
  root.addEventListener('blur', forget, { once: true });
}

/** Where the Tab key stops within an element, in the order in which it is going. */
function stopsOnWay(root: HTMLElement, { shiftKey }: KeyboardEvent): HTMLElement[] {
  const stops = [...root.querySelectorAll<HTMLElement>(reachable)].filter(isTabStop);
  return shiftKey ? stops.reverse() : stops;
}

/** Leaves the field that the person is in for the page. The Tab key goes on from the field. */
export function leaveField(): void {
  const { activeElement: field, body } = document;
  if (!(field instanceof HTMLElement)) return;
  field.blur();
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const forget = () => waiting.abort();
  window.addEventListener('focusin', forget, options);
  window.addEventListener('pointerdown', forget, options);
  // Browsers go on from where the field was last pressed, which on the way back leads into it again.
  const goOn = (event: KeyboardEvent) => {
    if (event.key !== 'Tab') return;
    forget();
    const stops = stopsOnWay(body, event);
    const next = field.isConnected && stops[stops.indexOf(field) + 1];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
  window.addEventListener('keydown', goOn, options);
}

/** Keeps the Tab key within a window that covers the page: after the last stop comes the first. */
export function holdTab(root: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return;
  const stops = stopsOnWay(root, event);
  const active = document.activeElement;
  const from = active === root ? leftField : active;
  const at = from instanceof HTMLElement ? stops.indexOf(from) : -1;
  // Short of the end the browser finds the way by itself.
  if (active !== root && root.contains(active) && at !== stops.length - 1) return;
  event.preventDefault();
  (stops[at + 1] ?? stops[0])?.focus();
}

/** Gives an element the focus, and tells whether it took it. What holds controls takes it until it is left. */
function takesFocus(element: HTMLElement): boolean {
  const isWithin = () => document.activeElement !== document.body;
  element.focus({ preventScroll: true });
  if (isWithin() || element.matches(reachable)) return isWithin();
  element.tabIndex = -1;
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
  element.focus({ preventScroll: true });
  return isWithin();
}

/** Gives the focus to what took the place of a control, unless something else has it by now. */
export function passFocusOn(identity: ControlIdentity): void {
  if (document.activeElement !== document.body) return;
  for (const next of successorsOf(identity)) if (takesFocus(next)) return;
}

/** Whether the person sees where the focus is: not when they have scrolled away from it, or point at things. */
export function isFocusSeen(control = document.activeElement): boolean {
  if (!control?.matches(':focus-visible')) return false;
  const { top, bottom, left, width } = control.getBoundingClientRect();
  // Columns are swiped away to the side; an edge of one stays.
  const middle = left + width / 2;
  return bottom > 0 && top < window.innerHeight && middle > 0 && middle < window.innerWidth;
}

/** Scrolls to where the focus is, as far as it takes to see it. */
export function showFocus(): void {
  const { activeElement, body } = document;
  // Something as tall as a day of the calendar is in sight anyway; to have more of it there would only move the page.
  if (!activeElement || activeElement === body || activeElement.clientHeight > window.innerHeight / 2) return;
  activeElement.scrollIntoView({ block: 'nearest' });
}

/** Notes what is marked in a field of text; the way back marks it in the field that has the focus by then. */
function noteMarkedText(control: HTMLElement): () => void {
  if (!(control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement)) return () => {};
  const { type, value, selectionStart, selectionEnd } = control;
  // Fields for numbers and days tell of no place in them.
  if (selectionStart === null) return () => {};
  return () => {
    const next = document.activeElement;
    if (!(next instanceof HTMLInputElement || next instanceof HTMLTextAreaElement)) return;
    if (next.type === type && next.value === value) next.setSelectionRange(selectionStart, selectionEnd);
  };
}

let passings = 0;

/**
 * Gives the focus to what took the place of a control, once the drawing is whole; what was in sight stays so. When another
 * control has lost the focus since, only what took its place is meant.
 */
function passFocusOnSoon(identity: ControlIdentity, wasSeen: boolean, markText?: () => void): void {
  passings += 1;
  const mine = passings;
  queueMicrotask(() => {
    if (mine !== passings) return;
    passFocusOn(identity);
    markText?.();
    if (wasSeen) showFocus();
  });
}

// What is to be drawn once the focus has moved on, with the element that it is in.
const dueRedraws = new Map<() => void, HTMLElement>();
let comingRedraw: (() => void) | undefined;

function redrawDue(): void {
  const due = [...dueRedraws];
  dueRedraws.clear();
  for (const [redraw, root] of due) redrawNow(root, redraw);
}

const edited = 'input, textarea, select, [contenteditable="true"]';

/**
 * Draws a part of an element that holds the focus. When the control that has it does not outlast that, the focus goes to
 * what took its place; a field that is being edited saves first.
 */
export function redrawPart(root: HTMLElement, redraw: () => void): void {
  const { activeElement } = document;
  if (!(activeElement instanceof HTMLElement) || activeElement.matches(edited)) {
    redrawNow(root, redraw);
    return;
  }
  const identity = identify(activeElement, root);
  const wasSeen = isFocusSeen(activeElement);
  redraw();
  if (document.activeElement !== activeElement) passFocusOnSoon(identity, wasSeen);
}

function redrawNow(root: HTMLElement, redraw: () => void): void {
  const { activeElement } = document;
  const isWithin = activeElement !== root && root.contains(activeElement);
  const identity = isWithin && activeElement instanceof HTMLElement && identify(activeElement, root);
  const wasSeen = identity && isFocusSeen(identity.control);
  const markText = identity ? noteMarkedText(identity.control) : undefined;
  if (identity) {
    comingRedraw = redraw;
    identity.control.blur();
    comingRedraw = undefined;
  }
  redraw();
  // After the buttons that stand in for menus are there.
  if (identity) passFocusOnSoon(identity, wasSeen, markText);
}

/**
 * Redraws what is in an element. A field that is being edited saves first, so that the drawing shows it; and the focus
 * then stands on what took the place of the control that had it. A redraw that the leaving of a field asks for waits
 * until the person is where they are going: it would bring the field back, or take away what they press.
 */
export function keepFocus(root: HTMLElement, redraw: () => void): void {
  // The field is left for this very drawing.
  if (redraw === comingRedraw) return;
  if (!isLeavingField()) {
    redrawNow(root, redraw);
    return;
  }
  dueRedraws.set(redraw, root);
  afterPointerUp(redrawDue);
}

/** Notes what a window is opened from, which is to have the focus back. */
export function noteOpener(control: Element | null = document.activeElement): ControlIdentity | undefined {
  const { body } = document;
  if (!(control instanceof HTMLElement) || control === body) return undefined;
  return identify(control, control.closest<HTMLElement>('[role="dialog"], main') ?? body);
}

/** Gives the focus back to what a window was opened from. When all of that is gone, reading goes on at the page. */
export function giveFocusBack(opener: ControlIdentity | undefined): void {
  if (opener?.root.isConnected) passFocusOn(opener);
  if (document.activeElement === document.body)
    document.querySelector('main')?.focus({ preventScroll: true });
}

const steps: Readonly<Record<string, (at: number, count: number) => number>> = {
  ArrowDown: (at, count) => (at + 1) % count,
  ArrowUp: (at, count) => (at <= 0 ? count - 1 : at - 1),
  Home: () => 0,
  End: (_at, count) => count - 1,
};

/**
 * Moves the focus through a list by the arrow keys, from the last to the first and back. Tells whether the key was
 * one of these.
 */
export function moveFocus(items: readonly HTMLElement[], key: string): boolean {
  const step = steps[key];
  if (!step || !items.length) return false;
  items[step(items.indexOf(document.activeElement as HTMLElement), items.length)]?.focus();
  return true;
}

/** Moves the focus through buttons that stand in rows, by the arrow keys. Tells whether the key was one of these. */
export function moveFocusInRows(items: readonly HTMLElement[], key: string): boolean {
  const at = items.indexOf(document.activeElement as HTMLElement);
  if (at < 0) return false;
  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    items[at + (key === 'ArrowLeft' ? -1 : 1)]?.focus();
    return true;
  }
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return false;
  const from = items[at]?.getBoundingClientRect() ?? new DOMRect();
  const beyond = items
    .map((item) => ({ item, box: item.getBoundingClientRect() }))
    .filter(({ box }) => (key === 'ArrowUp' ? box.bottom <= from.top : box.top >= from.bottom));
  const distance = ({ box }: { box: DOMRect }) =>
    Math.abs(box.top - from.top) * 100 + Math.abs(box.left - from.left);
  beyond.sort((one, other) => distance(one) - distance(other))[0]?.item.focus();
  return true;
}

/** Lets the arrow keys move the focus through the buttons of a grid, of which the Tab key needs to reach only one. */
export function bindGridKeys(grid: HTMLElement, buttons: string): void {
  grid.addEventListener('keydown', (event) => {
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    if (moveFocusInRows([...grid.querySelectorAll<HTMLElement>(buttons)], event.key)) event.preventDefault();
  });
}

/** Lets the arrow keys move the focus through a strip of tabs; Enter opens the one that has it. */
export function bindTabKeys(strip: HTMLElement): HTMLElement {
  strip.addEventListener('keydown', (event) => {
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const tabs = [...strip.querySelectorAll<HTMLElement>('[role="tab"]')];
    if (moveFocusInRows(tabs, event.key)) event.preventDefault();
  });
  return strip;
}

const radioSteps: Readonly<Record<string, -1 | 1>> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  ArrowRight: 1,
  ArrowDown: 1,
};

/** Lets the arrow keys choose among buttons of which one is chosen, as they do among such fields. */
export function bindRadioKeys(group: HTMLElement): void {
  group.addEventListener('keydown', (event) => {
    const step = radioSteps[event.key];
    if (!step || event.altKey || event.ctrlKey || event.metaKey) return;
    const radios = [...group.querySelectorAll<HTMLElement>('[role="radio"]')];
    const next = radios.at((radios.indexOf(document.activeElement as HTMLElement) + step) % radios.length);
    event.preventDefault();
    next?.focus();
    next?.click();
  });
}
