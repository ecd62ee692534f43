import type { CreateKind } from './openers.ts';

/** What a letter opens: something new, the palette, a mode or the planner. */
export type LetterTarget =
  Extract<CreateKind, 'task' | 'event'> | 'search' | 'orvane' | 'do' | 'notes' | 'calendar' | 'planner';

const letterTargets: Readonly<Record<string, LetterTarget>> = {
  t: 'task',
  e: 'event',
  s: 'search',
  a: 'orvane',
  d: 'do',
  n: 'notes',
  c: 'calendar',
  p: 'planner',
};

/** What a key pressed by itself opens. */
export function letterKeyTarget(event: KeyboardEvent): LetterTarget | undefined {
  if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey || event.key.length !== 1)
    return undefined;
  const letter = event.key.toLowerCase();
  return Object.hasOwn(letterTargets, letter) ? letterTargets[letter] : undefined;
}

// Each kind of window that covers the page.
const overlaySelectors = [
  '[aria-modal="true"]',
  '.overlay',
  '.key-sheet-back',
  '.newitem-back',
  '.tw-scrim',
  '.sw-scrim',
  '.panel-scrim',
  '.share-scrim',
  '.pbar-scrim',
  '.play-pop-scrim',
  '.note-backdrop',
  '.qa-back',
  '.pv-back',
  '.glyph-pop',
].join(',');

/** Whether a window lies over the page; keys then belong to it. */
export function overlayOpen(): boolean {
  return document.querySelector(overlaySelectors) !== null;
}
