import './sheet.css';
import { buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { openWindow } from './windows.ts';

export interface SheetOptions {
  /** The class of its backdrop. Only one sheet of each kind can be open: a new one replaces the old. */
  kind: string;
  /** Shown at the top, beside the close button. The first heading in the sheet is its accessible name. */
  head: Child;
  body: Child;
  /** The element that gets the focus at first. Otherwise the sheet itself does. */
  focus?: HTMLElement;
  /** Called when the person closes the sheet, but not when another one replaces it. */
  onClose?: (() => void) | undefined;
  /** Returns true while the sheet must not be closed. */
  isHeld?: () => boolean;
  /** Whether a press outside leaves it open, because it asks for something that can't easily be repeated. */
  staysOpen?: boolean;
}

let count = 0;

/** Opens a small modal window. Returns the function that closes it. */
export function openSheet(options: SheetOptions): () => void {
  const { kind, head, body, focus, onClose, isHeld, staysOpen } = options;
  const dismiss = () => {
    if (!isHeld?.()) opened.close();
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
  const opened = openWindow({
    box: sheet,
    backdrop: makeDiv(`key-sheet-back ${kind}`, sheet),
    focus,
    kind,
    staysOpen,
    onLeave: dismiss,
    onClose,
  });
  return opened.close;
}
