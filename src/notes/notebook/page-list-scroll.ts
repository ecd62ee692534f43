import { registerScrollKeeper } from '#shell/layers.ts';

/** The scroll position of a list of pages, and the page that was open. */
interface ListPlace {
  top: number;
  open: string | undefined;
}

const places = new Map<string, ListPlace>();

const listsIn = (root: HTMLElement) => [
  ...root.querySelectorAll<HTMLElement>('.nb-page .np-list.is-side, .np-list.is-side > .np-pages'),
];

/** Scrolls a list just as far as needed to show the open page. The page around it doesn't scroll. */
function showOpenPage(list: HTMLElement): void {
  const open = list.querySelector('.np-page.on')?.getBoundingClientRect();
  if (!open) return;
  const { top, bottom } = list.getBoundingClientRect();
  list.scrollTop += Math.max(0, open.bottom - bottom) + Math.min(0, open.top - top);
}

/** Scrolls back to the title of a page that was opened while the end of a long one was in sight. */
function showTitle(list: HTMLElement): void {
  const sheet = list.closest('.np-work')?.querySelector('.np-sheet');
  if (sheet && sheet.getBoundingClientRect().top < 0) sheet.scrollIntoView();
}

/**
 * Keeps the scroll position of the sections and pages of a workspace, which are also drawn again while the person types
 * a title. The list scrolls on its own: all of it beside the open page, and on a phone only the pages.
 */
export function keepListScroll(key: string, sections: HTMLElement, open: string | undefined): void {
  const list = sections.querySelector<HTMLElement>(':scope > .np-pages') ?? sections;
  const before = places.get(key);
  const place = { top: before?.top ?? 0, open };
  // By then the list is on the page.
  queueMicrotask(() => {
    if (!list.isConnected) return;
    places.set(key, place);
    if (place.top) list.scrollTop = place.top;
    if (before?.open !== open) {
      showOpenPage(list);
      if (before) showTitle(list);
      place.top = list.scrollTop;
    }
    list.addEventListener('scroll', () => (place.top = list.scrollTop), { passive: true });
  });
}

// A list that stays the same while what is around it is drawn again leaves the page for a moment.
registerScrollKeeper<number[]>({
  read: (root) => listsIn(root).map((list) => list.scrollTop),
  place(root, tops) {
    listsIn(root).forEach((list, index) => {
      const top = tops?.[index];
      if (top) list.scrollTop = top;
    });
  },
});
