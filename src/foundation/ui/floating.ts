import './floating.css';
import { makeDiv } from './element.ts';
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
  /** Called when a press outside closes it. */
  onPressBeside?: ((press: Event) => void) | undefined;
  /** Called after it has closed for any reason. */
  onClose?: (() => void) | undefined;
}

const anchorGap = 6;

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

/** Moves an element back into the window where its lower or right end is out of sight. */
function keepInSight({ element, margin = 8 }: FloatingOptions): void {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const below = bottom - (seenBottom() - margin);
  const beside = right - (window.innerWidth - margin);
  if (below > 0) element.style.top = `${Math.round(Math.max(margin, top - below))}px`;
  if (beside > 0) element.style.left = `${Math.round(Math.max(margin, left - beside))}px`;
}

/**
 * Opens a floating element and returns the function that closes it. Other floating elements are closed first, except
 * for those that this one was opened from.
 */
export function openFloating(options: FloatingOptions): () => void {
  const { element, anchor, isCovering, place, onClosing, onPressBeside, onClose } = options;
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
    onPressElsewhere: onPressBeside,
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
