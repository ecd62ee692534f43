import './row-menu.css';
import { buildElement, type Child, makeDiv, makeSpan } from './element.ts';

/** One thing to choose from a row menu. */
export interface RowMenuItem {
  label: string;
  /** Stands small at the right. */
  hint?: string | undefined;
  /** Marks the present choice. */
  on?: boolean | undefined;
  run: () => void;
}

/** A small menu that opens from a button. */
export interface RowMenuOptions {
  anchor: HTMLElement;
  head?: Child;
  items: readonly RowMenuItem[];
  foot?: Child;
}

let openMenu: { menu: HTMLElement; stopListening: () => void } | undefined;

/** Closes the open row menu. */
export function closeRowMenu(): void {
  openMenu?.menu.remove();
  openMenu?.stopListening();
  openMenu = undefined;
}

const edgeGap = 12;
const anchorGap = 6;

/** Puts a menu below what it opens from, or above it where there is no room below. */
export function placeRowMenu(menu: HTMLElement, anchor: HTMLElement): void {
  const { left, top, bottom } = anchor.getBoundingClientRect();
  const width = menu.offsetWidth || 240;
  const height = menu.offsetHeight || 260;
  const x = Math.max(edgeGap, Math.min(left, window.innerWidth - edgeGap - width));
  const below = bottom + anchorGap;
  const fits = below + height <= window.innerHeight - edgeGap;
  const y = fits ? below : Math.max(edgeGap, top - anchorGap - height);
  menu.style.position = 'fixed';
  menu.style.left = `${Math.round(x)}px`;
  menu.style.top = `${Math.round(y)}px`;
}

/** Opens a menu of actions; an open one closes first. */
export function openRowMenu({ anchor, head, items, foot }: RowMenuOptions): void {
  closeRowMenu();
  const buttons = items.map(({ label, hint, on, run }) =>
    buildElement(
      'button',
      {
        class: on ? 'row-menu-item on' : 'row-menu-item',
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
  const menu = makeDiv(
    'row-menu',
    head && makeDiv('row-menu-head', head),
    list,
    foot && makeDiv('row-menu-foot', foot),
  );
  document.body.append(menu);
  placeRowMenu(menu, anchor);
  buttons[0]?.focus({ preventScroll: true });

  const from = anchor.getBoundingClientRect();
  const onPress = (event: Event) => {
    if (!event.composedPath().includes(menu)) closeRowMenu();
  };
  const onScroll = (event: Event) => {
    if (event.target instanceof Node && menu.contains(event.target)) return;
    const { left, top } = anchor.getBoundingClientRect();
    if (Math.abs(left - from.left) > 2 || Math.abs(top - from.top) > 2) closeRowMenu();
  };
  const onKey = (event: KeyboardEvent) => {
    const at = buttons.findIndex((button) => button.matches(':focus'));
    const steps: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 };
    const step = steps[event.key];
    if (event.key === 'Escape') {
      closeRowMenu();
      anchor.focus({ preventScroll: true });
    } else if (step !== undefined && at >= 0) {
      buttons.at(step % buttons.length)?.focus();
    } else return;
    // The window under the menu must not take the key as its own.
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('keydown', onKey, true);
  window.addEventListener('scroll', onScroll, true);
  // From the next task on, so that the press that opened the menu does not close it.
  const start = setTimeout(() => document.addEventListener('pointerdown', onPress, true));
  openMenu = {
    menu,
    stopListening: () => {
      clearTimeout(start);
      document.removeEventListener('pointerdown', onPress, true);
      document.removeEventListener('keydown', onKey, true);
      window.removeEventListener('scroll', onScroll, true);
    },
  };
}
