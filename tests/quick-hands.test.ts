import { expect, test } from 'vitest';
import { phoneDevice, pressOn, type, visit, waitForToast } from './kit/visit.ts';

test('fast presses and typing are never lost', async () => {
  const page = await visit('/?demo#today');
  const sheet = page.getByRole('dialog', { name: 'New task' });
  // This is the first press after the page was opened.
  await page.getByTitle('Add a task here').first().click();
  await sheet.waitFor();
  await page.keyboard.press('Escape');

  const titles = ['Buy milk', 'Call Bob about the roof', 'Water the roses'];
  for (const title of titles) {
    await type(page, 't');
    await sheet.waitFor();
    await type(page, title);
    await page.keyboard.press('Enter');
    await sheet.waitFor({ state: 'detached' });
  }
  // Text that was typed but not added is kept as a draft, and doesn't appear in a sheet for another kind of item.
  await type(page, 't');
  await sheet.waitFor();
  await type(page, 'Half a thou');
  await page.keyboard.press('Escape');
  await page.getByTitle('Add a habit here').first().click();
  const habit = page.getByRole('dialog', { name: 'New habit' });
  expect(await habit.getByLabel('Title').inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await habit.waitFor({ state: 'detached' });
  // The old sheet is gone by now: nobody continues typing right after Escape.
  await type(page, 't');
  await sheet.waitFor();
  expect(await sheet.getByLabel('Title').inputValue()).toBe('Half a thou');
  await sheet.getByRole('button', { name: 'Start over' }).click();
  await page.keyboard.press('Escape');

  // The same after a press on Save.
  const saved = ['Pay the rent', 'Ask Dana', 'Empty the bin'];
  for (const title of saved) {
    await type(page, 't');
    await sheet.waitFor();
    await type(page, title);
    await sheet.getByRole('button', { name: 'Save', exact: true }).click();
    await sheet.waitFor({ state: 'detached' });
  }

  await page.getByRole('navigation').getByText('All tasks').click();
  for (const title of [...saved, ...titles])
    await page.getByRole('button', { name: title, exact: true }).waitFor();

  // The empty field has nothing to undo, so this undoes the last added note.
  await page.goto('/?demo#notes');
  await page.getByLabel('Take a note').click();
  await type(page, 'Ideas for the garden');
  await page.keyboard.press('Enter');
  const note = page.getByTitle('Open this note').getByText('Ideas for the garden');
  await note.waitFor();
  await page.keyboard.press('Control+z');
  await note.waitFor({ state: 'detached' });
});

test.each([
  ['a space', '#settings?q=spaces', 'New space name', '+ New space'],
  ['a keyword', '#settings?q=smartadd', 'Keyword', 'Add'],
  ['a comment', '#tasks', 'Comment', 'Comment'],
])(
  'after %s was added by the button beside its field, the next words go there',
  async (_, at, field, button) => {
    const page = await visit(`/?demo${at}`);
    if (at === '#tasks') {
      await page.getByRole('button', { name: 'Walk after dinner', exact: true }).click();
      await page.getByRole('tab', { name: 'Comments' }).click();
    }
    await page.getByLabel(field, { exact: true }).click();
    for (const words of ['Chess', 'Tennis', 'Polo']) {
      await type(page, words);
      expect(await page.getByLabel(field, { exact: true }).inputValue()).toBe(words);
      await page.getByRole('button', { name: button, exact: true }).click();
    }
  },
);

test('on a phone, a tab of the bar leaves an open event at once', async () => {
  const page = await visit('/?demo#calendar', phoneDevice);
  await page.locator('.tg-event').first().tap();
  await page.getByRole('dialog').waitFor();
  await page.getByRole('button', { name: 'Do', exact: true }).tap();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(page.url()).toContain('#today');
});

test('on a phone, a double tap on a button that asks first doesn’t answer the question', async () => {
  const page = await visit('/?demo#notepad?q=np-default', phoneDevice);
  await pressOn(page, '+ Section');
  await type(page, 'Later');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Delete this section' }).dblclick();
  await pressOn(page, 'Delete Later and its pages');
  await waitForToast(page, 'Deleted');
});
