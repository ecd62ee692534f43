import { expect, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';
import { resolveTabOrder } from '#shell/tables/tabs.ts';

registerPages({ settings: renderSettingsPage });

test('a tab moves past the next listed one, and one press moves it back', () => {
  const store = makeStore();
  openRoomPage(store, 'settings', 'tabs');
  const shown = (device: 'phone' | 'desktop') =>
    resolveTabOrder(store.data.settings, device).flatMap(({ id, hidden }) => (hidden ? [] : [id]));
  const usual = shown('phone');
  // There may be tabs without a page between the settings and Find. They aren't listed.
  press('Move Find up');
  expect(shown('phone').indexOf('find')).toBeLessThan(shown('phone').indexOf('settings'));
  choose('Show Find', 'No');
  expect(shown('phone')).not.toContain('find');
  expect(shown('desktop')).toContain('find');
  buttonsNamed('Reset to default').at(-1)?.click();
  expect(shown('phone')).toEqual(usual);
});

test('sections of the sidebar can be moved, and only optional ones can be hidden', () => {
  const store = makeStore();
  openRoomPage(store, 'settings', 'tabs');
  press('Move Lists up');
  expect(store.data.settings.sidebarSections?.slice(0, 2).map(({ id }) => id)).toEqual(['lists', 'views']);
  expect(document.querySelector('[aria-label="Show Lists"]')).toBeNull();
  choose('Show Links', 'No');
  expect(store.data.settings.sidebarSections).toContainEqual({ id: 'links', hidden: true });
  expect(button('Move Lists up')).toHaveProperty('disabled', true);
});

test('without test features, the Assistant can still be in the bar of a phone, and no other tab counts as being there', () => {
  const screen = () => document.createElement('div');
  registerPages({ today: screen, calendar: screen, notes: screen, pillars: screen });
  const store = makeStore({ settings: { experimental: false, addButton: 'corner' } });
  openRoomPage(store, 'settings', 'tabs');
  const inBar = () =>
    [...document.querySelectorAll('[aria-label=Phone] .gs-order')].flatMap((row) =>
      row.querySelector('.gs-order-place')?.textContent === 'Bar'
        ? [row.querySelector('.gs-order-name')?.textContent]
        : [],
    );
  expect(inBar()).toEqual(['Do', 'Calendar', 'Notes', 'Orvane']);
  store.updateSettings({ coachButtonHidden: true });
  drawNow();
  expect(inBar()).toEqual(['Do', 'Calendar', 'Notes', 'Orvane', 'Global Settings']);
});
