import './floating.css';
import { makeDiv } from './element.ts';
import { noteOpener } from './focus.ts';
import { standInFor } from './focus-after-redraw.ts';
import { afterPointerUp, controls } from './pointer-press.ts';
import { drawNow } from './redraw.ts';
import { openWindow, takeEscape } from './windows.ts';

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
  /** Whether it covers the page, as on a phone, instead of floating beside its anchor. */
  isCovering?: boolean;
  /** Places the element, instead of putting it below or above its anchor. Also called when its size changes. */
  place?: (() => void) | undefined;
  /** Called just before it closes. Text in its fields can still be saved. */
  onClosing?: (() => void) | undefined;
  /** Whether it stays open when the person presses outside, because something in it needs an answer. */
  staysOnPress?: (() => boolean) | undefined;
  /** Called after a press outside has closed it, at the end of the press and before its click. */
  onPressBeside?: (() => void) | undefined;
  /** Called after it has closed for any reason. */
  onClose?: (() => void) | undefined;
}

const anchorGap = 6;

/** The lower end of the visible area. An on-screen keyboard may cover the foot of the page. */
function seenBottom(): number {
  const { visualViewport: seen, innerHeight } = window;
  return seen ? Math.min(innerHeight, seen.offsetTop + seen.height) : innerHeight;
}

/**
 * Places an element below its anchor, or above it if there isn't enough room below. Its style can ask for further room
 * by a margin, for what appears at its lower end later.
 */
function placeAtAnchor({ element, anchor, align = 'left', margin = 8 }: FloatingOptions): void {
  const { left, right, top, bottom } = anchor.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = element;
  const room = Number.parseFloat(getComputedStyle(element).marginBottom);
  const x = align === 'left' ? left : right - width;
  const below = bottom + anchorGap;
  const lowest = seenBottom() - margin - height;
  const y = below <= lowest ? below : top - anchorGap - height;
  element.style.left = `${Math.round(Math.max(margin, Math.min(x, window.innerWidth - margin - width)))}px`;
  element.style.top = `${Math.round(Math.max(margin, Math.min(y, lowest - room)))}px`;
}

/** Moves an element up if its lower end is out of sight. */
function keepInSight({ element, margin = 8 }: FloatingOptions): void {
  const { top, bottom } = element.getBoundingClientRect();
  const over = bottom - (seenBottom() - margin);
  if (over > 0) element.style.top = `${Math.round(Math.max(margin, top - over))}px`;
}

/** The floating element that each control has opened last, and what closes it like a press outside. */
const lastOf = new WeakMap<HTMLElement, { element: HTMLElement; leave: () => void }>();

/** For a control that is pressed again: closes the floating element that it has opened. Returns whether there was one. */
export function closeFloatingOf(anchor: HTMLElement): boolean {
  const last = lastOf.get(anchor);
  if (!last?.element.isConnected) return false;
  last.leave();
  return true;
}

/**
 * Opens a floating element and returns the function that closes it. Other floating elements are closed first, except
 * for those that this one was opened from.
 */
export function openFloating(options: FloatingOptions): () => void {
  const { element, anchor, isCovering, place, onClosing, staysOnPress, onPressBeside, onClose } = options;
  const keepUp = place ?? (() => keepInSight(options));
  const growth = new ResizeObserver(keepUp);
  const covering = new AbortController();
  element.classList.add('floating');
  const opened = openWindow({
    box: element,
    backdrop: isCovering ? makeDiv('floating-backdrop', element) : undefined,
    anchor,
    focus: null,
    onClosing: () => {
      growth.disconnect();
      covering.abort();
      onClosing?.();
    },
    staysOnPress,
    onPressElsewhere: onPressBeside && ((press) => beforeClick(press, onPressBeside)),
    onClose,
  });
  // When the on-screen keyboard opens or closes, the anchor can move.
  const follow = () => {
    const now = opened.anchorNow;
    if (place || !now?.isConnected) keepUp();
    else placeAtAnchor({ ...options, anchor: now });
  };
  if (place) place();
  else placeAtAnchor(options);
  growth.observe(element);
  window.visualViewport?.addEventListener('resize', follow, covering);
  const leave = () => {
    if (staysOnPress?.()) return;
    opened.close();
    onPressBeside?.();
  };
  lastOf.set(anchor, { element, leave });
  return opened.close;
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
    // The action may have already switched on what the person presses.
    const isDone = standIn.ariaPressed === 'true' && pressed.control.ariaPressed === 'false';
    if (!isDone) standIn.click();
  };
  window.addEventListener('click', onClick, { capture: true, signal: isOver.signal });
  // Not every press ends with a click.
  afterPointerUp(run);
}
