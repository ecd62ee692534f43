import { nestedList } from './lines.ts';
import type { WrittenText } from './written-text.ts';

const leftOfItem = 2;
const boxInEms = 1.6;

/** The checklist item whose checkbox is under the pointer. */
function itemAtBox(body: HTMLElement, { target, clientX, clientY }: MouseEvent): HTMLElement | undefined {
  const item = target instanceof Element ? target.closest<HTMLElement>('.chk > li') : null;
  if (!item || !body.contains(item)) return undefined;
  const x = clientX - item.getBoundingClientRect().left;
  const isAtBox = x >= -leftOfItem && x <= boxInEms * Number.parseFloat(getComputedStyle(item).fontSize);
  // Beside a nested list there is no checkbox of this item.
  const below = nestedList(item)?.getBoundingClientRect().top ?? Number.POSITIVE_INFINITY;
  return isAtBox && clientY < below ? item : undefined;
}

/** Lets the checkboxes in a text be ticked by pressing them. */
export function toggleChecklistTick(text: WrittenText): void {
  const { body } = text;
  // The caret stays where it is, and so does the on-screen keyboard.
  body.addEventListener('mousedown', (event) => {
    if (itemAtBox(body, event)) event.preventDefault();
  });
  body.addEventListener('click', (event) => {
    const item = itemAtBox(body, event);
    if (!item) return;
    event.preventDefault();
    text.toggleTick(item);
  });
}
