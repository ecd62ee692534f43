/** What the phone app puts on its page to reach the device. */
export interface PhoneBridge {
  isNativePlatform(): boolean;
}

declare global {
  var phoneBridge: PhoneBridge | undefined;
}

/** Whether the page runs inside the phone app. */
export function isNativeApp(): boolean {
  try {
    return globalThis.phoneBridge?.isNativePlatform() === true;
  } catch {
    return false;
  }
}
