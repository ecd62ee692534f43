/** Creates a copy of an element that looks lifted up. It lies above the page until it is removed. */
export function liftedCopy(element: HTMLElement, width: number): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  copy.classList.remove('dragging');
  copy.classList.add('drag-lift');
  // Set as inline styles, because the style sheets of the rooms override those of all others.
  Object.assign(copy.style, {
    position: 'fixed',
    left: '0',
    top: '0',
    width: `${width}px`,
    margin: '0',
    background: 'var(--paper-raised)',
    borderRadius: 'var(--radius-s)',
    boxShadow: 'var(--shadow)',
    pointerEvents: 'none',
    zIndex: '900',
  });
  copy.inert = true;
  document.body.append(copy);
  return copy;
}
