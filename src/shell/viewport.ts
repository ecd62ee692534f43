import { openPicker } from '#foundation/ui/fields.ts';

const zoomedFrom = 1.01;
const keyboardFrom = 60;
const focusLeavesMs = 60;

/**
 * Tells the style sheets how much of the page can be seen: `--kb` is the height that the keyboard on the screen
 * covers, `--vvh` the height that is left and `--vvt` where it begins. The page is marked while the keyboard is open.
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

/** Opens the browser's own picker when an empty time field is pressed anywhere, not only on its small icon. */
export function openTimePickerOnClick(): void {
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'time') return;
    if (target.disabled || target.readOnly || target.value) return;
    openPicker(target);
  });
}

/** Keys that would choose in a closed menu: those that move along it, and letters. */
const choosingKey = /^(Arrow(Up|Down|Left|Right)|Home|End|PageUp|PageDown|\S)$/;

/**
 * Opens a menu by the keys that would otherwise choose in it unseen. Each choice is taken at once, so that whoever
 * looks for the third entry would have had the first two as well.
 */
export function openMenusByKey(): void {
  // Without knowing whether a menu is open, its own keys would be taken from it.
  if (!CSS.supports('selector(:open)')) return;
  document.addEventListener('keydown', (event) => {
    const { target, key, metaKey, ctrlKey, altKey } = event;
    if (!(target instanceof HTMLSelectElement) || target.multiple || target.size > 1) return;
    if (metaKey || ctrlKey || altKey || !choosingKey.test(key) || target.matches(':open')) return;
    event.preventDefault();
    openPicker(target);
  });
}
