import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';

// What the person looks at belongs to the device: a phone can show the work while the computer shows everything.
const key = 'orvane.space';

/** Shows what the person looked at last on this device, as far as the plan still has it. */
export function restoreCurrentSpace({ data }: Pick<PlanStore, 'data'>): void {
  setCurrentSpace(data, readStoredText(key));
}

/** Shows "all", "personal" or a space from now on. */
export function chooseSpace({ data }: Pick<PlanStore, 'data'>, space: string): void {
  if (space === 'all') removeStoredKey(key);
  else writeStoredText(key, space);
  setCurrentSpace(data, space);
}
