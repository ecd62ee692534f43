// The id of the element that the current press has opened.
let opened: string | undefined;

/** Stores the id of an element that was just opened, so that the next redraw animates it, but later ones don't. */
export function noteOpened(id: string): void {
  opened = id;
}

/** Starts the opening animation of an element, if it was just opened. */
export function unfold<Folded extends HTMLElement>(element: Folded, id: string): Folded {
  if (opened === id) {
    opened = undefined;
    element.classList.add('is-unfolding');
    element.addEventListener('animationend', () => element.classList.remove('is-unfolding'), { once: true });
  }
  return element;
}
