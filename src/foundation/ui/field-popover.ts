import './field-popover.css';
import { appendChildren, buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { openFloating } from './floating.ts';

/** The foot of such a dialog: what else can be done, and the two ways out, which stay together. */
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
 * Opens a small dialog beside a field, holding what `build` makes of the function that closes it. Its right or left
 * edge stands at that of its anchor. A control made with `autofocus` has the focus at first.
 * A press elsewhere closes it, and is told.
 */
export function openFieldPopover(
  anchor: HTMLElement,
  build: (close: () => void) => Child,
  label: string,
  side: 'right' | 'left' = 'right',
  onPressBeside?: () => void,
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
  close = openFloating({ element: dialog, anchor, align: side, onPressBeside });
  (dialog.querySelector<HTMLElement>('[autofocus]') ?? dialog).focus({ preventScroll: true });
}
