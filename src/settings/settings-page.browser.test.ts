import { expect, test } from 'vitest';
import { openRoomPage } from '#kit/room-page.ts';
import { button, choose, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { shownSettingsSections } from '#shell/tables/sections.ts';
import { renderSettingsPage } from './settings-page.ts';

registerPages({ settings: renderSettingsPage });

const title = () => document.querySelector('h1')?.textContent;

test('an address opens its section, or the first one if there is no such section', () => {
  const store = makeStore();
  const settings = openRoomPage(store, 'settings', 'time');
  expect(title()).toBe('Time');
  for (const query of ['widgets', 'nothing']) {
    settings.go('settings', query);
    expect(title()).toBe(shownSettingsSections(store.data)[0]?.label);
  }
});

test('a closed group shows a summary, and stays closed while other sections are visited', () => {
  const page = openRoomPage(makeStore({ settings: { timeZone: 'UTC' } }), 'settings', 'time');
  choose('Clock', '24-hour — 14:30');
  press('Clock and time zone24-hour · UTC');
  page.go('settings', 'about');
  page.go('settings', 'time');
  expect(button('Clock and time zone24-hour · UTC').ariaExpanded).toBe('false');
  expect(document.querySelector('[aria-label="Time zone"]')).toBeNull();
  press('Clock and time zone24-hour · UTC');
  choose('Clock', '12-hour — 2:30 PM');
});

test('groups for what the person has added are there before anything is, and say so', () => {
  openRoomPage(makeStore(), 'settings', 'tasks');
  for (const [group, summary] of [
    ['Quick filters', 'None'],
    ['Templates', 'None yet'],
  ]) {
    expect(button(`${group}${summary}`).ariaExpanded).toBe('true');
    expect(document.querySelector(`[aria-label="${group}"]`)?.textContent).toContain('None yet');
  }
});
