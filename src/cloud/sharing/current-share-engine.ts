import { Signal } from '#foundation/signals.ts';
import type { ShareEngine } from './share-engine.ts';

const current = new Signal<ShareEngine | undefined>(undefined);

/** Sets the share engine of this page. */
export function setShareEngine(engine: ShareEngine | undefined): void {
  current.value = engine;
}

/** The share engine of this page. Undefined until it is loaded, and in the demo. */
export function getShareEngine(): ShareEngine | undefined {
  return current.value;
}

/** Whether sharing works: the account has answered, and it supports sharing. */
export function isSharingAvailable(): boolean {
  return current.value?.available ?? false;
}
