import { remindersPlugin } from './reminders-plugin.ts';

/** By what the server reaches this phone; nothing outside the phone app. */
export async function nativePushToken(): Promise<string | undefined> {
  try {
    return (await remindersPlugin()?.pushToken())?.token || undefined;
  } catch {
    return undefined;
  }
}
