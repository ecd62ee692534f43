import { isTouched, openPicker } from '#foundation/ui/fields.ts';

/** Opens the browser's time picker when an empty time field is touched anywhere, and not only on its small icon. */
export function openTimePickerOnClick(): void {
  document.addEventListener('click', (press) => {
    const { target } = press;
    if (!isTouched(press) || !(target instanceof HTMLInputElement) || target.type !== 'time') return;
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
  if (!CSS.supports('selector(:open)') || !('showPicker' in HTMLSelectElement.prototype)) return;
  document.addEventListener('keydown', (event) => {
    const { target, key, metaKey, ctrlKey, altKey } = event;
    if (!(target instanceof HTMLSelectElement) || target.multiple || target.size > 1) return;
    if (metaKey || ctrlKey || altKey || !choosingKey.test(key) || target.matches(':open')) return;
    event.preventDefault();
    openPicker(target);
  });
}

/** Scrolls the page when the mouse wheel turns over a number field, which would count its number up or down instead. */
export function scrollOverNumbers(): void {
  const keepNumber = ({ target }: Event) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'number' || target.readOnly) return;
    // The browser then leaves the field alone, and the person can go on typing there.
    target.readOnly = true;
    setTimeout(() => {
      target.readOnly = false;
    });
  };
  document.addEventListener('wheel', keepNumber, { passive: true });
}

/** Lets fields grow with their text where the browser doesn't know `field-sizing`, as on iPhones for a long time. */
export function growFields(): void {
  if (CSS.supports('field-sizing', 'content')) return;
  const grow = (field: HTMLTextAreaElement) => {
    // Those with a corner to drag keep their height.
    if (getComputedStyle(field).resize !== 'none') return;
    const { scrollHeight, clientHeight, offsetHeight } = field;
    if (scrollHeight > clientHeight) field.style.height = `${scrollHeight + offsetHeight - clientHeight}px`;
  };
  const growTyped = (event: Event) => {
    const { target } = event;
    if (!(target instanceof HTMLTextAreaElement)) return;
    // With less text, the field becomes lower again.
    if (event instanceof InputEvent && event.inputType.startsWith('delete')) target.style.height = '';
    grow(target);
  };
  // Before the listeners of the field, because a few of them choose a height of their own.
  document.addEventListener('input', growTyped, { capture: true });
  const growAll = () => {
    for (const field of document.querySelectorAll('textarea')) grow(field);
    // Only those that are as wide as their text tell its length. With wide letters it takes more.
    for (const field of document.querySelectorAll<HTMLInputElement>('input[size]')) {
      const { scrollWidth, clientWidth } = field;
      // The browser has rounded it.
      if (scrollWidth > clientWidth) field.style.width = `${scrollWidth + 1}px`;
    }
  };
  new MutationObserver(growAll).observe(document.body, { childList: true, subtree: true });
}
