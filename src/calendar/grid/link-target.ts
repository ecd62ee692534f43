import { makeDiv } from '#foundation/ui/element.ts';

const tipAbove = 22;

/** The event under a dragged task, and whether a drop there links the two. */
export class GridLinkTarget {
  #over: HTMLElement | undefined;
  #tip: HTMLElement | undefined;
  /** The event that the task would be linked to. */
  box: HTMLElement | undefined;

  /**
   * Shows what a drop on an event does: on its left half it links the task, on its right half it gives the task that
   * time.
   */
  show(over: HTMLElement | undefined, clientX: number): void {
    if (over !== this.#over) {
      this.clear();
      this.#over = over;
      over?.classList.add('is-split');
    }
    const { left = 0, width = 0 } = over?.getBoundingClientRect() ?? {};
    const isLink = Boolean(over?.dataset.event) && clientX < left + width / 2;
    if (isLink === Boolean(this.box)) return;
    this.box = isLink ? over : undefined;
    over?.classList.toggle('is-link-target', isLink);
    this.#tip?.remove();
    this.#tip = this.box && makeDiv('tg-link-tip', `Link to ${linkTitle(this.box) || 'this event'}`);
    if (!this.box || !this.#tip) return;
    this.#tip.title = 'Drop on the right half to just set the time';
    this.#tip.style.top = `${Math.max(0, this.box.offsetTop - tipAbove)}px`;
    this.#tip.style.left = `${this.box.offsetLeft}px`;
    this.box.parentElement?.append(this.#tip);
  }

  clear(): void {
    this.#over?.classList.remove('is-split', 'is-link-target');
    this.#tip?.remove();
    this.#over = this.#tip = this.box = undefined;
  }
}

/** The title of the event that a box shows. */
export function linkTitle(box: HTMLElement): string {
  return box.querySelector('.tg-title')?.textContent ?? '';
}
