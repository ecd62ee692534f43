import './row-menu.css';
import { buildElement, type Child, makeDiv, makeSpan } from './element.ts';
import { openFloating } from './floating.ts';
import { moveFocus } from './focus.ts';

/** An entry of a row menu. */
export interface RowMenuItem {
  label: string;
  /** A small text at the right. */
  hint?: string | undefined;
  /** Marks the entry as selected. */
  on?: boolean | undefined;
  run: () => void;
}

export interface RowMenuOptions {
  anchor: HTMLElement;
  head?: Child;
  items: readonly RowMenuItem[];
  foot?: Child;
}

let closeMenu: (() => void) | undefined;

/** Closes the open row menu. */
export function closeRowMenu(): void {
  closeMenu?.();
}

/** Opens a menu of actions. If another one is open, it is closed first. */
export function openRowMenu({ anchor, head, items, foot }: RowMenuOptions): void {
  closeRowMenu();
  const buttons = items.map(({ label, hint, on, run }) =>
    buildElement(
      'button',
      {
        class: on ? 'option row-menu-item on' : 'option row-menu-item',
        type: 'button',
        role: on === undefined ? 'menuitem' : 'menuitemradio',
        'aria-checked': on !== undefined && String(on),
        onClick: () => {
          closeRowMenu();
          run();
        },
      },
      makeSpan('row-menu-label', label),
      hint && makeSpan('row-menu-hint', hint),
    ),
  );
  const list = makeDiv('row-menu-items', buttons);
  list.role = 'menu';
  const menu = buildElement(
    'section',
    { class: 'row-menu', 'aria-label': anchor.ariaLabel || anchor.textContent },
    head && makeDiv('row-menu-head', head),
    list,
    foot && makeDiv('row-menu-foot', foot),
  );
  menu.addEventListener('keydown', (event) => {
    // A date is typed in its field.
    if (!(event.target instanceof HTMLInputElement)) moveFocus(buttons, event);
  });
  const from = anchor.getBoundingClientRect();
  const onScroll = (event: Event) => {
    // Other elements may scroll, even after a redraw has removed the anchor.
    if (!(event.target instanceof Node && event.target.contains(anchor))) return;
    const { left, top } = anchor.getBoundingClientRect();
    if (Math.abs(left - from.left) > 2 || Math.abs(top - from.top) > 2) closeRowMenu();
  };
  window.addEventListener('scroll', onScroll, true);
  closeMenu = openFloating({
    element: menu,
    anchor,
    margin: 12,
    onClose: () => window.removeEventListener('scroll', onScroll, true),
  });
  buttons[0]?.focus({ preventScroll: true });
}
