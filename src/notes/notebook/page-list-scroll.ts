import { registerScrollKeeper } from '#shell/layers.ts';

/** The scroll position of a list of pages, and the page that was open. */
interface ListPlace {
  top: number;
  open: string | undefined;
}

const listsIn = (root: HTMLElement) => [
  ...root.querySelectorAll<HTMLElement>('.np-list.is-side > .np-pages'),
];
const openIn = (list: HTMLElement) => list.querySelector<HTMLElement>('.np-page.on');

/** Scrolls a list just as far as needed to show the open page. The page around it doesn't scroll. */
function showOpenPage(list: HTMLElement): void {
  const open = openIn(list)?.getBoundingClientRect();
  if (!open) return;
  const { top, bottom } = list.getBoundingClientRect();
  list.scrollTop += Math.max(0, open.bottom - bottom) + Math.min(0, open.top - top);
}

// On a phone the list of pages scrolls on its own, above the open page.
registerScrollKeeper<ListPlace[]>({
  read: (root) => listsIn(root).map((list) => ({ top: list.scrollTop, open: openIn(list)?.dataset.record })),
  place(root, places) {
    listsIn(root).forEach((list, index) => {
      const before = places?.[index];
      if (before?.top) list.scrollTop = before.top;
      if (before?.open !== openIn(list)?.dataset.record) showOpenPage(list);
    });
  },
});
