import './floating.css';
import { giveFocusBack, holdTab, noteOpener } from './focus.ts';
import { standInFor } from './focus-after-redraw.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { afterPointerUp, controls, endPressHere } from './pointer-press.ts';
import { drawNow } from './redraw.ts';

/**
 * Options of an element that floats above everything else, beside the control that opened it, such as a menu or a
 * picker.
 */
export interface FloatingOptions {
  element: HTMLElement;
  /**
   * The control that it is placed at. Pressing it doesn't close the floating element, and it gets the focus back at the
   * end.
   */
  anchor: HTMLElement;
  /** The edge of the anchor that it is aligned with. */
  align?: 'left' | 'right';
  /** The smallest distance to the edge of the window, in pixels. */
  margin?: number;
  /** Places the element, instead of putting it below or above its anchor. Also called when its size changes. */
  place?: (() => void) | undefined;
  /** Called just before it closes. Text in its fields can still be saved. */
  onClosing?: (() => void) | undefined;
  /** Called after a press outside has closed it, at the end of the press and before its click. */
  onPressBeside?: (() => void) | undefined;
  /** Whether a press outside only closes it, even if it is on a control. */
  takesPressBeside?: boolean | undefined;
  /** Called after it has closed for any reason. */
  onClose?: (() => void) | undefined;
}

interface Floating extends FloatingOptions {
  close: () => void;
  /** The anchor, or the element that replaced it in a redraw. */
  anchorNow: () => HTMLElement;
}

const anchorGap = 6;

// The front one is last. The others stay open only if the next one was opened from within them.
const floating: Floating[] = [];

/** The lower end of the visible area. An on-screen keyboard may cover the foot of the page. */
function seenBottom(): number {
  const { visualViewport: seen, innerHeight } = window;
  return seen ? Math.min(innerHeight, seen.offsetTop + seen.height) : innerHeight;
}

/** Places an element below its anchor, or above it if there isn't enough room below. */
function placeAtAnchor({ element, anchor, align = 'left', margin = 8 }: FloatingOptions): void {
  const { left, right, top, bottom } = anchor.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = element;
  const x = align === 'left' ? left : right - width;
  const below = bottom + anchorGap;
  const fits = below + height <= seenBottom() - margin;
  element.style.left = `${Math.round(Math.max(margin, Math.min(x, window.innerWidth - margin - width)))}px`;
  element.style.top = `${Math.round(fits ? below : Math.max(margin, top - anchorGap - height))}px`;
}

/** Moves an element up if its lower end is out of sight. */
function keepInSight({ element, margin = 8 }: FloatingOptions): void {
  const { top, bottom } = element.getBoundingClientRect();
  const over = bottom - (seenBottom() - margin);
  if (over > 0) element.style.top = `${Math.round(Math.max(margin, top - over))}px`;
}

/**
 * Opens a floating element and returns the function that closes it. Other floating elements are closed first, except
 * for those that this one was opened from.
 */
export function openFloating(options: FloatingOptions): () => void {
  const { element, anchor, place, onClosing, onClose } = options;
  closeFloating((open) => !open.element.contains(anchor));

  const opener = noteOpener(anchor);
  const anchorNow = () => (opener && standInFor(opener)) ?? anchor;
  const keepUp = place ?? (() => keepInSight(options));
  // When the on-screen keyboard opens or closes, the anchor can move.
  const follow = () => {
    const now = anchorNow();
    if (place || !now.isConnected) keepUp();
    else placeAtAnchor({ ...options, anchor: now });
  };
  const growth = new ResizeObserver(keepUp);
  const covering = new AbortController();
  const close = () => {
    const at = floating.indexOf(entry);
    if (at < 0) return;
    // Elements that were opened from within this one close with it.
    for (const inner of floating.slice(at + 1).reverse()) inner.close();
    floating.splice(at, 1);
    growth.disconnect();
    covering.abort();
    releaseBack();
    const hadFocus = element.contains(document.activeElement);
    onClosing?.();
    element.remove();
    if (hadFocus) giveFocusBack(opener);
    onClose?.();
  };
  const entry = { ...options, close, anchorNow };
  floating.push(entry);
  const releaseBack = pushOverlayHistory(close);
  element.classList.add('floating');
  document.body.append(element);
  if (place) place();
  else placeAtAnchor(options);
  growth.observe(element);
  window.visualViewport?.addEventListener('resize', follow, covering);
  // Keys that are pressed in it must not trigger anything behind it.
  element.addEventListener('keydown', (event) => event.stopPropagation());
  return close;
}

