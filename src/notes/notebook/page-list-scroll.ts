import { registerScrollKeeper } from '#shell/layers.ts';

/** How far a list of pages was scrolled, and which page was open there. */
interface ListPlace {
  top: number;
  open: string | undefined;
}

const listsIn = (root: HTMLElement) => [
  ...root.querySelectorAll<HTMLElement>('.np-list.is-side > .np-pages'),
];
const openIn = (list: HTMLElement) => list.querySelector<HTMLElement>('.np-page.on');

/** Scrolls a list as far as it takes to see the open page; the page around it stays where it is. */
function showOpenPage(list: HTMLElement): void {
  const open = openIn(list)?.getBoundingClientRect();
  if (!open) return;
  const { top, bottom } = list.getBoundingClientRect();
  list.scrollTop += Math.max(0, open.bottom - bottom) + Math.min(0, open.top - top);
}

// On a phone the pages of a section scroll above the open one.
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
