import type { ScreenKind } from '#foundation/basic-types.ts';

/** Holds on screens that get the phone presentation. */
export const phoneWidthQuery = '(max-width: 53.75em)';

let forced: ScreenKind | undefined;

// Asked hundreds of times in a drawing: each list is made once, and goes along with the window.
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

/** Whether the window is wider than that of a laptop. */
export function isWideWindow(): boolean {
  return isWindow('(min-width: 100em)');
}

/** Whether the window is so narrow that the days of a week don't fit beside each other. */
export function isNarrowPhone(): boolean {
  try {
    return isWindow('(max-width: 31.25em)');
  } catch {
    return false;
  }
}

/** Whether the person has something to point with at what they don't press yet. */
export function canPoint(): boolean {
  return isWindow('(hover: hover)');
}

/** Whether the person works with a finger: a field that gets the focus then brings up the keyboard. */
export function isTouchScreen(): boolean {
  return window.matchMedia('(hover: none) and (pointer: coarse)').matches;
}

function screenOfWindow(): ScreenKind {
  return isPhoneWidth() ? 'phone' : 'desktop';
}

/** The presentation that pages are drawn in. */
export function currentScreen(): ScreenKind {
  return forced ?? screenOfWindow();
}

/** Draws pages for one screen whatever the window is, as a preview does; nothing ends it. */
export function forceScreen(screen: ScreenKind | null | undefined): void {
  forced = screen ?? undefined;
}

/** The screen that pages are drawn for whatever the window is. */
export function forcedScreen(): ScreenKind | undefined {
  return forced;
}

/** Whether pages are drawn for another screen than the one in use. */
export function screenIsForced(): boolean {
  return forced !== undefined && forced !== screenOfWindow();
}
