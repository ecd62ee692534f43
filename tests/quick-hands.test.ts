import { expect, test } from 'vitest';
import { type, visit } from './kit/visit.ts';

test('whoever is quick loses no press and no word', async () => {
  const page = await visit('/?demo#today');
  const sheet = page.getByRole('dialog', { name: 'New task' });
  // The first press after the page opened.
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
  // What is typed and not added waits, and does not come up as something else.
  await type(page, 't');
  await type(page, 'Half a thou');
  await page.keyboard.press('Escape');
  await page.getByTitle('Add a habit here').first().click();
  const habit = page.getByRole('dialog', { name: 'New habit' });
  expect(await habit.getByLabel('Title').inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await habit.waitFor({ state: 'detached' });
  // Nobody types on after Escape.
  await type(page, 't');
  await sheet.waitFor();
  expect(await sheet.getByLabel('Title').inputValue()).toBe('Half a thou');
  await sheet.getByRole('button', { name: 'Start over' }).click();
  await page.keyboard.press('Escape');

  // One line after the other, also where the first letter would open something.
  await page.getByTitle('Add a task here').first().click();
  const lines = ['Sweep the yard', 'Call the baker', 'Dust the shelves'];
  for (const line of lines) {
    await type(page, line);
    await page.keyboard.press('Enter');
  }

  await page.getByRole('navigation').getByText('All tasks').click();
  for (const title of [...lines, ...titles])
    await page.getByRole('button', { name: title, exact: true }).waitFor();

  // The empty field has nothing to take back: what was added is meant.
  await page.goto('/?demo#notes');
  await page.getByLabel('Take a note').click();
  await type(page, 'Ideas for the garden');
  await page.keyboard.press('Enter');
  const note = page.getByTitle('Open this note').getByText('Ideas for the garden');
  await note.waitFor();
  await page.keyboard.press('Control+z');
  await note.waitFor({ state: 'detached' });
});
