import { Signal } from '#foundation/signals.ts';

// Whether the coach's popup is open. This is a file of its own, so that others can open and close the popup without
// importing its screens.

const isOpen = new Signal(false);

export function isCoachPopupOpen(): boolean {
  return isOpen.value;
}

export function openCoachPopup(): void {
  isOpen.value = true;
}

export function closeCoachPopup(): void {
  isOpen.value = false;
}
