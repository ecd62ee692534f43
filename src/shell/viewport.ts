const zoomedFrom = 1.01;
const keyboardFrom = 60;
const focusLeavesMs = 60;

/**
 * Keeps style sheets informed about the visible part of the page. `--kb` is the height that a phone's keyboard covers,
 * `--vvh` the remaining height, and `--vvt` its top. While the keyboard is open, the page also has a class.
 */
export function trackVisualViewport(): void {
  const viewport = window.visualViewport;
  if (!viewport) return;
  const { documentElement: page } = document;
  let last = '';

  const measure = () => {
    const isZoomed = viewport.scale > zoomedFrom;
    const covered = isZoomed ? 0 : window.innerHeight - viewport.height - viewport.offsetTop;
    const keyboard = covered < 1 ? 0 : Math.round(covered);
    const height = Math.round(viewport.height);
    const top = isZoomed ? 0 : Math.max(0, Math.round(viewport.offsetTop));
    const measured = `${keyboard} ${height} ${top}`;
    if (measured === last) return;
    last = measured;
    page.style.setProperty('--kb', `${keyboard}px`);
    page.style.setProperty('--vvh', `${height}px`);
    page.style.setProperty('--vvt', `${top}px`);
    page.classList.toggle('kb-open', keyboard > keyboardFrom);
  };

  viewport.addEventListener('resize', measure);
  viewport.addEventListener('scroll', measure);
  addEventListener('focusin', measure);
  addEventListener('focusout', () => setTimeout(measure, focusLeavesMs));
  measure();
}
