import { expect, onTestFinished, test, vi } from 'vitest';
import { appendChildren, clearChildren } from '#foundation/ui/element.ts';
import { choose, field, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';
import { bellGroup } from './bell.ts';

test('e-mails about the product are turned off in the account, and stay on where that was not heard', async () => {
  const rest = vi.fn(async (method: string): Promise<unknown> => (method === 'GET' ? [] : null));
  const sync = { userId: 'ann', rest };
  const redraw = () => {
    clearChildren(document.body);
    appendChildren(document.body, [bellGroup.body(context)]);
  };
  const context = { store: makeStore(), sync, redraw } as unknown as SettingsContext;
  onTestFinished(() => document.body.replaceChildren());
  redraw();
  const name = 'Email me product updates';
  await vi.waitFor(() => expect(field(name).value).toBe('on'));
  choose(name, 'No');
  expect(rest).toHaveBeenLastCalledWith(
    'POST',
    'notify_prefs?on_conflict=user_id',
    expect.objectContaining({ email_updates: false }),
    'resolution=merge-duplicates',
  );
  expect(field(name).value).toBe('off');
  rest.mockRejectedValue(new TypeError('Failed to fetch'));
  choose(name, 'Yes');
  await vi.waitFor(() => expect(toastText()).toMatch(/^Can’t reach Orvane/));
  expect(field(name).value).toBe('off');
  choose('Show sync problems', 'No');
  expect(context.store.data.settings.noticeSyncProblems).toBe(false);
});
