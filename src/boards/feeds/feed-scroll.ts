import { registerScrollKeeper } from '#shell/layers.ts';

// Keeps the scroll positions of long lists through redraws of the page. The lists themselves stay, but moving them into
// the new page would scroll them back to their beginning.
registerScrollKeeper<[list: Element, top: number][]>({
  read: (root) =>
    [...root.querySelectorAll('.feed-flat')].flatMap((list) =>
      list.scrollTop > 0 ? [[list, list.scrollTop]] : [],
    ),
  place(_, places = []) {
    for (const [list, top] of places) list.scrollTop = top;
  },
});
