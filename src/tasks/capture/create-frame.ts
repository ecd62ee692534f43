import './create-sheet.css';
import type { Child } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { onLeavePage } from '#shell/cells.ts';

const wideEnough = '(min-width: 45em)';
const edge = 12;
const besidePoint = 14;
const abovePoint = 40;

let closeOpen: (() => void) | undefined;

/** Closes the sheet in which something new is being made; what was typed in it is kept as a draft. */
export function closeCreateSheet(): void {
  closeOpen?.();
}

/** A sheet for making something new. */
export interface CreateFrame {
  sheet: HTMLElement;
  close: () => void;
}

/** What such a sheet shows at first. */
export interface CreateFrameOptions {
  head: Child;
  body: Child;
  /** Has the focus at first. */
  title: HTMLElement;
  onClose: () => void;
}

/** Opens a sheet for making something new; an open one closes first. */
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
  // Pressing a button leaves the caret in the title: on a phone the keyboard would go, and all would move.
  sheet.addEventListener('mousedown', (event) => {
    const isButton = event.target instanceof Element && event.target.closest('button');
    if (isButton && document.activeElement === title) event.preventDefault();
  });
  return { sheet, close };
}

/** Places a sheet beside what was pressed, where there is room for that, and keeps it there. */
export function anchorSheetNear(
  sheet: HTMLElement,
  { x, y, width: covered = 0 }: { x: number; y: number; width?: number },
): void {
  if (!matchMedia(wideEnough).matches) return;
  sheet.parentElement?.classList.add('is-anchored');
  const place = () => {
    const { offsetWidth: width, offsetHeight: height } = sheet;
    const within = (wanted: number, room: number) =>
      Math.round(Math.max(edge, Math.min(wanted, room - edge)));
    const right = x + covered + besidePoint;
    const left = right + width > innerWidth - edge ? x - besidePoint - width : right;
    sheet.style.left = `${within(left, innerWidth - width)}px`;
    sheet.style.top = `${within(y - abovePoint, innerHeight - height)}px`;
  };
  place();
  new ResizeObserver(place).observe(sheet);
}

onLeavePage(closeCreateSheet);
