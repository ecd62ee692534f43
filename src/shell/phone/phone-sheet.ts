import { Remembered } from '#foundation/reads.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';

/** The sheets of the phone's top bar: the pages, this page, and the person with the application. */
export type PhoneSheet = 'nav' | 'page' | 'me';

const shown = new Remembered<PhoneSheet | undefined>(undefined);
let stopListening: (() => void) | undefined;

/** The sheet that is open. */
export function openPhoneSheet(): PhoneSheet | undefined {
  return shown.value;
}

function onKey({ key }: KeyboardEvent): void {
  // What was opened from the sheet and lies over it goes first.
  const isCovered = document.querySelector('[aria-modal="true"]') !== null;
  if (key === 'Escape' && !isCovered) leavePhoneSheet();
}

/** Opens a sheet, in the place of another one. The phone's Back button then closes it in place of leaving the page. */
export function showPhoneSheet(sheet: PhoneSheet): void {
  shown.value = sheet;
  if (stopListening) return;
  // Wherever the focus is.
  document.addEventListener('keydown', onKey);
  const releaseBack = pushOverlayHistory(closePhoneSheet);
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
