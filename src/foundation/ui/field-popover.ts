import './field-popover.css';
import { appendChildren, buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { openFloating } from './floating.ts';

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
 * outside closes the dialog, and then calls `onPressBeside`: with true if it is on the button that saves the window
 * around.
 */
export function openFieldPopover(
  anchor: HTMLElement,
  build: (close: () => void) => Child,
  label: string,
  side: 'right' | 'left' = 'right',
  onPressBeside?: (isSaving: boolean) => void,
): void {
  const dialog = buildElement('div', {
    class: 'field-pop',
    role: 'dialog',
    'aria-label': label,
    'aria-modal': 'true',
    tabIndex: -1,
  });
  let close = () => {};
  appendChildren(dialog, [build(() => close())]);
  close = openFloating({
    element: dialog,
    anchor,
    align: side,
    onPressBeside: ({ target }) =>
      onPressBeside?.(target instanceof Element && target.closest('[role="dialog"] .is-main') !== null),
  });
  (dialog.querySelector<HTMLElement>('[autofocus]') ?? dialog).focus({ preventScroll: true });
}
