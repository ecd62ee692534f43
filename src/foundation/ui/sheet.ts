import './sheet.css';
import { buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { giveFocusBack, holdTab, noteOpener } from './focus.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { onPressBeside } from './pointer-press.ts';

/** What a sheet shows. */
export interface SheetOptions {
  /** The class of its backdrop. Of each there is one sheet at most: a new one takes the place of the old. */
  kind: string;
  /** Stands at the top, beside the button that closes. The first heading of the sheet is its name. */
  head: Child;
  body: Child;
  /** What has the focus at first; otherwise the sheet itself. */
  focus?: HTMLElement;
  /** Called when the person closes the sheet, not when another takes its place. */
  onClose?: () => void;
  /** Whether the person can't close it now. */
  isHeld?: () => boolean;
  /** Whether a press beside it closes nothing, since it asks for what can't be had again with another press. */
  staysOpen?: boolean;
}

const backdropClass = 'key-sheet-back';
let count = 0;
const closers = new Set<() => void>();
/** What lets go of the browser's Back button, by the backdrop of the sheet that has it. */
const backReleases = new WeakMap<Element, () => void>();

/** What sheets were opened from, by their backdrops. */
const openers = new WeakMap<Element, ReturnType<typeof noteOpener>>();

/** Takes the sheets of a kind off the page without telling their owner. */
export function removeSheets(kind = backdropClass): void {
  for (const backdrop of document.querySelectorAll(`.${kind}`)) {
    backReleases.get(backdrop)?.();
    backdrop.remove();
  }
}

/** Closes all sheets, as the person would. */
export function closeSheets(): void {
  for (const close of [...closers]) close();
}

/** Whether something happens in a window that was opened from a sheet, and lies over it. */
function isInWindowOver(backdrop: HTMLElement, { target }: Event): boolean {
  const window = target instanceof Element ? target.closest('[role="dialog"]') : null;
  if (!window || backdrop.contains(window)) return false;
  return (backdrop.compareDocumentPosition(window) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

/** Opens a small window over the page, which waits until it is closed, by the browser's Back as well. Gives what closes it. */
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
    // The sheet alone takes it: behind it, the same key clears a selection or leaves a mode.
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
  // A sheet that is taller than the window begins at its top.
  if (focus) focus.focus();
  else sheet.focus({ preventScroll: true });
  return close;
}
