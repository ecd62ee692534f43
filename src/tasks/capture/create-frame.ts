import './create-sheet.css';
import type { Child } from '#foundation/ui/element.ts';
import { controls } from '#foundation/ui/pointer-press.ts';
import { isSheetWidth } from '#foundation/ui/screen-mode.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { letPressGoOn } from '#foundation/ui/windows.ts';
import { beginWord, isTyping } from '#shell/typing.ts';

const edge = 12;
const besidePoint = 14;
const abovePoint = 40;

let closeOpen: (() => void) | undefined;

/** Closes the open Create sheet. Unfinished text is kept as a draft. */
export function closeCreateSheet(): void {
  closeOpen?.();
}

/** An open sheet for creating something. */
export interface CreateFrame {
  sheet: HTMLElement;
  close: () => void;
}

/** The initial content of the sheet. */
export interface CreateFrameOptions {
  head: Child;
  body: Child;
  /** Gets the focus at first. */
  title: HTMLElement;
  onClose: () => void;
}

/** Opens a sheet for creating something. If another one is open, it is closed first. */
export function openCreateFrame({ head, body, title, onClose }: CreateFrameOptions): CreateFrame {
  closeCreateSheet();
  const close = openSheet({
    kind: 'newitem-back',
    head,
    body,
    focus: title,
    onClose: () => {
      if (closeOpen === close) closeOpen = undefined;
      // Beside a point of the page, the sheet doesn't dim it, so everything there looks ready to be pressed.
      if (sheet.closest('.is-anchored')) letPressGoOn(controls);
      onClose();
    },
  });
  closeOpen = close;
  const sheet = title.closest<HTMLElement>('.key-sheet') ?? title;
  sheet.classList.add('newitem');
  // Pressing a button keeps the focus in the title. Otherwise the keyboard of a phone would close, and everything would
  // move. What is typed next is a new word.
  let isNewWord = false;
  sheet.addEventListener('mousedown', (event) => {
    const isButton = event.target instanceof Element && event.target.closest('button') !== null;
    isNewWord = isButton && document.activeElement === title;
    if (isNewWord) event.preventDefault();
  });
  title.addEventListener('keydown', (event) => {
    if (event.key === 'Shift') return;
    if (isNewWord && event.key !== ' ' && isTyping(event)) beginWord();
    isNewWord = false;
  });
  return { sheet, close };
}

/**
 * Places a sheet beside the pressed point and keeps it there, but always in sight, also after the device was turned or
 * its keyboard has opened. In a narrow window, it is at its usual place.
 */
export function anchorSheetNear(
  sheet: HTMLElement,
  { x, y, width: covered = 0 }: { x: number; y: number; width?: number },
): void {
  const room = sheet.parentElement;
  if (!room) return;
  const place = () => {
    room.classList.toggle('is-anchored', !isSheetWidth());
    const { offsetWidth: width, offsetHeight: height } = sheet;
    const within = (wanted: number, most: number) =>
      Math.round(Math.max(edge, Math.min(wanted, most - edge)));
    const right = x + covered + besidePoint;
    const left = right + width > room.clientWidth - edge ? x - besidePoint - width : right;
    sheet.style.left = `${within(left, room.clientWidth - width)}px`;
    sheet.style.top = `${within(y - abovePoint, room.clientHeight - height)}px`;
  };
  place();
  const sizes = new ResizeObserver(place);
  sizes.observe(sheet);
  sizes.observe(room);
}
