/*
 * Follows one person through the appearance settings: turning the automatic change on, adjusting
 * it, then choosing a fixed theme, which must win.
 */
import { expect, test } from 'vitest';
import { openRoomPage } from '#kit/room-page.ts';
import { button, choose, field, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { themeForNow } from '#plan/settings/themes.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

test('a chosen theme stays, whatever the automatic change between day and night would show', () => {
  const store = makeStore();
  const { settings } = store.data;
  openRoomPage(store, 'settings', 'appearance');
  expect(field('Night look').disabled).toBe(true);
  choose('Switch automatically', 'Yes');
  expect(settings.themeAuto).toEqual({
    on: true,
    lightFrom: '07:00',
    darkFrom: '19:00',
    day: 'draft',
    night: 'black',
  });
  // An emptied time is not kept: the field returns to its last value.
  write('Day look from', '').blur();
  expect(field('Day look from').value).toBe('07:00');
  choose('Day look', 'Frost');
  choose('Night look', 'Slate');
  // The result depends on the time at which the test runs, so either look is right.
  expect(['frost', 'slate']).toContain(themeForNow(settings));

  // The button's text joins the brand in its picture with the theme's name, and later "In use".
  press('OrvanePaper');
  expect(themeForNow(settings)).toBe('paper');
  expect(settings.themeAuto).toMatchObject({ on: false, night: 'slate' });
  expect(toastText()).toMatch(/^Switch automatically is off/);
  expect(button('OrvanePaperIn use').ariaPressed).toBe('true');
});
