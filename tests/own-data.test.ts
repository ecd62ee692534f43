import { spawnSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { parseBackup } from '#plan/backup/backup.ts';
import { readBackupFile } from '#plan/backup/export.ts';
import { signedIn } from './kit/account.ts';
import { planContents } from './kit/plan-contents.ts';
import { changeAddress, expectAccessible, pressOn, visit, waitForAccount } from './kit/visit.ts';

const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/** Downloads all data and returns the path of the file. */
async function takeAlong(page: Page): Promise<string> {
  await changeAddress(page, '#settings?q=general');
  const saving = page.waitForEvent('download');
  await pressOn(page, 'Download');
  const file = await saving;
  await page.getByText(`Saved ${file.suggestedFilename()} to your downloads.`).waitFor();
  return file.path();
}

async function contentsOf(path: string) {
  const found = await readBackupFile(new Blob([await readFile(path)]));
  const check = parseBackup(found?.text ?? '');
  if (!check.ok) throw new Error(check.error);
  const photos = [...(found?.photos ?? [])].map(async ([name, photo]) => [
    name,
    photo.type,
    await photo.text(),
  ]);
  return { plan: planContents(check.data), photos: await Promise.all(photos) };
}

test('data exported from one account can be imported into another, including pictures and files', async () => {
  const page = await visit('/#notes', { stored: await signedIn('leaving@example.org') });
  await page.getByLabel('Take a note').fill('The roof');
  await page.keyboard.press('Enter');
  await page.locator('.note-card', { hasText: 'The roof' }).click();
  for (const [name, mimeType] of [
    ['tiles.png', 'image/png'],
    ['offer.pdf', 'application/pdf'],
  ] as const) {
    const choosing = page.waitForEvent('filechooser');
    await pressOn(page, '📎 Attach');
    await (await choosing).setFiles({ name, mimeType, buffer: dot });
    await page.getByText(name).or(page.getByRole('img', { name })).first().waitFor();
  }
  await pressOn(page, 'Save');
  const archive = await takeAlong(page);
  const taken = await contentsOf(archive);
  expect(taken.photos).toHaveLength(2);
  const unzip = spawnSync('unzip', ['-tq', archive], { encoding: 'utf8' });
  if (!unzip.error) expect([unzip.stdout, unzip.status]).toEqual([expect.stringContaining('No errors'), 0]);

  const stored = await signedIn('arriving@example.org');
  const other = await visit('/#settings?q=general', { stored });
  const choosing = other.waitForEvent('filechooser');
  await pressOn(other, 'Choose a file…');
  await (await choosing).setFiles(archive);
  await other.getByText(/^That file holds .*3 notes/).waitFor();
  await expectAccessible(other);
  const copying = other.waitForEvent('download');
  await pressOn(other, 'Replace everything');
  expect((await copying).suggestedFilename()).toMatch(/^orvane-backup-.*-before-restore\.json$/);
  await other.getByText(/^Restored\. Your previous data was saved as/).waitFor();
  expect(await contentsOf(await takeAlong(other))).toEqual(taken);

  await waitForAccount(other);
  const third = await visit('/#notes', { stored });
  await third.locator('.note-card', { hasText: 'The roof' }).waitFor();
  expect(await contentsOf(await takeAlong(third))).toEqual(taken);
});
