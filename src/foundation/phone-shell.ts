/** What the phone app puts on its page to reach the device. */
export interface PhoneBridge {
  isNativePlatform(): boolean;
  isPluginAvailable(name: string): boolean;
  registerPlugin(name: string): unknown;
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

const plugins = new Map<string, unknown>();

/** The phone app's plug-in of that name; none outside the phone app, or when this build of it has no such one. */
export function phonePlugin<Plugin>(name: string): Plugin | undefined {
  const bridge = globalThis.phoneBridge;
  if (!bridge || !isNativeApp() || !bridge.isPluginAvailable(name)) return undefined;
  // The bridge takes each name once.
  if (!plugins.has(name)) plugins.set(name, bridge.registerPlugin(name));
  return plugins.get(name) as Plugin;
}
