import { type ControlIdentity, identify, standInFor, successorsOf } from './focus-after-redraw.ts';
import { afterPointerUp, isLeavingField } from './pointer-press.ts';

const reachable = 'a[href], button, input, select, textarea, [tabindex], [contenteditable="true"]';

/** Whether the Tab key stops at a control. */
function isTabStop(control: HTMLElement): boolean {
  // Editable text is a tab stop even though its `tabIndex` may be -1.
  const takesTab = control.tabIndex >= 0 || (control.isContentEditable && !control.hasAttribute('tabindex'));
  return (
    takesTab &&
    !control.matches(':disabled') &&
    !control.closest('[inert]') &&
    control.checkVisibility({ visibilityProperty: true })
  );
}

// The field that lost the focus to the window around it.
let leftField: HTMLElement | undefined;

/** Moves the focus from the current field to the window around it. Tab then continues after the field. */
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

/** The tab stops within an element, in the direction of the pressed key. */
function stopsOnWay(root: HTMLElement, { shiftKey }: KeyboardEvent): HTMLElement[] {
  const stops = [...root.querySelectorAll<HTMLElement>(reachable)].filter(isTabStop);
  return shiftKey ? stops.reverse() : stops;
}

/** Removes the focus from the current field. Tab then continues after the field. */
export function leaveField(): void {
  const { activeElement: field, body } = document;
  if (!(field instanceof HTMLElement)) return;
  const left = identify(field, body);
  field.blur();
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const forget = () => waiting.abort();
  window.addEventListener('focusin', forget, options);
  window.addEventListener('pointerdown', forget, options);
  // Browsers continue from where the field was last pressed, so Shift+Tab would lead back into it.
  const goOn = (event: KeyboardEvent) => {
    if (event.key !== 'Tab') return;
    forget();
    const stops = stopsOnWay(body, event);
    // Leaving a field can draw it anew.
    const now = standInFor(left);
    const next = now && stops[stops.indexOf(now) + 1];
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
  // Before the last stop, the browser handles the key.
  if (active !== root && root.contains(active) && at !== stops.length - 1) return;
  event.preventDefault();
  (stops[at + 1] ?? stops[0])?.focus();
}

/**
 * Tries to focus an element, and returns whether something has the focus then. An element that isn't focusable by
 * itself becomes so until it loses the focus.
 */
function takesFocus(element: HTMLElement): boolean {
  const isWithin = () => document.activeElement !== document.body;
  element.focus({ preventScroll: true });
  if (isWithin() || element.matches(reachable)) return isWithin();
  element.tabIndex = -1;
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
  element.focus({ preventScroll: true });
  return isWithin();
}

/**
 * Focuses the control that has replaced another one, or what comes closest to it. Does nothing if something else has
 * the focus.
 */
function passFocusOn(identity: ControlIdentity): void {
  if (document.activeElement !== document.body) return;
  for (const next of successorsOf(identity)) if (takesFocus(next)) return;
}

/**
 * Whether the person can see where the focus is. It isn't visible after they have scrolled away, or while they use the
 * mouse.
 */
export function isFocusSeen(control = document.activeElement): boolean {
  if (!control?.matches(':focus-visible')) return false;
  const { top, bottom, left, width } = control.getBoundingClientRect();
  // If a column was swiped to the side, an edge of it stays visible. So the middle of the control counts.
  const middle = left + width / 2;
  return bottom > 0 && top < window.innerHeight && middle > 0 && middle < window.innerWidth;
}

/** Scrolls just as far as needed to show the focused element. */
export function showFocus(): void {
  const { activeElement, body } = document;
  // A very tall element, such as a day in the calendar, is partly visible anyway. Scrolling to it would only move the
  // page.
  if (!activeElement || activeElement === body || activeElement.clientHeight > window.innerHeight / 2) return;
  activeElement.scrollIntoView({ block: 'nearest' });
}

/**
 * Remembers the selected text of a field. The returned function selects it again in the field that has the focus then.
 */
export function noteMarkedText(control: HTMLElement): () => void {
  if (!(control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement)) return () => {};
  const { type, value, selectionStart, selectionEnd } = control;
  // Number fields don't tell what is selected in them. After the Tab key it is all, and typing replaces it.
  const isAllMarked = type === 'number' && value !== '' && String(getSelection()) === value;
  return () => {
    const next = document.activeElement;
    if (!(next instanceof HTMLInputElement || next instanceof HTMLTextAreaElement) || next.type !== type)
      return;
    if (isAllMarked) next.select();
    else if (selectionStart !== null && next.value === value)
      next.setSelectionRange(selectionStart, selectionEnd);
  };
}

let passings = 0;

/**
 * Focuses the control that has replaced another one, after drawing is complete. If the old one was in sight, the new
 * one is scrolled into view. If this is called again before then, only the last call counts.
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

// Redraws that wait until the focus has moved on, each with the element that it draws.
const dueRedraws = new Map<() => void, HTMLElement>();
let comingRedraw: (() => void) | undefined;

function redrawDue(): void {
  const due = [...dueRedraws];
  dueRedraws.clear();
  for (const [redraw, root] of due) redrawNow(root, redraw);
}

const edited = 'input, textarea, select, [contenteditable="true"]';

/**
 * Redraws part of an element that contains the focus. If the focused control is removed, its replacement gets the
 * focus. A field that is being edited is saved first.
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
  // In a microtask, because short menus are turned into buttons only after the redraw.
  if (identity) passFocusOnSoon(identity, wasSeen, markText);
}

/**
 * Redraws the content of an element and keeps the focus: the control that replaces the focused one gets it. A field
 * that is being edited is saved first, so that the redraw shows its new value.
 *
 * If the redraw is caused by leaving a field, it waits until the focus has moved on. Otherwise it would bring the field
 * back, or remove what the person is pressing.
 */
export function keepFocus(root: HTMLElement, redraw: () => void): void {
  // The field has only lost the focus because of this very redraw.
  if (redraw === comingRedraw) return;
  if (!isLeavingField()) {
    redrawNow(root, redraw);
    return;
  }
  dueRedraws.set(redraw, root);
  afterPointerUp(redrawDue);
}

/**
 * Remembers the control that a window is opened from, to return the focus to it later. Undefined if there is none, and
 * the focus is on the page as a whole.
 */
export function noteOpener(control: Element | null = document.activeElement): ControlIdentity | undefined {
  const { body } = document;
  if (!(control instanceof HTMLElement) || control === body || control.localName === 'main') return undefined;
  return identify(control, control.closest<HTMLElement>('[role="dialog"], main') ?? body);
}

/**
 * Returns the focus to the control that a window was opened from. If nothing of it is left, the main part of the page
 * gets the focus, so that screen readers continue there.
 */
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

/** Moves the focus within a list by arrow keys, Home and End, and wraps around at both ends. */
export function moveFocus(items: readonly HTMLElement[], event: KeyboardEvent): void {
  const step = steps[event.key];
  if (!step || !items.length) return;
  items[step(items.indexOf(document.activeElement as HTMLElement), items.length)]?.focus();
  event.preventDefault();
}

/** Moves the focus by arrow keys within buttons that are arranged in rows. Returns whether the key was one of these. */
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

/**
 * Lets the arrow keys move the focus between the buttons of a grid, so that only one of them needs to be a tab stop.
 */
export function bindGridKeys(grid: HTMLElement, buttons: string): void {
  grid.addEventListener('keydown', (event) => {
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    if (moveFocusInRows([...grid.querySelectorAll<HTMLElement>(buttons)], event.key)) event.preventDefault();
  });
}

/** Lets the arrow keys move the focus between tabs. Enter opens the focused tab. */
export function bindTabKeys(strip: HTMLElement): HTMLElement {
  bindGridKeys(strip, '[role="tab"]');
  return strip;
}

const radioSteps: Readonly<Record<string, -1 | 1>> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  ArrowRight: 1,
  ArrowDown: 1,
};

/** Lets the arrow keys choose between buttons with the role "radio", as with native radio buttons. */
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
