import { registerScrollKeeper } from '#shell/layers.ts';

// Keeps the scroll positions of blocks through redraws. Blocks scroll by themselves if they are lower than their
// content, or if their page fits the window.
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
