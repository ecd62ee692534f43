import { openPicker } from '#foundation/ui/fields.ts';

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

/** Opens the browser's time picker when an empty time field is pressed anywhere, and not only on its small icon. */
export function openTimePickerOnClick(): void {
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'time') return;
    if (target.disabled || target.readOnly || target.value) return;
    openPicker(target);
  });
}

/** The keys that change the choice of a closed select menu: arrow keys and the like, and letters. */
const choosingKey = /^(Arrow(Up|Down|Left|Right)|Home|End|PageUp|PageDown|\S)$/;

/**
 * Makes these keys open the menu instead. In a closed menu, each key press would apply the next choice at once, so
 * reaching the third one would apply the first two as well.
 */
export function openMenusByKey(): void {
  // Without this selector, it is unknown whether a menu is open. An open menu must keep its keys.
  if (!CSS.supports('selector(:open)')) return;
  document.addEventListener('keydown', (event) => {
    const { target, key, metaKey, ctrlKey, altKey } = event;
    if (!(target instanceof HTMLSelectElement) || target.multiple || target.size > 1) return;
    if (metaKey || ctrlKey || altKey || !choosingKey.test(key) || target.matches(':open')) return;
    event.preventDefault();
    openPicker(target);
  });
}
