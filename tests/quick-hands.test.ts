import { expect, test } from 'vitest';
import { boxOf, type, visit } from './kit/visit.ts';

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

  // Several lines in a row, even if the first letter of one is a shortcut.
  await page.getByTitle('Add a task here').first().click();
  const lines = ['T shirts for Leo', 'Call the baker', 'E bike check'];
  for (const line of lines) {
    await type(page, line);
    await page.keyboard.press('Enter');
  }

  // The same after a press on Save. There, a single T opens the next sheet, as anywhere else.
  const saved = ['Pay the rent', 'Ask Dana', 'Empty the bin'];
  for (const line of saved) {
    await type(page, line);
    await sheet.getByRole('button', { name: 'Save', exact: true }).click();
    await sheet.waitFor({ state: 'detached' });
    if (line !== 'Ask Dana') continue;
    await type(page, 't');
    await sheet.waitFor();
  }

  // Whoever has opened the last sheet by T can do so again, however quickly, or just go on.
  const quick = ['Buy cat food', 'email Ann', 'go for a walk'];
  for (const [index, title] of quick.entries()) {
    await type(page, index < 2 ? `t${title}` : title);
    expect(await sheet.getByLabel('Title').inputValue()).toBe(title);
    await page.keyboard.press('Enter');
    await sheet.waitFor({ state: 'detached' });
  }

  await page.getByRole('navigation').getByText('All tasks').click();
  for (const title of [...lines, ...saved, ...quick, ...titles])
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

test('what is typed after saving an event on the calendar begins the next one', async () => {
  const page = await visit('/?demo#calendar');
  const sheet = page.getByRole('dialog', { name: 'New event' });
  const day = page.locator('.tg-day').last();
  // The middle of the day is in sight whatever time it is now.
  await day.click({ position: { x: 40, y: 400 } });
  for (const title of ['Early swim', 'Call with Ann', 'Pay the rent']) {
    await type(page, title);
    expect(await sheet.getByLabel('Title').inputValue()).toBe(title);
    await sheet.getByRole('button', { name: 'Save', exact: true }).click();
    await sheet.waitFor({ state: 'detached' });
  }
  // The message covers nothing that could be pressed next.
  const message = await boxOf(page.getByRole('region', { name: 'Message' }));
  expect(message.x + message.width).toBeLessThan((await boxOf(page.getByRole('main'))).x);
});

test('what is typed after creating a list is added to it', async () => {
  const page = await visit('/?demo#today');
  const create = page.getByRole('button', { name: 'Create list' });
  for (const [name, finish] of [
    ['Shop', () => page.keyboard.press('Enter')],
    ['Pack', () => create.click()],
  ] as const) {
    await page.getByTitle('A new list').first().click();
    await page.getByLabel('Name', { exact: true }).fill(name);
    await finish();
    await create.waitFor({ state: 'detached' });
    for (const thing of ['Eggs', 'Candles']) {
      await type(page, thing);
      await page.keyboard.press('Enter');
      await page.getByRole('main').getByRole('button', { name: thing, exact: true }).waitFor();
    }
  }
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
  const page = await visit('/?demo#calendar', {
    viewport: { width: 390, height: 800 },
    isMobile: true,
    hasTouch: true,
  });
  await page.locator('.tg-event').first().tap();
  await page.getByRole('dialog').waitFor();
  await page.getByRole('button', { name: 'Do', exact: true }).tap();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(page.url()).toContain('#today');
});
