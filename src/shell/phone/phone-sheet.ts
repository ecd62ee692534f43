import { Signal } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { type OpenWindow, openWindow } from '#foundation/ui/windows.ts';

/** The sheets of a phone's top bar: the pages, the current page, and the account. */
export type PhoneSheet = 'nav' | 'page' | 'me';

const shown = new Signal<PhoneSheet | undefined>(undefined);
let opened: OpenWindow | undefined;

/** Returns the open sheet. */
export function openPhoneSheet(): PhoneSheet | undefined {
  return shown.value;
}

/**
 * Opens a sheet and gives it the focus. Another open sheet is replaced. The phone's Back button closes the sheet
 * instead of leaving the page.
 */
export function showPhoneSheet(sheet: PhoneSheet): void {
  shown.value = sheet;
  drawNow();
  const panel = document.querySelector<HTMLElement>('.psheet');
  if (!panel) return;
  opened = openWindow({
    box: panel,
    backdrop: panel.parentElement ?? panel,
    kind: 'phone-sheet',
    // The bar with the button has been drawn again.
    returnFocus: () =>
      document.querySelector<HTMLElement>(`[data-sheet="${sheet}"]`)?.focus({ preventScroll: true }),
    onClose: () => {
      shown.value = undefined;
    },
  });
}

/** Closes the open sheet, and returns the focus to the button that opened it. */
export function closePhoneSheet(): void {
  opened?.close();
}
