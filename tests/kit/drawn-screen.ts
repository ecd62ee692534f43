import { onTestFinished } from 'vitest';
import { keepFocus } from '#foundation/ui/focus.ts';
import { follow, followChanges } from '#foundation/ui/following.ts';
import { Screen } from '#foundation/ui/parts.ts';

/** Draws something as the shell draws a page, in parts that follow the plan, and gives what draws it anew. */
export function showInParts(root: HTMLElement, draw: (rerender: () => void) => HTMLElement): () => void {
  const place = () => root.replaceChildren(screen.draw(() => draw(follow)));
  const rerender = () => {
    follower.begin();
    keepFocus(root, place);
  };
  const screen = new Screen(root);
  const follower = followChanges(root, () => void (screen.refresh() || rerender()));
  onTestFinished(follower.end);
  rerender();
  return rerender;
}
