import type { ScreenKind } from '#foundation/basic-types.ts';

/** The media query for windows that get the phone layout. */
export const phoneWidthQuery = '(max-width: 53.75em)';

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

/** Whether the window is wider than on a laptop. */
export function isWideWindow(): boolean {
  return isWindow('(min-width: 100em)');
}

/** Whether the window is so narrow that the days of a week don't fit side by side. */
export function isNarrowPhone(): boolean {
  try {
    return isWindow('(max-width: 31.25em)');
  } catch {
    return false;
  }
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
