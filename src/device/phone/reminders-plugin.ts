import type { MinuteStamp } from '#foundation/basic-types.ts';
import { phonePlugin } from '#foundation/phone-app.ts';
import type { NativeAlarm } from '#plan/reminders/native-alarms.ts';

/** An alarm on the phone, which rings even if the application is closed. */
interface HeldAlarm {
  id: number;
  /** The key of its reminder. */
  key: string;
  title: string;
  body: string;
  /** The minute at which it rings, in the plan's time zone. */
  stamp: MinuteStamp;
  /** The address that is opened by tapping it. */
  url: string;
  kind: string;
  objectId: string;
}

/** An alarm in the form in which it is passed to the phone. */
export interface PhoneAlarm extends HeldAlarm {
  /** The moment at which it rings, in epoch milliseconds. */
  at: number;
  actions: string[];
  route: NativeAlarm['route'];
}

/** An alarm as the phone reports it. */
export interface PendingAlarm extends HeldAlarm {
  /** Whether the person has snoozed it on the phone. */
  snoozed?: boolean;
  /** Older versions of the phone app don't return it. */
  route?: NativeAlarm['route'];
}

/** A press on a button of a notification. */
export interface NotificationAction {
  action: string;
  kind: string;
  objectId: string;
  /** The time of the press, in epoch milliseconds. */
  at: number;
}

/** The data with which the phone can record presses in the backend while the application is closed. */
export interface PressRelay {
  url: string;
  anonKey: string;
  token: string;
}

/** The phone app's plug-in for reminders. Every call can fail. */
export interface RemindersPlugin {
  pending(): Promise<{ alarms: PendingAlarm[] }>;
  cancel(alarms: { ids: number[] }): Promise<unknown>;
  schedule(alarms: { alarms: PhoneAlarm[] }): Promise<unknown>;
  /** The notifications that are currently shown. */
  shown(): Promise<{ shown: { kind: string; objectId: string }[] }>;
  clearShown(settled: { kind: string; ids: string[] }): Promise<{ cleared: number }>;
  /** The token with which the server can reach the phone. */
  pushToken(): Promise<{ token: string }>;
  /** An empty object deletes the current relay. */
  setRelay(relay: PressRelay | Record<string, never>): Promise<unknown>;
  /** The presses since the last call. */
  takeActions(): Promise<{ actions: NotificationAction[] }>;
  /** Opens the phone's settings for the application's notifications. */
  openSettings(): Promise<unknown>;
  addListener(event: 'tap', listener: (tap: { url?: unknown }) => void): unknown;
  addListener(event: 'actions', listener: () => void): unknown;
}

/** Whether the person allows notifications. "prompt" means that they haven't been asked. */
export type PhonePermission = 'granted' | 'denied' | 'prompt';

/** The phone app's plug-in for simple notifications. */
export interface LocalNotificationsPlugin {
  checkPermissions(): Promise<{ display: PhonePermission }>;
  requestPermissions(): Promise<{ display: PhonePermission }>;
  schedule(notifications: {
    notifications: {
      id: number;
      title: string;
      body: string;
      schedule: { at: Date; allowWhileIdle: boolean };
    }[];
  }): Promise<unknown>;
}

/** The plug-in for reminders. Undefined in a browser. */
export const remindersPlugin = (): RemindersPlugin | undefined => phonePlugin('Reminders');

/** The plug-in for simple notifications. Undefined in a browser. */
export const localNotificationsPlugin = (): LocalNotificationsPlugin | undefined =>
  phonePlugin('LocalNotifications');
