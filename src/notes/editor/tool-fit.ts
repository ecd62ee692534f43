const beforeMore = 6;

/**
 * Keeps the toolbar on one row. The tools that don't fit are marked, and appear behind the More button together with
 * the extra ones.
 */
export function keepToOneRow(tools: HTMLElement, more: HTMLElement): void {
  const keepFitting = () => {
    for (const tool of tools.querySelectorAll('.is-spilled')) tool.classList.remove('is-spilled');
    if (tools.classList.contains('is-open') || !tools.checkVisibility()) return;
    const edge = tools.getBoundingClientRect().right - more.offsetWidth - beforeMore;
    const inRow = [...tools.children].filter((tool) => tool !== more && !tool.classList.contains('is-extra'));
    const first = inRow.findIndex((tool) => tool.getBoundingClientRect().right > edge);
    if (first >= 0) for (const tool of inRow.slice(first)) tool.classList.add('is-spilled');
  };
  more.addEventListener('click', () => {
    more.ariaExpanded = String(tools.classList.toggle('is-open'));
    keepFitting();
  });
  new ResizeObserver(keepFitting).observe(tools);
}
