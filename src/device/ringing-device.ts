import { isNativeApp } from '#foundation/phone-app.ts';
import { Signal, track } from '#foundation/signals.ts';
import type { RingingDevice } from '#plan/reminders/ring-obstacles.ts';
import { permissionAnswers, webNotificationPermission } from './notifications.ts';

/** What the phone has answered last. Until then, nobody is warned. */
const phonePermission = new Signal<RingingDevice['permission']>('granted');

async function askPhone(): Promise<void> {
  const { nativeNotificationPermission } = await import('./phone/permission.ts');
  const permission = await nativeNotificationPermission();
  phonePermission.value = permission === 'prompt' ? 'default' : (permission ?? 'granted');
}

/** This device, and whether it may show notifications. */
export function ringingDevice(): RingingDevice {
  if (!isNativeApp()) return { kind: 'computer', permission: webNotificationPermission() };
  track(permissionAnswers);
  void askPhone();
  return { kind: 'phone', permission: phonePermission.value };
}
