/*
 * Drives the settings page in a browser, from picking a backup file to the changed plan. Each test
 * opens the general section on a store with one task, hands a file to the dialog's input and then
 * waits, because reading the file is asynchronous.
 */
import { expect, test, vi } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { makeBackup } from '#plan/backup/backup.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

const backupOf = (...titles: string[]) =>
  JSON.stringify(makeBackup(makePlan({ tasks: titles.map((title) => makeTask(title)) })));

/** Chooses a file with this text in the file dialog. */
function choose(text: string): void {
  press('Choose a file…');
  const input = document.querySelector<HTMLInputElement>('input[type=file]');
  if (!input) throw new Error('No file is asked for.');
  // A script can't construct a FileList directly, so a DataTransfer supplies one.
  const files = new DataTransfer();
  files.items.add(new File([text], 'backup.json'));
  input.files = files.files;
  // Assigning `files` from a script fires no event, so the change is announced by hand.
  input.dispatchEvent(new Event('change'));
}

/**
 * Returns a list, so a leftover second question would fail the comparison.
 */
const questions = () =>
  [...document.querySelectorAll('.restore-confirm > p:first-child')].map(({ textContent }) => textContent);
const status = () => document.querySelector('.data-status')?.textContent;

test('the last chosen file is restored, after a copy of the current plan was saved', async () => {
  const store = makeStore({ tasks: [makeTask('Here')] });
  openRoomPage(store, 'settings', 'general');
  choose(backupOf('A', 'B'));
  await vi.waitFor(() => expect(questions()).toEqual(['That file holds 2 tasks.']));
  choose(backupOf('Milk'));
  await vi.waitFor(() => expect(questions()).toEqual(['That file holds 1 task.']));

  const saved: string[] = [];
  // Replaces the link click that starts a download, and notes which titles the store holds at that
  // moment.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(`${this.download}: ${store.data.tasks.map(({ title }) => title)}`);
  });
  press('Replace everything');
  // Arrives while the restore still waits for the pictures, so the copy must already contain the
  // new title.
  store.updateTask('t-here', { title: 'Here, from another device' });
  await vi.waitFor(() => expect(status()).toContain('Restored.'));
  expect(saved).toEqual([
    expect.stringMatching(/^orvane-backup-.*-before-restore\.json: Here, from another device$/),
  ]);
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Milk']);
});

// The first reason is the message of a `Refusal`, shown as it is. The second is the general text
// for other errors.
test.each([
  ['{', 'That file is not JSON. Pick the .json file Orvane gave you.'],
  ['PK', 'That file could not be read.'],
])('a file with %s changes nothing, and the person is told why', async (text, reason) => {
  const store = makeStore({ tasks: [makeTask('Here')] });
  openRoomPage(store, 'settings', 'general');
  choose(text);
  await vi.waitFor(() => expect(status()).toBe(reason));
  expect([questions(), store.data.tasks.length]).toEqual([[], 1]);
});
