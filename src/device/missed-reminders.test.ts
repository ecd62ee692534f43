import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { keepMissed, remindersToShow } from './missed-reminders.ts';

test('a device that was offline for days still shows what another one has set for a task ahead', () => {
  emptyDeviceStorage();
  const store = makeStore({ settings: { reminders: { ...reminderDefaults, enabled: true } } as never });
  for (const day of ['01', '02', '03', '04']) {
    setClock(`2026-02-${day}T12:00:00Z`);
    expect(remindersToShow(store)).toEqual([]);
    keepMissed(store, () => true, '2026-02-01T12:00:00Z');
  }
  const insurance = { createdAt: '2026-02-01T13:00:00Z', scheduledFor: '2026-04-30' };
  const elsewhere = makeStore(structuredClone(store.data));
  elsewhere.addTask('Cancel the insurance', { ...insurance, remindAt: '2026-02-02T09:00' });
  store.takeOver(structuredClone(elsewhere.data));
  expect(remindersToShow(store).map(({ title }) => title)).toEqual(['Cancel the insurance']);
});
