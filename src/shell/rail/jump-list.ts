import './jump-list.css';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { moveFocus } from '#foundation/ui/focus.ts';
import { bindHold } from '#foundation/ui/press-and-hold.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';

/** A group of pages or records with a heading. */
export interface JumpGroup {
  readonly label: string;
  readonly items: readonly JumpItem[];
}

interface JumpItem {
  readonly label: string;
  /** An icon or glyph. */
  readonly mark: Child;
  /** Whether this is the current page. */
  readonly on: boolean;
  go(): void;
}

const holdMs = 380;
const scrollStep = 10;
const scrollEdge = { top: 36, bottom: 24 };

/** The open list, after a button was held. */
let shown: { readonly list: HTMLElement; readonly close: () => void } | undefined;

function closeJumpList(): void {
  shown?.close();
}

/**
 * Opens the list of a mode's pages beside its button. If the list is above the button, its order is reversed, so that
 * the first entry is nearest to the finger.
 */
function openJumpList(anchor: HTMLElement, groups: readonly JumpGroup[]): void {
  closeJumpList();
  const { top, bottom } = anchor.getBoundingClientRect();
  const rises = top > window.innerHeight - bottom;
  const inOrder = <Value>(values: readonly Value[]) => (rises ? values.toReversed() : values);

  const rows = inOrder(groups.filter(({ items }) => items.length > 0)).map(({ label, items }) => {
    const buttons = inOrder(items).map((item) =>
      buildElement(
        'button',
        {
          class: item.on ? 'jump-row on' : 'jump-row',
          type: 'button',
          'aria-current': item.on && 'page',
          onClick: () => {
            closeJumpList();
            trackEvent('hold_jump_used');
            item.go();
          },
        },
        makeSpan('jump-mark', item.mark),
        makeSpan('one-line', item.label),
      ),
    );
    return buildElement('div', { role: 'group', 'aria-label': label }, makeDiv('jump-h', label), buttons);
  });
  const list = makeDiv('jump-list', rows);
  const popup = buildElement('div', { class: 'jump', role: 'dialog', 'aria-label': 'Go to' }, list);
  popup.style.setProperty('--jump-room', `${Math.round(Math.max(top, window.innerHeight - bottom))}px`);
  popup.addEventListener('keydown', (event) => {
    moveFocus([...list.querySelectorAll('button')], event);
  });
  const close = openFloating({
    element: popup,
    anchor,
    onClose: () => {
      shown = undefined;
    },
  });
  shown = { list, close };
  if (rises) list.scrollTop = list.scrollHeight;
}

function jumpRowAt(x: number, y: number): HTMLElement | null | undefined {
  return document.elementFromPoint(x, y)?.closest<HTMLElement>('.jump-row');
}

/** Highlights the entry under the pointer, and scrolls the list if the pointer is at its edge. */
function followJumpPointer(x: number, y: number): void {
  if (!shown) return;
  const { list } = shown;
  const { top, bottom } = list.getBoundingClientRect();
  if (y < top + scrollEdge.top) list.scrollTop -= scrollStep;
  else if (y > bottom - scrollEdge.bottom) list.scrollTop += scrollStep;
  const hot = jumpRowAt(x, y);
  if (hot && !hot.classList.contains('hot')) navigator.vibrate?.(4);
  for (const row of list.querySelectorAll('.jump-row')) row.classList.toggle('hot', row === hot);
}

/**
 * Makes a mode's button open a list of its pages when it is held. The person can slide to an entry and release, or
 * release elsewhere and tap an entry. A short press works as usual.
 */
export function attachHoldToJump(button: HTMLElement, groups: () => readonly JumpGroup[]): void {
  bindHold(button, {
    afterMs: holdMs,
    open: () => {
      navigator.vibrate?.(12);
      openJumpList(button, groups());
      trackEvent('hold_jump_opened');
    },
    follow: followJumpPointer,
    release: (x, y) => jumpRowAt(x, y)?.click(),
  });
}