/** Closes all floating elements, or with `isToClose` those in front until one isn't to be closed. */
export function closeFloating(isToClose: (open: Floating) => boolean = () => true): void {
  for (let front = floating.at(-1); front && isToClose(front); front = floating.at(-1)) front.close();
}

/** Whether an event is in a sheet that was opened later than a floating element, and lies above it. */
function isInSheetOver({ element }: Floating, { target }: Event): boolean {
  const sheet = target instanceof Element ? target.closest('.key-sheet-back') : null;
  if (!sheet) return false;
  return (element.compareDocumentPosition(sheet) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

const escapeUses = new WeakMap<EventTarget, () => boolean>();

/**
 * Lets a control handle the Escape key before something around it closes. The handler returns whether it did something.
 */
export function takeEscape(element: HTMLElement, handler: () => boolean): void {
  escapeUses.set(element, handler);
}

/** Makes Escape collapse what a button within an element has expanded there. */
export function foldByEscape(element: HTMLElement, button: HTMLElement): void {
  takeEscape(element, () => {
    if (button.ariaExpanded !== 'true') return false;
    button.focus();
    button.click();
    return true;
  });
}

function onEscape(event: KeyboardEvent): boolean {
  if (event.isComposing) return false;
  if (event.composedPath().some((target) => escapeUses.get(target)?.())) return true;
  const front = floating.at(-1);
  if (!front || isInSheetOver(front, event)) return false;
  front.close();
  return true;
}

function onKey(event: KeyboardEvent): void {
  if (event.key === 'Escape') {
    if (!onEscape(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (event.key === 'Tab') {
    const front = floating.at(-1);
    if (!front || isInSheetOver(front, event)) return;
    holdTab(front.element, event);
    event.stopImmediatePropagation();
  }
}

/**
 * Runs an action when the current press ends, before its click. If the action redraws the pressed control, the new one
 * gets the click: the old one would still save or change what was there before.
 */
function beforeClick({ target }: Event, action: () => void): void {
  const pressed = noteOpener(target instanceof Element ? target.closest(controls) : null);
  const isOver = new AbortController();
  const run = () => {
    if (isOver.signal.aborted) return;
    isOver.abort();
    action();
  };
  const onClick = (click: MouseEvent) => {
    if (click.detail === 0) return;
    run();
    drawNow();
    const standIn = pressed && standInFor(pressed);
    if (!standIn || standIn === pressed.control) return;
    click.preventDefault();
    click.stopImmediatePropagation();
    standIn.click();
  };
  window.addEventListener('click', onClick, { capture: true, signal: isOver.signal });
  // Not every press ends with a click.
  afterPointerUp(run);
}

/**
 * Closes the floating elements that a press is outside of, starting with the front one. The press has no other effect,
 * unless it is on a control.
 */
function closeBeside(event: Event): void {
  const path = event.composedPath();
  closeFloating((open) => {
    if (path.includes(open.element) || path.includes(open.anchorNow())) return false;
    if (isInSheetOver(open, event)) return false;
    endPressHere(event, open.takesPressBeside);
    if (open.onPressBeside) beforeClick(event, open.onPressBeside);
    return true;
  });
}

if (typeof document !== 'undefined') {
  // On the capture phase of the window, so that floating elements get keys before the sheets and windows below them.
  window.addEventListener('keydown', onKey, true);
  document.addEventListener('pointerdown', closeBeside, true);
}
