import './sheet.css';
import { buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { giveFocusBack, holdTab, noteOpener } from './focus.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { onPressBeside } from './pointer-press.ts';

export interface SheetOptions {
  /** The class of its backdrop. Only one sheet of each kind can be open: a new one replaces the old. */
  kind: string;
  /** Shown at the top, beside the close button. The first heading in the sheet is its accessible name. */
  head: Child;
  body: Child;
  /** The element that gets the focus at first. Otherwise the sheet itself does. */
  focus?: HTMLElement;
  /** Called when the person closes the sheet, but not when another one replaces it. */
  onClose?: () => void;
  /** Returns true while the sheet must not be closed. */
  isHeld?: () => boolean;
  /** Whether a press outside doesn't close it. For sheets that ask for something which can't easily be repeated. */
  staysOpen?: boolean;
}

const backdropClass = 'key-sheet-back';
let count = 0;
const closers = new Set<() => void>();
/** For each open backdrop, the function that releases the browser's Back button. */
const backReleases = new WeakMap<Element, () => void>();

/** For each open backdrop, the control that the sheet was opened from. */
const openers = new WeakMap<Element, ReturnType<typeof noteOpener>>();

/** Removes the sheets of a kind from the page without calling `onClose`. */
export function removeSheets(kind = backdropClass): void {
  for (const backdrop of document.querySelectorAll(`.${kind}`)) {
    backReleases.get(backdrop)?.();
    backdrop.remove();
  }
}

/** Closes all sheets, as if the person had closed them. */
export function closeSheets(): void {
  for (const close of [...closers]) close();
}

/** Whether an event is in a window that was opened from a sheet, and lies above it. */
function isInWindowOver(backdrop: HTMLElement, { target }: Event): boolean {
  const window = target instanceof Element ? target.closest('[role="dialog"]') : null;
  if (!window || backdrop.contains(window)) return false;
  return (backdrop.compareDocumentPosition(window) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

/** Opens a small modal window. The browser's Back button closes it, too. Returns the function that closes it. */
export function openSheet(options: SheetOptions): () => void {
  const { kind, head, body, focus, onClose, isHeld, staysOpen } = options;
  const replaced = document.querySelector(`.${kind}`);
  removeSheets(kind);
  const opener = (replaced && openers.get(replaced)) ?? noteOpener();

  const stopListening = () => window.removeEventListener('keydown', onKey, true);
  const close = () => {
    closers.delete(close);
    if (!backdrop.isConnected) return;
    stopListening();
    backdrop.remove();
    giveFocusBack(opener);
    backReleases.get(backdrop)?.();
    onClose?.();
  };
  const dismiss = () => {
    if (!isHeld?.()) close();
  };
  const onKey = (event: KeyboardEvent) => {
    if (!backdrop.isConnected) return stopListening();
    if ([...document.querySelectorAll(`.${backdropClass}`)].at(-1) !== backdrop) return;
    if (isInWindowOver(backdrop, event)) return;
    holdTab(sheet, event);
    if (event.key !== 'Escape' || event.isComposing) return;
    // Otherwise the same key would also clear a selection or end a mode behind the sheet.
    event.preventDefault();
    event.stopImmediatePropagation();
    dismiss();
  };

  const closeButton = makeButton('icon-btn key-sheet-x', dismiss, '×');
  closeButton.ariaLabel = 'Close';
  const sheet = buildElement(
    'div',
    { class: 'key-sheet', role: 'dialog', 'aria-modal': 'true', tabIndex: -1 },
    makeDiv('key-sheet-head', head, closeButton),
    body,
  );
  const heading = sheet.querySelector('h2');
  if (heading) {
    count += 1;
    heading.id = `sheet-name-${count}`;
    sheet.setAttribute('aria-labelledby', heading.id);
  }

  const backdrop = makeDiv(`${backdropClass} ${kind}`, sheet);
  if (!staysOpen) onPressBeside(backdrop, dismiss);

  openers.set(backdrop, opener);
  document.body.append(backdrop);
  closers.add(close);
  backReleases.set(backdrop, pushOverlayHistory(close));
  window.addEventListener('keydown', onKey, true);
  // A sheet that is taller than the window starts at its top.
  if (focus) focus.focus();
  else sheet.focus({ preventScroll: true });
  return close;
}
