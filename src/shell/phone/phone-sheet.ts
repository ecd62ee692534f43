import { Remembered } from '#foundation/reads.ts';
import { holdTab } from '#foundation/ui/focus.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';

/** The sheets of the phone's top bar: the pages, this page, and the person with the application. */
export type PhoneSheet = 'nav' | 'page' | 'me';

const shown = new Remembered<PhoneSheet | undefined>(undefined);
let stopListening: (() => void) | undefined;

/** The sheet that is open. */
export function openPhoneSheet(): PhoneSheet | undefined {
  return shown.value;
}

const panelOf = () => document.querySelector<HTMLElement>('.psheet');

function onKey(event: KeyboardEvent): void {
  const panel = panelOf();
  // What was opened from the sheet and lies over it goes first.
  if (!panel || [...document.querySelectorAll('[aria-modal="true"]')].at(-1) !== panel) return;
  holdTab(panel, event);
  if (event.key === 'Escape') leavePhoneSheet();
}

/**
 * Opens a sheet, in the place of another one, and gives it the focus. The phone's Back button then closes it in place of
 * leaving the page.
 */
export function showPhoneSheet(sheet: PhoneSheet): void {
  shown.value = sheet;
  drawNow();
  panelOf()?.focus({ preventScroll: true });
  if (stopListening) return;
  // Wherever the focus is.
  document.addEventListener('keydown', onKey);
  const releaseBack = pushOverlayHistory(leavePhoneSheet);
  stopListening = () => {
    document.removeEventListener('keydown', onKey);
    releaseBack();
  };
}

/** Closes the open sheet, if there is one. */
export function closePhoneSheet(): void {
  shown.value = undefined;
  stopListening?.();
  stopListening = undefined;
}

/** Closes the open sheet, and gives the button that opened it the focus back. */
export function leavePhoneSheet(): void {
  const opener = document.querySelector<HTMLElement>(`[data-sheet="${openPhoneSheet()}"]`);
  opener?.focus({ preventScroll: true });
  closePhoneSheet();
}
