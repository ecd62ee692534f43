import './field-popover.css';
import { appendChildren, buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { closeFloatingOf, type FloatingOptions, openFloating } from './floating.ts';

/** The foot of such a dialog: further actions, and the two buttons that close it, which stay together. */
export function fieldPopoverFoot(
  { cancel, save }: { cancel: () => void; save: () => void },
  ...others: Child[]
): HTMLDivElement {
  return makeDiv(
    'field-pop-foot',
    makeDiv('', others),
    makeDiv('', makeButton('mini-btn', cancel, 'Cancel'), makeButton('mini-btn is-main', save, 'Save')),
  );
}

/**
 * Opens a small dialog beside a field. `build` creates its content and is given the function that closes it. The dialog
 * is aligned with the right or left edge of its anchor. A control with `autofocus` gets the focus at first. A press
 * outside closes the dialog, and so does another press on its anchor. The options say what else that does, and when not.
 */
export function openFieldPopover(
  anchor: HTMLElement,
  build: (close: () => void) => Child,
  label: string,
  side: 'right' | 'left' = 'right',
  options: Pick<FloatingOptions, 'staysOnPress' | 'onPressBeside'> = {},
): void {
  if (closeFloatingOf(anchor)) return;
  const dialog = buildElement('div', {
    class: 'field-pop',
    role: 'dialog',
    'aria-label': label,
    'aria-modal': 'true',
    tabIndex: -1,
  });
  let close = () => {};
  appendChildren(dialog, [build(() => close())]);
  close = openFloating({ element: dialog, anchor, align: side, ...options });
  const withFoot = dialog.querySelector('.field-pop-foot')?.parentElement;
  if (withFoot) {
    const keepHeight = () => withFoot.style.setProperty('--tallest', getComputedStyle(withFoot).height);
    new ResizeObserver(keepHeight).observe(withFoot);
  }
  (dialog.querySelector<HTMLElement>('[autofocus]') ?? dialog).focus({ preventScroll: true });
}
