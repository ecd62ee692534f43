import './anchored-pop.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import { openWindow } from '#foundation/ui/windows.ts';

const margin = 8;

// Only one popover or sheet can be open in the whole application.
let closeOpen: (() => void) | undefined;

/** Closes the popover or sheet that is open. */
export function closeAnchoredPop(): void {
  closeOpen?.();
}

function prepare(box: HTMLElement): void {
  box.role = 'dialog';
  box.tabIndex = -1;
  box.classList.add('anchored-pop');
}

/** Opens a box beside a control. The box is `width` pixels wide, or less if the window is narrower. */
export function openAnchoredPop(anchor: HTMLElement, box: HTMLElement, width: number): void {
  closeAnchoredPop();
  prepare(box);
  const fitting = Math.min(width, window.innerWidth - 2 * margin);
  box.style.width = `${fitting}px`;
  const passesEdge = anchor.getBoundingClientRect().left + fitting > window.innerWidth - margin;
  const opener = noteOpener(anchor);
  closeOpen = openFloating({
    element: box,
    anchor,
    align: passesEdge ? 'right' : 'left',
    margin,
    onClose: () => {
      closeOpen = undefined;
      giveFocusBack(opener);
    },
  });
  box.focus({ preventScroll: true });
}

/** Opens a box as a sheet at the bottom of the window, for phones. */
export function openPopSheet(box: HTMLElement): void {
  closeAnchoredPop();
  prepare(box);
  box.classList.add('is-sheet');
  box.ariaModal = 'true';
  const opened = openWindow({
    box,
    backdrop: makeDiv('pop-scrim', box),
    onClose: () => {
      if (closeOpen === opened.close) closeOpen = undefined;
    },
  });
  closeOpen = opened.close;
}
