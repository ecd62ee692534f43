import { registerScrollKeeper } from '#shell/layers.ts';

// A block that is lower than what it holds scrolls by itself, and so does each of a page that is as high as the window.
registerScrollKeeper<[blockId: string, top: number][]>({
  read: (root) =>
    [...root.querySelectorAll<HTMLElement>('[data-block-id] > .dash-body')].flatMap((body) =>
      body.scrollTop > 0 ? [[body.parentElement?.dataset.blockId ?? '', body.scrollTop]] : [],
    ),
  place(root, places = []) {
    for (const [id, top] of places) {
      const body = root.querySelector(`[data-block-id="${CSS.escape(id)}"] > .dash-body`);
      if (body) body.scrollTop = top;
    }
  },
});
