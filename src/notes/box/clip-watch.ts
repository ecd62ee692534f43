const slack = 2;

const isScrolling = (element: Element | null): boolean =>
  element !== null && element.scrollHeight > element.clientHeight + slack;

/** Marks a note box whose text goes on below its edge; once nobody writes there, it shows how the text begins. */
export function watchNoteBoxClip(box: HTMLElement): void {
  const text = box.querySelector('.rich-body');
  if (!text) return;
  const check = () => {
    const around = box.closest('.dash-body');
    const isAroundScrolling = isScrolling(around);
    around?.classList.toggle('np-clipped', isAroundScrolling);
    box.classList.toggle('is-clipped', isScrolling(text) && !isAroundScrolling);
  };
  // Not while sizes are being told: the mark may change one of them.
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
