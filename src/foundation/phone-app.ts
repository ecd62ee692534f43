/** What the phone app provides to the page for access to the device. */
export interface PhoneBridge {
  isNativePlatform(): boolean;
  isPluginAvailable(name: string): boolean;
  registerPlugin(name: string): unknown;
}

declare global {
  var phoneBridge: PhoneBridge | undefined;
}

export function isNativeApp(): boolean {
  try {
    return globalThis.phoneBridge?.isNativePlatform() === true;
  } catch {
    return false;
  }
}

const plugins = new Map<string, unknown>();

/**
 * A plug-in of the phone app. Undefined outside the phone app, or if the installed version of the app doesn't have it.
 */
export function phonePlugin<Plugin>(name: string): Plugin | undefined {
  const bridge = globalThis.phoneBridge;
  if (!bridge || !isNativeApp() || !bridge.isPluginAvailable(name)) return undefined;
  // A plug-in can only be registered once, so it is cached.
  if (!plugins.has(name)) plugins.set(name, bridge.registerPlugin(name));
  return plugins.get(name) as Plugin;
}
