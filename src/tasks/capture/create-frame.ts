import './create-sheet.css';
import type { Child } from '#foundation/ui/element.ts';
import { isSheetWidth } from '#foundation/ui/screen-mode.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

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
      onClose();
    },
  });
  closeOpen = close;
  const sheet = title.closest<HTMLElement>('.key-sheet') ?? title;
  sheet.classList.add('newitem');
  // Pressing a button keeps the focus in the title. Otherwise the keyboard of a phone would close, and everything would
  // move.
  sheet.addEventListener('mousedown', (event) => {
    const isButton = event.target instanceof Element && event.target.closest('button');
    if (isButton && document.activeElement === title) event.preventDefault();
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
