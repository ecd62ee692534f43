const smallestScroll = 8;
const hidesFrom = 90;

let last = 0;

function followScroll(): void {
  const { scrollY } = window;
  if (Math.abs(scrollY - last) < smallestScroll) return;
  document.documentElement.classList.toggle('pbar-away', scrollY > last && scrollY > hidesFrom);
  last = scrollY;
}

/** Hides the bar while the person scrolls down, and shows it again on the way up. */
export function watchScrollForPhoneBar(): void {
  // However often this is called, the browser adds it only once.
  window.addEventListener('scroll', followScroll, { passive: true });
}

/** Scrolls the page without changing whether the bar is shown, because the person hasn't scrolled. */
function movePageTo(top: number): void {
  document.documentElement.scrollTop = top;
  last = window.scrollY;
}

/** Scrolls to a place of the page at which it opens, with the bar. */
export function openPageAt(top: number): void {
  movePageTo(top);
  document.documentElement.classList.remove('pbar-away');
}
