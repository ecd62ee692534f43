import { Remembered } from '#foundation/reads.ts';
import { holdTab } from '#foundation/ui/focus.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** The sheets of a phone's top bar: the pages, the current page, and the account. */
export type PhoneSheet = 'nav' | 'page' | 'me';

const shown = new Remembered<PhoneSheet | undefined>(undefined);
let stopListening: (() => void) | undefined;

/** Returns the open sheet. */
export function openPhoneSheet(): PhoneSheet | undefined {
  return shown.value;
}

const panelOf = () => document.querySelector<HTMLElement>('.psheet');

function onKey(event: KeyboardEvent): void {
  const panel = panelOf();
  // A window above the sheet handles its own keys.
  if (!panel || [...document.querySelectorAll('[aria-modal="true"]')].at(-1) !== panel) return;
  holdTab(panel, event);
  if (event.key === 'Escape') leavePhoneSheet();
}

/**
 * Opens a sheet and gives it the focus. Another open sheet is replaced. The phone's Back button closes the sheet
 * instead of leaving the page.
 */
export function showPhoneSheet(sheet: PhoneSheet): void {
  shown.value = sheet;
  drawNow();
  panelOf()?.focus({ preventScroll: true });
  if (stopListening) return;
  // The sheet handles keys even if the focus is elsewhere.
  document.addEventListener('keydown', onKey);
  const releaseBack = pushOverlayHistory(leavePhoneSheet);
  stopListening = () => {
    document.removeEventListener('keydown', onKey);
    releaseBack();
  };
}

export function closePhoneSheet(): void {
  shown.value = undefined;
  stopListening?.();
  stopListening = undefined;
}

/** Closes the open sheet, and returns the focus to the button that opened it. */
export function leavePhoneSheet(): void {
  const opener = document.querySelector<HTMLElement>(`[data-sheet="${openPhoneSheet()}"]`);
  opener?.focus({ preventScroll: true });
  closePhoneSheet();
}
