import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openFrame } from '#kit/frame.ts';
import { makeList } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, write } from '#kit/screen.ts';
import { registerOpeners } from '#shell/openers.ts';

beforeEach(async () => {
  await page.viewport(390, 800);
  registerOpeners({ openNew: () => {} });
});

const texts = (selector: string) => [...document.querySelectorAll(selector)].map((each) => each.textContent);
/** Opens the pages of the mode. Their code comes later than the bar. */
const openPages = async () => {
  document.querySelector<HTMLElement>('.pbar-title')?.click();
  await expect.poll(() => texts('.psheet-row')).not.toEqual([]);
};

test('the bar has the first tabs around the +, and the sheet behind the picture has the others', () => {
  const { store } = openFrame();
  expect(texts('.is-phonebar > button')).toEqual(['Do', 'Calendar', '', 'Notes', 'Orvane']);
  press('You and the app');
  expect(texts('.psheet-row')).toEqual(['Account', 'Global Settings', 'Assistant', 'Help', 'Trash']);

  store.updateSettings({ addButton: 'corner', tabsPhone: [{ id: 'trash' }, { id: 'help', hidden: true }] });
  drawNow();
  expect(texts('.is-phonebar > button')).toEqual(['Trash', 'Do', 'Calendar', 'Notes', 'Orvane']);
  expect(texts('.psheet-row')).toEqual(['Account', 'Global Settings', 'Assistant']);
});

test("the title opens the pages of the mode, and choosing one closes the sheet, but restoring a list doesn't", async () => {
  const { shell } = openFrame({
    boardFolders: [{ id: 'bf', name: 'Clients', order: 0 }],
    lists: [
      makeList('Acme', { folderId: 'bf' }),
      makeList('Garden'),
      makeList('Old', { archivedAt: '2026-01-01T10:00:00.000Z' }),
    ],
  });
  const title = () => document.querySelector<HTMLElement>('.pbar-title');
  await openPages();
  const rows = texts('.psheet-head, .psheet-row');
  expect(rows.slice(rows.indexOf('Lists'))).toEqual([
    ...['Lists', 'Garden', '+ New list', '+ New folder'],
    ...['Clients', 'Acme', 'Archived', 'Old'],
  ]);
  press('Restore Old');
  expect(texts('.psheet-row')).toContain('Old');
  expect(buttonsNamed('Restore Old')).toEqual([]);
  press('Acme');
  expect([shell.query, title()?.textContent, texts('.psheet')]).toEqual(['l-acme', 'Acme', []]);
  await expect.poll(() => document.activeElement).toBe(title());

  title()?.click();
  press('You and the app');
  expect(texts('.psheet-name')).toEqual(['You']);
  // The Tab key doesn't reach the page behind the sheet.
  const focused = () => document.activeElement?.textContent;
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(focused()).toBe('Trash');
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBe(texts('.psheet button')[0]);
  // This also works if the focused element has been removed.
  (document.activeElement as HTMLElement).blur();
  pressKey('Escape');
  expect(texts('.psheet')).toEqual([]);
  await expect.poll(() => document.activeElement).toBe(button('You and the app'));
});

test('a sheet closes when anything in it is pressed, even if the page stays the same', async () => {
  const { shell, store } = openFrame();
  store.addShortcut('link', 'https://example.com/');
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  await openPages();
  press('example.com');
  expect([open.mock.calls[0]?.[0], texts('.psheet')]).toEqual(['https://example.com/', []]);

  await openPages();
  press('+ New view');
  write('Name of the new view', 'Money');
  pressKey('Enter');
  expect([shell.current, texts('.psheet')]).toEqual(['views', []]);
});

test('a new view needs a unique name, and cancelling leaves nothing behind', async () => {
  const { shell, store } = openFrame();
  store.addDashboard('Money');
  await openPages();
  const name = 'Name of the new view';
  press('+ New view');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe(name);
  write(name, 'money ');
  pressKey('Enter');
  expect(document.querySelector('[role=alert]')?.textContent).toContain('already have a view called “money”');
  field(name).blur();
  drawNow();
  expect(store.data.dashboards).toHaveLength(1);

  press('+ New view');
  write(name, 'Weekend');
  pressKey('Enter');
  expect([shell.current, shell.query]).toEqual(['views', store.data.dashboards[1]?.id]);

  await openPages();
  press('+ New view');
  write(name, 'Garden');
  await userEvent.click(button('All tasks'));
  expect([shell.current, store.data.dashboards.length, texts('.psheet')]).toEqual(['tasks', 3, []]);
});

test('the bar shows the name of the page, and on Today also the date', () => {
  const { shell, store } = openFrame({ lists: [makeList('Garden')] });
  const title = () => texts('.pbar-name')[0];
  expect(title()).toMatch(/^Today - \w+ \w{3} \d+(st|nd|rd|th)$/);
  store.setViewName('week', 'Seven days');
  shell.go('week');
  expect(title()).toBe('Seven days');
  shell.go('settings', 'time');
  expect(title()).toBe('Time');
  shell.go('list', 'l-garden');
  expect(title()).toBe('Garden');
});

test('the sheet of all notes presses the buttons above the notes, which a notebook doesn’t have', () => {
  const { shell } = openFrame();
  shell.go('notes', 'nb:none');
  drawNow();
  expect(buttonsNamed('This page')).toEqual([]);
  shell.go('notes');
  drawNow();
  const onPress = vi.fn();
  const tools = ['feed-tool', 'feed-tool is-add'].map((kind) => makeButton(kind, () => onPress(kind)));
  const notes = buildElement('main', null, makeDiv('feed-bar', tools));
  document.body.append(notes);
  for (const name of ['Group & Sort', 'Add a column']) {
    press('This page');
    press(name);
  }
  notes.remove();
  expect(onPress.mock.calls).toEqual([['feed-tool'], ['feed-tool is-add']]);
});
