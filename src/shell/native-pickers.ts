import { openPicker } from '#foundation/ui/fields.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';

/** Lets whoever presses an empty date or time field anywhere type all of it, and not only the part that was pressed. */
export function typeEmptyFieldsFromStart(): void {
  document.addEventListener('mousedown', (event) => {
    const { target, defaultPrevented } = event;
    if (defaultPrevented || isTouchScreen() || !(target instanceof HTMLInputElement)) return;
    if (!/^(date|time)$/.test(target.type) || target.value || target.validity.badInput) return;
    event.preventDefault();
    target.focus();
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
