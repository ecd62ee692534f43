import { pendingAlarmCount, syncNativeAlarms } from '#device/phone/alarms.ts';
import {
  nativeNotificationPermission,
  requestNotificationPermission,
  sendTestNotification,
} from '#device/phone/permission.ts';
import type { PhonePermission } from '#device/phone/reminders-plugin.ts';
import { turnOnNotifications } from '#device/phone/turn-on-notifications.ts';
import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';

// Parts of the reminder settings that exist only in the phone app.

const obstacles: Readonly<Partial<Record<PhonePermission, string>>> = {
  denied: 'Blocked in Android settings',
  prompt: 'Not allowed yet',
};

/** Turns reminders on, and asks the person to allow notifications on this phone. They stay on whatever the answer. */
export async function turnOnAndAsk({ store }: SettingsContext): Promise<void> {
  store.setReminders({ enabled: true });
  await requestNotificationPermission();
  await syncNativeAlarms(store);
}

/** Shows in an element why this phone shows no reminders, with a button that solves it. Does nothing if all is well. */
export async function showPhoneObstacle(place: HTMLElement, { store }: SettingsContext): Promise<void> {
  const permission = await nativeNotificationPermission();
  const obstacle = permission && obstacles[permission];
  if (!obstacle) return;
  const text = makeDiv('gs-status is-bad', obstacle);
  setChildren(
    place,
    text,
    makeButton('mini-btn', () => void turnOnNotifications(store), 'Turn on'),
  );
}

const testResults = {
  sent: 'Sent',
  denied: 'Blocked in Android settings',
  unavailable: 'Couldn’t send',
} as const;

/** Shows a test notification on the phone. Resolves to a text about the result. */
export async function testOnPhone(): Promise<string> {
  return testResults[await sendTestNotification()];
}

async function countText(): Promise<string> {
  const count = await pendingAlarmCount();
  if (count === undefined) return 'Could not check';
  return count === 0 ? 'None' : `${count} set`;
}

/** Shows in an element how many reminders the phone has scheduled, with a button that schedules them again. */
export function showHeldAlarms(place: HTMLElement, { store }: SettingsContext): void {
  const result = makeSpan('gs-status');
  result.role = 'status';
  const check = async () => {
    const permission = await requestNotificationPermission();
    await syncNativeAlarms(store);
    const text = await countText();
    result.textContent = permission === 'granted' ? text : 'Blocked in Android Settings';
  };
  void countText().then((text) => {
    result.textContent = text;
  });
  setChildren(
    place,
    result,
    makeButton('mini-btn', () => void check(), 'Check'),
  );
}
