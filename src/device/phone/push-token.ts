import { remindersPlugin } from './reminders-plugin.ts';

/** The token with which the server can reach this phone. Undefined in a browser. */
export async function nativePushToken(): Promise<string | undefined> {
  try {
    return (await remindersPlugin()?.pushToken())?.token || undefined;
  } catch {
    return undefined;
  }
}
