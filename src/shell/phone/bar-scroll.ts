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
