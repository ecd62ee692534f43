import { expect, test } from 'vitest';
import { makeList } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { choose, field } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

const shown = () =>
  [field<HTMLSelectElement>('Tab'), field<HTMLSelectElement>('Page or list')].map(
    (menu) => menu.selectedOptions[0]?.text,
  );

test('the application opens with the chosen page, and choosing Today also returns it to the sidebar', () => {
  const store = makeStore({ lists: [makeList('Garden'), makeList('Home')] });
  const page = openRoomPage(store, 'settings', 'general');
  expect(shown()).toEqual(['Do', 'Today']);
  choose('Tab', 'Lists');
  choose('Page or list', 'List · Home');
  expect(store.data.settings.openOn).toBe('list:l-home');

  page.go('settings', 'sidebar');
  choose('Today in the sidebar', 'No');
  page.go('settings', 'general');
  choose('Tab', 'Do');
  expect([store.data.settings.openOn, store.isViewHidden('today')]).toEqual([undefined, false]);
  page.go('settings', 'sidebar');
  expect(document.querySelector('[aria-label="Today in the sidebar"]')).toBeNull();
});

test('a chosen page that is hidden from the sidebar is still selected here, so that Today can be chosen instead', () => {
  const store = makeStore({
    lists: [makeList('Garden', { archivedAt: '2026-01-01' })],
    settings: { openOn: 'list:l-garden', hiddenViews: ['matrix'] },
  });
  openRoomPage(store, 'settings', 'general');
  expect(shown()).toEqual(['Lists', 'List · Garden']);
  choose('Tab', 'Do');
  store.data.settings.openOn = 'matrix';
  openRoomPage(store, 'settings', 'general');
  expect(shown()).toEqual(['Do', 'Priority matrix']);
  choose('Page or list', 'Today');
  expect(store.data.settings.openOn).toBeUndefined();
});

test('Today replaces a page that no longer exists, but the stored choice stays until another page is chosen', () => {
  const store = makeStore({ settings: { openOn: 'list:l-gone' } });
  openRoomPage(store, 'settings', 'general');
  expect([...shown(), store.data.settings.openOn]).toEqual(['Do', 'Today', 'list:l-gone']);
});
