import { Remembered } from '#foundation/reads.ts';

// Whether the coach's popup is open. What closes it, and what opens it, need not know how it is drawn.

const isOpen = new Remembered(false);

export function isCoachPopupOpen(): boolean {
  return isOpen.value;
}

export function openCoachPopup(): void {
  isOpen.value = true;
}

export function closeCoachPopup(): void {
  isOpen.value = false;
}
