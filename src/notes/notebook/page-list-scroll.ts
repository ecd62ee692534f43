import { registerScrollKeeper } from '#shell/layers.ts';

/** The scroll position of a list of pages, and the page that was open. */
interface ListPlace {
  top: number;
  open: string | undefined;
}

const listsIn = (root: HTMLElement) => [
  ...root.querySelectorAll<HTMLElement>('.nb-page .np-list.is-side, .np-list.is-side > .np-pages'),
];
const openIn = (list: HTMLElement) => list.querySelector<HTMLElement>('.np-page.on');

/** Scrolls a list just as far as needed to show the open page. The page around it doesn't scroll. */
function showOpenPage(list: HTMLElement): void {
  const open = openIn(list)?.getBoundingClientRect();
  if (!open) return;
  const { top, bottom } = list.getBoundingClientRect();
  list.scrollTop += Math.max(0, open.bottom - bottom) + Math.min(0, open.top - top);
}

/** Scrolls back to the title of a page that was opened while the end of a long one was in sight. */
function showTitle(list: HTMLElement): void {
  const sheet = list.closest('.np-work')?.querySelector('.np-sheet');
  if (sheet && sheet.getBoundingClientRect().top < 0) sheet.scrollIntoView();
}

// The list of pages scrolls on its own: beside the open page, and on a phone above it.
registerScrollKeeper<ListPlace[]>({
  read: (root) => listsIn(root).map((list) => ({ top: list.scrollTop, open: openIn(list)?.dataset.record })),
  place(root, places) {
    listsIn(root).forEach((list, index) => {
      const before = places?.[index];
      if (before?.top) list.scrollTop = before.top;
      if (before?.open === openIn(list)?.dataset.record) return;
      showOpenPage(list);
      if (before) showTitle(list);
    });
  },
});
