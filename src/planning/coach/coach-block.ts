import type { BlockContext } from '#pages/block-kinds.ts';
import { routeText } from '#shell/hooks.ts';
import { renderCoachBody } from './coach-body.ts';

/** The number of steps in which the suggestions get more compact. */
const fitSteps = 4;
const stepClasses = Array.from({ length: fitSteps }, (_, index) => `is-fit-${index + 1}`);

/** Makes the suggestions more compact, step by step, until they fit into their block. */
function fitToBlock(body: HTMLElement): void {
  const fit = () => {
    const box = body.closest<HTMLElement>('.dash-body');
    if (!box) {
      observer.disconnect();
      return;
    }
    body.classList.remove(...stepClasses);
    // A scrollbar would take room from the text that is measured.
    box.style.overflow = 'hidden';
    for (const step of stepClasses) {
      if (box.scrollHeight <= box.clientHeight + 1) break;
      body.classList.add(step);
    }
    box.style.overflow = '';
    const { activeElement } = document;
    if (!body.contains(activeElement) || activeElement?.checkVisibility()) return;
    // The focused button "Not now" may be hidden now. The cross does the same.
    body.querySelector<HTMLElement>('.ct-hide')?.focus();
  };
  const observer = new ResizeObserver(fit);
  // The body isn't in its block yet.
  queueMicrotask(() => {
    const box = body.closest('.dash-body');
    if (box) observer.observe(box);
  });
}

/** The block of a page that shows the coach's suggestions. */
export function renderCoachBlock({ store, host }: Pick<BlockContext, 'store' | 'host'>): HTMLElement {
  const go = (page: string, query?: string) => host?.go(routeText(page, query));
  const body = renderCoachBody({ store, go });
  // Above the suggestion, the pager stays under the pointer when the next one has another height.
  const pager = body.querySelector('.cb-pager');
  if (pager) body.prepend(pager);
  fitToBlock(body);
  return body;
}
