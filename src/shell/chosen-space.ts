import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';

// The space is stored on the device, so that a phone can show another one than the computer.
const key = 'orvane.space';

/** Shows the space that was chosen last on this device, if it still exists. */
export function restoreCurrentSpace({ data }: Pick<PlanStore, 'data'>): void {
  setCurrentSpace(data, readStoredText(key));
}

/** Chooses "all", "personal" or the id of a space. */
export function chooseSpace({ data }: Pick<PlanStore, 'data'>, space: string): void {
  if (space === 'all') removeStoredKey(key);
  else writeStoredText(key, space);
  setCurrentSpace(data, space);
}
