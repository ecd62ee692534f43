import { makeDiv } from './element.ts';

/** Creates a copy of an element that looks lifted up. It lies above the page until it is removed. */
export function liftedCopy(element: HTMLElement, width: number): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  copy.classList.remove('dragging');
  // Set as inline styles, because the style sheets of the rooms override those of all others.
  Object.assign(copy.style, {
    position: 'relative',
    left: '0',
    top: '0',
    width: '100%',
    margin: '0',
    background: 'var(--paper-raised)',
    borderRadius: 'var(--radius-s)',
    boxShadow: 'none',
  });
  const lift = makeDiv('drag-lift', copy);
  Object.assign(lift.style, {
    position: 'fixed',
    left: '0',
    top: '0',
    width: `${width}px`,
    pointerEvents: 'none',
    zIndex: '900',
    // The element may be arranged by the width of a container, which the copy has left.
    containerType: 'inline-size',
  });
  lift.inert = true;
  document.body.append(lift);
  return lift;
}
