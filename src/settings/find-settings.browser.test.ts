/*
 * Checks that settings are found by the names on the screen and by related words, and that
 * following a result leads to its row. The first test draws the sections and compares their rows
 * with the search, so a row that can't be found is reported by name. The later tests pass an id to
 * `seekFoundSetting` and look at what the page then shows. Such an id joins section, group and
 * row, as in "time/work/Days".
 */
import { expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { checkInDefaults } from '#plan/document/plan-constants.ts';
import { registerPages } from '#shell/page-builders.ts';
import { findSettings, seekFoundSetting } from './find-settings.ts';
import { settingsGroups } from './group-table.ts';
import { renderSettingsPage } from './settings-page.ts';

registerPages({ settings: renderSettingsPage });

const reminders = {
  enabled: true,
  tasks: true,
  recaps: false,
  leadMinutes: 10,
  quietBefore: 7,
  quietAfter: 21,
};

// The order of the cases matters. The second registers a chat page and nothing here removes it
// again, so the case without one has to run first.
test.each(['before the Assistant can be asked anything', 'once it can be asked'])(
  'every row of settings is found by its name, %s',
  async (when) => {
    await screen.viewport(1280, 900);
    if (when.startsWith('once')) registerPages({ chat: () => document.createElement('div') });
    const store = makeStore({ settings: { reminders, checkIns: { ...checkInDefaults, enabled: true } } });
    const page = openRoomPage(store, 'settings', 'time');
    const missing: string[] = [];
    for (const { id, section, label, rows } of settingsGroups) {
      if (!rows) continue;
      page.go('settings', section);
      // Only rows that are really drawn are checked. A group that isn't on the page gives no names
      // and adds nothing to `missing`.
      const group = document.querySelector(`section[aria-label="${label}"]`);
      const names = [...(group?.querySelectorAll('.sw-row-name') ?? [])].map(
        ({ textContent }) => textContent,
      );
      for (const name of names) {
        const found = findSettings(store, name ?? '').map((result) => result.id);
        // Compares ids instead of titles, because rows in different groups may share a name. As
        // `findSettings` returns at most four results, the row also has to rank among those.
        if (!found.includes([section, id, name].join('/'))) missing.push(`${label}: ${name}`);
      }
    }
    expect(missing).toEqual([]);
  },
);

// The title only has to be among the results, not the first of them.
test.each([
  ['dark mode', 'Dark'],
  ['dark theme', 'Dark'],
  ['quiet', 'Not before'],
  ['first day', 'Weeks start on'],
  ['priority', 'Default impact'],
  ['apk', 'Android'],
])('“%s” finds “%s”', (typed, title) => {
  expect(findSettings(makeStore(), typed).map((result) => result.title)).toContain(title);
});

test('a found setting is scrolled into view, marked and focused, even if its group was closed', async () => {
  const page = openRoomPage(makeStore(), 'settings', 'time');
  const fold = () => document.querySelector<HTMLElement>('[aria-label="Work days"] .gs-fold');
  fold()?.click();
  page.go('settings', 'about');
  // Asked for while another section is shown, so the request has to last until the row is drawn.
  seekFoundSetting('time/work/Days');
  page.go('settings', 'time');
  expect(fold()?.ariaExpanded).toBe('true');
  expect(document.querySelector('.is-sought .sw-row-name')?.textContent).toBe('Days');
  // The focus goes to the first control in the row, not to the row itself, and may arrive after
  // the redraw.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Mon'));
});

test('a phone opens the part of the Assistant’s settings with the found row, and stays there', async () => {
  await screen.viewport(390, 844);
  registerPages({ chat: () => document.createElement('div') });
  openRoomPage(makeStore(), 'settings', 'coach');
  const shown = () => document.querySelector('.gs-panel')?.ariaLabel;
  expect(shown()).toBe('Usage and instructions');
  seekFoundSetting('coach/routines/Assistant checks in with me');
  // Carries out the redraw at once, so that the next line sees the new panel.
  drawNow();
  expect(shown()).toBe('Check-ins');
  // The found row must not hold the page: a later press still changes the panel.
  press('Suggestions');
  expect(shown()).toBe('Suggestions');
});
