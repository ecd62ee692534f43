const slack = 2;

const isScrolling = (element: Element | null): boolean =>
  element !== null && element.scrollHeight > element.clientHeight + slack;

/**
 * Marks a note box whose text continues below its lower edge. When nobody is writing in it, it scrolls back to the
 * start of the text.
 */
export function watchNoteBoxClip(box: HTMLElement): void {
  const text = box.querySelector('.rich-body');
  if (!text) return;
  const check = () => {
    const around = box.closest('.dash-body');
    const isAroundScrolling = isScrolling(around);
    around?.classList.toggle('np-clipped', isAroundScrolling);
    box.classList.toggle('is-clipped', isScrolling(text) && !isAroundScrolling);
  };
  // In the next frame, because the mark can change an observed size, which isn't allowed within the callback.
  const observer = new ResizeObserver(() => requestAnimationFrame(check));
  observer.observe(box);
  observer.observe(text);
  text.addEventListener('input', check);
  box.addEventListener('focusout', () =>
    requestAnimationFrame(() => {
      if (box.contains(document.activeElement)) return;
      text.scrollTop = 0;
      check();
    }),
  );
}
