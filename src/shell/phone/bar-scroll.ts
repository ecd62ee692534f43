const smallestScroll = 8;
const hidesFrom = 90;

let isWatching = false;
let last = 0;

/** Hides the bar while the person scrolls down, and shows it again on the way up. */
export function watchScrollForPhoneBar(): void {
  if (isWatching) return;
  isWatching = true;
  last = window.scrollY;
  const onScroll = () => {
    const { scrollY } = window;
    if (Math.abs(scrollY - last) < smallestScroll) return;
    document.documentElement.classList.toggle('pbar-away', scrollY > last && scrollY > hidesFrom);
    last = scrollY;
  };
  window.addEventListener('scroll', onScroll, { passive: true });
}

/** Scrolls to a place of the page at which it opens. The bar stays, because the person hasn't scrolled. */
export function openPageAt(top: number): void {
  document.documentElement.scrollTop = top;
  last = window.scrollY;
  document.documentElement.classList.remove('pbar-away');
}
