import type { Page } from 'playwright';

/**
 * What is wrong with how the current page fits into the window: text that is cut after a few letters, columns that are
 * too narrow to read, and headings and controls that are covered, however far the page is scrolled.
 */
export function roomFaults(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const main = document.querySelector<HTMLElement>('main');
    if (!main) return ['there is no page'];
    const faults = new Set<string>();
    const nameOf = (element: Element) =>
      `${element.ariaLabel || element.textContent?.trim().slice(0, 30)} (${element.className})`;

    // A few letters tell one day of a calendar from another, and the rest is in the window of the event.
    const isTight = (element: Element) => element.closest('.tg, .cal-cell, .agenda-month, svg') !== null;
    for (const element of main.querySelectorAll<HTMLElement>('*')) {
      if (element.scrollWidth <= element.clientWidth + 1 || !element.clientWidth || isTight(element))
        continue;
      const { textOverflow } = getComputedStyle(element);
      const letters = element.textContent?.trim().length ?? 0;
      const seen = Math.floor((letters * element.clientWidth) / element.scrollWidth);
      if (textOverflow === 'ellipsis' && letters > 12 && seen < 12) faults.add(`cut: ${nameOf(element)}`);
    }

    const leastWidths = {
      '.cal-page .tg-day': 80,
      '.dash-col, .bcol, .planner-card, .pillar-column, .cal-tasks': 200,
      ':is(.plan-columns, .np-work, .pb-body, .goals-body) > *': 200,
    };
    for (const [columns, least] of Object.entries(leastWidths)) {
      for (const column of main.querySelectorAll<HTMLElement>(columns)) {
        const { offsetWidth } = column;
        if (offsetWidth > 0 && offsetWidth < least) faults.add(`${offsetWidth} px wide: ${nameOf(column)}`);
      }
    }

    const scroller = main.scrollHeight > main.clientHeight ? main : document.documentElement;
    const words = document.createRange();
    const isFree = (element: Element) => {
      const box = element.getBoundingClientRect();
      const isOnTop = (x: number) => {
        const hit = document.elementFromPoint(x, box.top + box.height / 2);
        const label = hit?.closest('label');
        return hit !== null && (element.contains(hit) || hit.contains(element) || label?.control === element);
      };
      if (!element.matches('h2'))
        return [0.5, 0.15, 0.85].some((part) => isOnTop(box.left + box.width * part));
      words.selectNodeContents(element);
      return isOnTop(box.left + 2) && isOnTop(Math.min(words.getBoundingClientRect().right, box.right) - 2);
    };
    // Some buttons only appear when the heading beside them is touched or gets the focus.
    const isClipped = (element: Element | null): boolean =>
      element !== null && (getComputedStyle(element).clipPath !== 'none' || isClipped(element.parentElement));
    const left = new Set<Element>();
    for (const control of main.querySelectorAll('h2, button, a[href], input, select, textarea')) {
      // A narrow Feed Box leaves out the second of its buttons, because the first opens the same and more.
      const isHidden = control.closest('[inert], :disabled, .is-dup-title, .feed-tool.is-add') !== null;
      const { pointerEvents } = getComputedStyle(control);
      const isSeen = control.checkVisibility({ visibilityProperty: true }) && !isClipped(control);
      if (!isHidden && isSeen && pointerEvents !== 'none') left.add(control);
    }
    const step = innerHeight * 0.45;
    for (let top = 0; left.size > 0 && top < scroller.scrollHeight; top += step) {
      scroller.scrollTop = top;
      for (const control of left) if (isFree(control)) left.delete(control);
    }
    for (const control of left) {
      control.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
      if (!isFree(control)) faults.add(`out of reach: ${nameOf(control)}`);
    }
    scroller.scrollTop = 0;
    if (main.scrollWidth > main.clientWidth + 1) faults.add('wider than the window');
    return [...faults];
  });
}

/** The names of all items that can be read on the page, be it on the screen or on paper. */
export function readableItems(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const items =
      '.task .title, .planned-task .title, .habit-card-name, .note-card-title, .tg-title, .goal-line-name, .hr-name, .pillar-card-name, .vision-card, .pb-dl-list button';
    const isOnPaper = matchMedia('print').matches;
    /** Whether the beginning of an item is inside everything around it that cuts off what sticks out. */
    const isReadable = (item: Element) => {
      const { x, y, width, height } = item.getBoundingClientRect();
      if (!width || !item.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return false;
      if (isOnPaper && (x < 0 || x + 8 > innerWidth)) return false;
      for (let around = item.parentElement; around; around = around.parentElement) {
        const { overflowX, overflowY } = getComputedStyle(around);
        const edges = around.getBoundingClientRect();
        const [right, middle] = [x + 8, y + height / 2];
        if (isOnPaper && overflowX !== 'visible' && (right < edges.left || right > edges.right)) return false;
        if (isOnPaper && overflowY !== 'visible' && (middle < edges.top || middle > edges.bottom))
          return false;
      }
      return true;
    };
    const names = [...document.querySelectorAll(`main :is(${items})`)].flatMap((item) =>
      isReadable(item) ? (item.textContent?.trim() ?? []) : [],
    );
    return [...new Set(names)].filter(Boolean);
  });
}
