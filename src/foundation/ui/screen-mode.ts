import type { ScreenKind } from '#foundation/basic-types.ts';
import { Signal } from '#foundation/signals.ts';

/** The media query for windows with the phone layout. Paper is about as narrow, but can't be scrolled or pressed. */
export const phoneWidthQuery = 'screen and (max-width: 53.75em)';

let forced: ScreenKind | undefined;

// Cached, because a redraw asks hundreds of times. Each query list updates itself when the window changes.
const asked = new Map<string, MediaQueryList>();

function isWindow(query: string): boolean {
  const known = asked.get(query) ?? window.matchMedia(query);
  asked.set(query, known);
  return known.matches;
}

/** Whether the window is as narrow as a phone. */
export function isPhoneWidth(): boolean {
  try {
    return isWindow(phoneWidthQuery);
  } catch {
    return false;
  }
}

/** Whether the window is so narrow that sheets fill its width. Style sheets ask for `@media (width < 45em)`. */
export function isSheetWidth(): boolean {
  return isWindow('(width < 45em)');
}

/** Whether the window is wider than on a laptop. */
export function isWideWindow(): boolean {
  return isWindow('(min-width: 100em)');
}

const narrowPage = new Signal(false);

/**
 * Whether the page has less room than two columns need, on a phone or beside the sidebar. Style sheets ask the same
 * with `@container page (width < 48rem)`.
 */
export function isNarrowPage(): boolean {
  return narrowPage.value;
}

/** Keeps `isNarrowPage` up to date with the width of the element that holds the pages. Paper follows the screen. */
export function followPageWidth(main: HTMLElement): void {
  new ResizeObserver(() => {
    if (isWindow('print')) return;
    const letter = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
    if (main.clientWidth) narrowPage.value = main.clientWidth < 48 * letter;
  }).observe(main);
}

/** Whether the person has a mouse or similar device that can hover. */
export function canPoint(): boolean {
  return isWindow('(hover: hover)');
}

/** Whether the main input is touch. Focusing a field then opens the on-screen keyboard. */
export function isTouchScreen(): boolean {
  return window.matchMedia('(hover: none) and (pointer: coarse)').matches;
}

function screenOfWindow(): ScreenKind {
  return isPhoneWidth() ? 'phone' : 'desktop';
}

/** The layout in which pages are drawn. */
export function currentScreen(): ScreenKind {
  return forced ?? screenOfWindow();
}

/** Draws pages in a fixed layout regardless of the window, as previews do. There is no way back. */
export function forceScreen(screen: ScreenKind | null | undefined): void {
  forced = screen ?? undefined;
}

/** The fixed layout, if there is one. */
export function forcedScreen(): ScreenKind | undefined {
  return forced;
}

/** Whether the fixed layout differs from the one that the window would get. */
export function screenIsForced(): boolean {
  return forced !== undefined && forced !== screenOfWindow();
}
