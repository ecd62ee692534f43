import './floating.css';
import { giveFocusBack, holdTab, noteOpener } from './focus.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { afterPointerUp, endPressHere } from './pointer-press.ts';
import { standInFor } from './standing-for.ts';

/** What floats over everything else beside the control it was opened from: a menu, a picker. */
export interface FloatingOptions {
  element: HTMLElement;
  /** Where it stands. A press on it is left to it, and it gets the focus back. */
  anchor: HTMLElement;
  /** The edge that it shares with its anchor. */
  align?: 'left' | 'right';
  /** How near to the edge of the window it may come, in pixels. */
  margin?: number;
  /** Puts it where it belongs, in place of below or above its anchor; called again when its size changes. */
  place?: (() => void) | undefined;
  /** It is about to close: what is typed in it can still be saved. */
  onClosing?: (() => void) | undefined;
  /** A press beside it has closed it, and is over. */
  onPressBeside?: (() => void) | undefined;
  /** It has closed, whatever closed it. */
  onClose?: (() => void) | undefined;
}

interface Floating extends FloatingOptions {
  close: () => void;
  /** Its anchor as it stands on the page now, which may have been drawn anew. */
  anchorNow: () => HTMLElement;
}

const anchorGap = 6;

// The one in front last. Another stays open only while the next one was opened from within it.
const floating: Floating[] = [];

/** How far down the page can be seen: a keyboard on the screen may cover its foot. */
function seenBottom(): number {
  const { visualViewport: seen, innerHeight } = window;
  return seen ? Math.min(innerHeight, seen.offsetTop + seen.height) : innerHeight;
}

/** Puts an element below its anchor, or above it where there is no room below. */
function placeAtAnchor({ element, anchor, align = 'left', margin = 8 }: FloatingOptions): void {
  const { left, right, top, bottom } = anchor.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = element;
  const x = align === 'left' ? left : right - width;
  const below = bottom + anchorGap;
  const fits = below + height <= seenBottom() - margin;
  element.style.left = `${Math.round(Math.max(margin, Math.min(x, window.innerWidth - margin - width)))}px`;
  element.style.top = `${Math.round(fits ? below : Math.max(margin, top - anchorGap - height))}px`;
}

/** Moves an element up as far as it takes to keep its foot in sight. */
function keepInSight({ element, margin = 8 }: FloatingOptions): void {
  const { top, bottom } = element.getBoundingClientRect();
  const over = bottom - (seenBottom() - margin);
  if (over > 0) element.style.top = `${Math.round(Math.max(margin, top - over))}px`;
}

/** Opens a floating element and gives what closes it. What it was not opened from closes first. */
export function openFloating(options: FloatingOptions): () => void {
  const { element, anchor, place, onClosing, onClose } = options;
  closeFloating((open) => !open.element.contains(anchor));

  const opener = noteOpener(anchor);
  const anchorNow = () => (opener && standInFor(opener)) ?? anchor;
  const keepUp = place ?? (() => keepInSight(options));
  // A keyboard that comes or goes moves what the anchor stands in.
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
    // What was opened from within it goes with it.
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
  // Keys pressed in it are meant for nothing behind it.
  element.addEventListener('keydown', (event) => event.stopPropagation());
  return close;
}

/** Closes what floats: everything, or the foremost ones as long as they are to close. */
export function closeFloating(isToClose: (open: Floating) => boolean = () => true): void {
  for (let front = floating.at(-1); front && isToClose(front); front = floating.at(-1)) front.close();
}

/** Whether something happens in a sheet that was opened after what floats, and lies over it. */
function isInSheetOver({ element }: Floating, { target }: Event): boolean {
  const sheet = target instanceof Element ? target.closest('.key-sheet-back') : null;
  if (!sheet) return false;
  return (element.compareDocumentPosition(sheet) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

const escapeUses = new WeakMap<EventTarget, () => boolean>();

/**
 * Lets a control use the Escape key that is pressed in it before anything around it closes by it. The handler tells
 * whether it had a use for the key.
 */
export function takeEscape(element: HTMLElement, handler: () => boolean): void {
  escapeUses.set(element, handler);
}

/** Lets the Escape key fold away what a button within an element has opened there. */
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

/** Closes what the press is beside of, from the front on. That is all that the press does. */
function closeBeside(event: Event): void {
  const path = event.composedPath();
  closeFloating((open) => {
    if (path.includes(open.element) || path.includes(open.anchorNow())) return false;
    if (isInSheetOver(open, event)) return false;
    endPressHere(event);
    // What follows may redraw the page, which would take away what is being pressed.
    if (open.onPressBeside) afterPointerUp(open.onPressBeside);
    return true;
  });
}

if (typeof document !== 'undefined') {
  // Before any sheet or window listens, so that what floats over them has the keys first.
  window.addEventListener('keydown', onKey, true);
  document.addEventListener('pointerdown', closeBeside, true);
}
