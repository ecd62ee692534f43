import { keepFocus } from '#foundation/ui/focus.ts';
import { Screen } from '#foundation/ui/parts.ts';

/** Draws something as the shell draws a page, in parts that follow the plan, and gives what draws it anew. */
export function showInParts(root: HTMLElement, draw: (rerender: () => void) => HTMLElement): () => void {
  const place = () => root.replaceChildren(screen.draw(() => draw(rerender)));
  const rerender = () => keepFocus(root, place);
  const follow = () => screen.refresh() || rerender();
  const screen = new Screen(root, follow);
  rerender();
  return rerender;
}
