import { drawWaiting } from '#foundation/ui/parts.ts';
import { keepScrollPlaces } from './layers.ts';
import { openPageAt } from './phone/bar-scroll.ts';

/** What a page looked like at some moment. */
export interface PageView {
  /** Makes the page show the same again. To be called before it is drawn. */
  readonly show: () => void;
  /** Scrolls it to the same place. To be called after it was drawn. */
  readonly scroll: () => void;
}

/** Notes what a page shows. Returns a function that makes it show the same again. */
type Noting = () => () => void;

const notings = new Map<string, Noting>();

/** Registers what a page shows beyond its address, such as the month of a calendar. Back returns to it. */
export function noteForBack(page: string, note: Noting): void {
  notings.set(page, note);
}

/** Notes what a page looks like, so that Back can return to it. */
export function noteView(page: string, main: HTMLElement): PageView {
  const show = notings.get(page)?.() ?? (() => {});
  // On a phone, the whole document is scrolled.
  const [top, documentTop] = [main.scrollTop, document.documentElement.scrollTop];
  const placeParts = keepScrollPlaces(main);
  const put = () => {
    placeParts(main);
    if (top) main.scrollTop = top;
    if (documentTop) openPageAt(documentTop);
  };
  const scroll = () => {
    put();
    if (!top && !documentTop) return;
    // What was drawn on the way there has to be there again, or the page would be shorter.
    drawWaiting((waiting) => waiting.getBoundingClientRect().top < innerHeight, main);
    put();
  };
  return { show, scroll };
}
