import { Remembered } from '#foundation/reads.ts';
import type { ShareEngine } from './share-engine.ts';

const current = new Remembered<ShareEngine | undefined>(undefined);

/** Sets the engine through which this page shares. */
export function setShareEngine(engine: ShareEngine | undefined): void {
  current.value = engine;
}

/** What shares things with others; none until it has been loaded, and in a demo. */
export function getShareEngine(): ShareEngine | undefined {
  return current.value;
}

/** Whether sharing works: the account has answered, and it knows of sharing. */
export function isSharingAvailable(): boolean {
  return current.value?.available ?? false;
}
