/*
 * Takes sending a notification and waiting for the worker through one mocked registration. The
 * steps share the promise that service-worker.ts keeps for the life of the module, so their order
 * matters: the check that nothing is registered without permission has to come before anything
 * registers.
 */
import { expect, test, vi } from 'vitest';
import { sendTestWebNotification } from './notifications.ts';
import { waitForServiceWorker } from './service-worker.ts';

test('a single service worker shows notifications if they are allowed, and waiting for one that never starts ends', async () => {
  const worker = { showNotification: vi.fn() };
  const register = vi.spyOn(navigator.serviceWorker, 'register').mockResolvedValue(worker as never);
  const permission = vi.spyOn(Notification, 'permission', 'get').mockReturnValue('default');
  expect([await sendTestWebNotification(), register.mock.calls.length]).toEqual(['default', 0]);

  permission.mockReturnValue('granted');
  expect([await sendTestWebNotification(), await sendTestWebNotification()]).toEqual(['sent', 'sent']);
  expect(worker.showNotification).toHaveBeenCalledTimes(2);

  // This promise never settles, so only the 20 ms timer can end the race.
  vi.spyOn(navigator.serviceWorker, 'ready', 'get').mockReturnValue(new Promise(() => {}));
  expect(await waitForServiceWorker(20)).toBeUndefined();
  vi.spyOn(navigator.serviceWorker, 'ready', 'get').mockResolvedValue(worker as never);
  expect(await waitForServiceWorker()).toBe(worker);
  expect(register).toHaveBeenCalledTimes(1);
});
