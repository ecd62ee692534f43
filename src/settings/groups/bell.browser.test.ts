/*
 * Tests the switches of the bell group on a drawn page, first without sharing and then with a
 * share engine whose requests go to the mocked `rest`. The last part lets one request fail, and
 * expects a toast and the old value in the menu.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { choose, field, toastText } from '#kit/screen.ts';
import { startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';
import { bellGroup } from './bell.ts';

/**
 * The arguments of a request that inserts the preferences of a person, or merges them into the row
 * with the same `user_id`. A test names just the fields that it cares about.
 */
const told = (row: object) => [
  'POST',
  'notify_prefs?on_conflict=user_id',
  expect.objectContaining(row),
  'resolution=merge-duplicates',
];

test('notices in the bell and by email can be turned off, and a failed change is shown as undone', async () => {
  const context = { store: makeStore() } as SettingsContext;
  // The body is built inside a function so that it can be drawn again. The email switches used
  // below appear without the test rendering anything anew.
  document.body.append(followedDiv('', () => [makeDiv('', bellGroup.body(context))]));
  onTestFinished(() => document.body.replaceChildren());
  choose('Show sync problems', 'No');
  expect(context.store.data.settings.noticeSyncProblems).toBe(false);
  expect(document.querySelectorAll('select')).toHaveLength(1);

  const { rest } = await startSharing(context.store, []);
  choose('A task is assigned to me', 'No');
  expect(context.store.data.settings.noticeAssigned).toBe(false);
  const news = 'Email me product updates';
  choose(news, 'No');
  expect(rest).toHaveBeenLastCalledWith(...told({ email_updates: false }));
  choose('Email me when a task is assigned to me', 'Yes');
  // One flipped switch sends both sharing preferences, so `email_shared` is in the row although it
  // wasn't touched.
  expect(rest).toHaveBeenLastCalledWith(...told({ email_shared: true, email_assigned: true }));
  expect(field(news).value).toBe('off');

  rest.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  choose(news, 'Yes');
  await vi.waitFor(() => expect(toastText()).toMatch(/^Can’t reach Orvane/));
  expect(field(news).value).toBe('off');
});
