import { expect, onTestFinished, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerOpeners } from './openers.ts';
import { showReminders } from './reminders.ts';

test('a reminder opens its task after the move to its page, which closes open windows', async () => {
  setClock('2026-04-16T09:00:00Z');
  const happened: string[] = [];
  const leave = () => happened.push(`left for ${location.hash}`);
  addEventListener('hashchange', leave);
  onTestFinished(() => removeEventListener('hashchange', leave));
  registerOpeners({ openTaskWindow: (_store, id) => happened.push(`opened ${id}`) });

  const store = makeStore({
    tasks: ['Milk', 'Bread'].map((title) => makeTask(title, { remindAt: '2026-04-16T09:00' })),
  });
  store.setReminders({ enabled: true });
  location.hash = 'tasks';
  await vi.waitFor(() => expect(happened.splice(0)).toEqual(['left for #tasks']));
  showReminders(store, {});
  press('Milk');
  await vi.waitFor(() => expect(happened).toEqual(['left for #today', 'opened t-milk']));
  press('Bread');
  expect(happened.at(-1)).toBe('opened t-bread');
});
