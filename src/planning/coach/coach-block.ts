import type { BlockContext } from '#pages/block-kinds.ts';
import { routeText } from '#shell/hooks.ts';
import { renderCoachBody } from './coach-body.ts';

/** How many steps there are by which the suggestions make themselves smaller. */
const fitSteps = 4;
const stepClasses = Array.from({ length: fitSteps }, (_, index) => `is-fit-${index + 1}`);

/** Keeps something within the block that it stands in: it gives up one thing after the other until it fits. */
function fitToBlock(body: HTMLElement): void {
  const fit = () => {
    const box = body.closest('.dash-body');
    if (!box) {
      observer.disconnect();
      return;
    }
    body.classList.remove(...stepClasses);
    for (const step of stepClasses) {
      if (box.scrollHeight <= box.clientHeight + 1) break;
      body.classList.add(step);
    }
    const { activeElement } = document;
    if (!body.contains(activeElement) || activeElement?.checkVisibility()) return;
    // The words that put a suggestion off have given way. The cross does the same.
    body.querySelector<HTMLElement>('.ct-hide')?.focus();
  };
  const observer = new ResizeObserver(fit);
  // Once it stands in its block.
  queueMicrotask(() => {
    const box = body.closest('.dash-body');
    if (box) observer.observe(box);
  });
}

/** What is worth doing now, as a block of a page. */
export function renderCoachBlock({ store, host }: Pick<BlockContext, 'store' | 'host'>): HTMLElement {
  const go = (page: string, query?: string) => host?.go(routeText(page, query));
  const body = renderCoachBody({ store, go });
  fitToBlock(body);
  return body;
}
