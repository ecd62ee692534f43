import { isSafari } from '#foundation/is-safari.ts';

/**
 * Shows where a key has moved the focus, such as in an open menu. In Safari, a focus that the page moves can't be seen
 * if the mouse was pressed before the key.
 */
export function showFocusMovedByKeys(): void {
  if (!isSafari) return;
  let isByKey = false;
  const noteKey = ({ ctrlKey, altKey, metaKey }: KeyboardEvent) => {
    isByKey ||= !ctrlKey && !altKey && !metaKey;
  };
  const notePress = () => {
    isByKey = false;
  };
  addEventListener('keydown', noteKey, { capture: true });
  addEventListener('pointerdown', notePress, { capture: true });
  const { focus } = HTMLElement.prototype;
  HTMLElement.prototype.focus = function focusSeen(options) {
    focus.call(this, isByKey ? { focusVisible: true, ...options } : options);
  };
}
