// What was opened by the press that the next drawing answers.
let opened: string | undefined;

/** Notes what a press opens, so that it unfolds in the next drawing and stands still in the ones after. */
export function noteOpened(id: string): void {
  opened = id;
}

/** Lets an element unfold when the press that led to this drawing has opened it. */
export function unfold<Folded extends HTMLElement>(element: Folded, id: string): Folded {
  if (opened === id) {
    opened = undefined;
    element.classList.add('is-unfolding');
    element.addEventListener('animationend', () => element.classList.remove('is-unfolding'), { once: true });
  }
  return element;
}
