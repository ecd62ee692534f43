import { keepStandingScrolls } from '#shell/layers.ts';
import type { Workspace } from './workspace-parts.ts';

/** The scroll position of a list or row, and what was open in it. */
interface ListPlace {
  top: number;
  left: number;
  open: string | undefined;
}

const places = new Map<string, ListPlace>();

/** By how many whole pixels something has to be scrolled so that it is between two edges. */
const wayInto = (start: number, end: number, from: number, to: number) =>
  Math.ceil(Math.max(0, end - to)) + Math.floor(Math.min(0, start - from));

/** Scrolls a list just as far as needed to show what is open. The page around it doesn't scroll. */
function showOpen(list: HTMLElement, selector: string): void {
  const open = list.querySelector(selector)?.getBoundingClientRect();
  if (!open) return;
  const { top, bottom, left, right } = list.getBoundingClientRect();
  list.scrollTop += wayInto(open.top, open.bottom, top, bottom);
  list.scrollLeft += wayInto(open.left, open.right, left, right);
}

/** Scrolls back to the title of a page that was opened while the end of a long one was in sight. */
function showTitle(list: HTMLElement): void {
  const sheet = list.closest('.np-work')?.querySelector('.np-sheet');
  if (sheet && sheet.getBoundingClientRect().top < 0) sheet.scrollIntoView();
}

/** Keeps the scroll position of a list for when it is drawn again. If something else is open by then, it is shown. */
function keepScroll(key: string, list: HTMLElement, selector: string, open: string | undefined): void {
  const before = places.get(key);
  const place = { top: before?.top ?? 0, left: before?.left ?? 0, open };
  const note = () => {
    place.top = list.scrollTop;
    place.left = list.scrollLeft;
  };
  // By then the list is on the page.
  queueMicrotask(() => {
    if (!list.isConnected) return;
    places.set(key, place);
    if (place.top || place.left) list.scrollTo({ top: place.top, left: place.left, behavior: 'instant' });
    if (before?.open !== open) {
      showOpen(list, selector);
      if (before) showTitle(list);
      note();
    }
    list.addEventListener('scroll', note, { passive: true });
  });
}

/**
 * Keeps the scroll positions of the sections and pages of a workspace, which are also drawn again while the person
 * types a title. Pages scroll on their own if they are beside the open page, and on a phone. Sections in a row do, too.
 */
export function keepListScroll({ key, section, page }: Workspace, drawn: HTMLElement): void {
  const row = drawn.querySelector<HTMLElement>('.np-chips, .np-tabs');
  if (row) keepScroll(`sections ${key}`, row, '.on, .side-field', section?.id);
  const pages = drawn.querySelector<HTMLElement>(':scope > .np-pages') ?? drawn;
  keepScroll(`pages ${key}`, pages, '.np-page.on', page?.id);
}

keepStandingScrolls('.nb-page .np-list.is-side, .np-list.is-side > .np-pages');
