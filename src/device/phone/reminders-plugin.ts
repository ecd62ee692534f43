import type { MinuteStamp } from '#foundation/basic-types.ts';
import { phonePlugin } from '#foundation/phone-shell.ts';
import type { NativeAlarm } from '#plan/reminders/native-alarms.ts';

/** An alarm that the phone holds, and rings while the application is closed. */
interface HeldAlarm {
  id: number;
  /** The key of the reminder that it rings for. */
  key: string;
  title: string;
  body: string;
  /** The minute at which it rings, in the plan's zone. */
  stamp: MinuteStamp;
  /** Where a tap leads. */
  url: string;
  kind: string;
  objectId: string;
}

/** An alarm as the phone is given it. */
export interface PhoneAlarm extends HeldAlarm {
  /** The moment at which it rings. */
  at: number;
  actions: string[];
  route: NativeAlarm['route'];
}

/** An alarm as the phone tells of it. */
export interface PendingAlarm extends HeldAlarm {
  /** The phone has put it off because the person pressed for that. */
  snoozed?: boolean;
  /** Not every build of the phone app tells it. */
  route?: NativeAlarm['route'];
}

/** A button that was pressed on a notification. */
export interface NotificationAction {
  action: string;
  kind: string;
  objectId: string;
  /** The moment of the press. */
  at: number;
}

/** How the phone records presses in the backend while the application is closed. */
export interface PressRelay {
  url: string;
  anonKey: string;
  token: string;
}

/** The phone app's own plug-in for reminders; every call may fail. */
export interface RemindersPlugin {
  pending(): Promise<{ alarms: PendingAlarm[] }>;
  cancel(alarms: { ids: number[] }): Promise<unknown>;
  schedule(alarms: { alarms: PhoneAlarm[] }): Promise<unknown>;
  /** The notifications on the phone's screen. */
  shown(): Promise<{ shown: { kind: string; objectId: string }[] }>;
  clearShown(settled: { kind: string; ids: string[] }): Promise<{ cleared: number }>;
  /** By it the server reaches the phone. */
  pushToken(): Promise<{ token: string }>;
  /** Without anything in it, the phone forgets the relay that it has. */
  setRelay(relay: PressRelay | Record<string, never>): Promise<unknown>;
  /** The buttons pressed since the last call. */
  takeActions(): Promise<{ actions: NotificationAction[] }>;
  /** Opens the phone's own settings for the application's notifications. */
  openSettings(): Promise<unknown>;
  addListener(event: 'tap', listener: (tap: { url?: unknown }) => void): unknown;
  addListener(event: 'actions', listener: () => void): unknown;
}

/** What the person has said about notifications; "prompt" while they were not asked. */
export type PhonePermission = 'granted' | 'denied' | 'prompt';

/** The phone's plain notifications. */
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

/** The plug-in for reminders; none outside the phone app. */
export const remindersPlugin = (): RemindersPlugin | undefined => phonePlugin('Reminders');

/** The plug-in for plain notifications; none outside the phone app. */
export const localNotificationsPlugin = (): LocalNotificationsPlugin | undefined =>
  phonePlugin('LocalNotifications');
