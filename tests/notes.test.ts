import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { boxOf, expectAccessible, openKeyboard, press, visit } from './kit/visit.ts';

const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

const phoneSize = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };

const card = (page: Page, title: string) => page.locator('.note-card', { hasText: title });

/** Waits until a picture is there to be looked at. */
async function seePicture(page: Page, name: string): Promise<void> {
  const width = () =>
    page.getByRole('img', { name }).evaluate((image) => (image as HTMLImageElement).naturalWidth);
  await expect.poll(width).toBe(1);
}

test('notes of a meeting go into a notebook with a picture, and are found and read on a phone', async () => {
  const stored = await signedIn('nora@example.org');
  const page = await visit('/#notes', { stored });
  await page.getByLabel('Take a note').fill('The roof');
  await page.keyboard.press('Enter');
  await card(page, 'The roof').click();
  const note = page.getByRole('dialog', { name: 'The roof' });
  await note.getByRole('textbox', { name: 'Text' }).click();
  await page.keyboard.type('Three tiles are loose.');
  const choosing = page.waitForEvent('filechooser');
  await press(page, '📎 Attach');
  await (await choosing).setFiles({ name: 'tiles.png', mimeType: 'image/png', buffer: dot });
  await seePicture(page, 'tiles.png');
  await note.getByRole('button', { name: 'Default Notebook' }).click();
  await expectAccessible(page);
  await press(page, 'Save');
  await card(page, 'The roof').getByText('in Default Notebook').waitFor();
  const isBehind = () => JSON.parse(localStorage.getItem('orvane.sync.v1') ?? '{}').dirty;
  await expect.poll(() => page.evaluate(isBehind)).toBe(false);

  const phone = await visit('/#notes', { stored, ...phoneSize });
  await card(phone, 'The roof').waitFor();
  await press(phone, 'Find anything');
  await phone.keyboard.type('tiles');
  await phone.getByRole('grid').getByText('The roof').click();
  await phone.getByText('Three tiles are loose.').first().waitFor();
  await expectAccessible(phone);
  await phone.evaluate(() => location.assign('#notes'));
  await card(phone, 'The roof').click();
  await seePicture(phone, 'tiles.png');
});

test.each([
  ['computer', {}],
  ['phone', phoneSize],
])(
  'on a %s the end of a long note is written above the tools, and all of it is printed',
  async (_, device) => {
    const page = await visit('/?demo#notes', device);
    await page.getByLabel('Take a note').fill('Trip');
    await page.keyboard.press('Enter');
    await card(page, 'Trip').click();
    const text = page.getByRole('dialog', { name: 'Trip' }).getByRole('textbox', { name: 'Text' });
    await text.click();
    await page.keyboard.insertText('First');
    for (let line = 0; line < 60; line++) await page.keyboard.press('Enter');
    await page.keyboard.type('Last');
    const edges = async (words: string) => {
      const { y, height } = await boxOf(text.getByText(words, { exact: true }));
      return { top: y, bottom: y + height };
    };
    const tools = await boxOf(page.getByRole('button', { name: 'Bold' }));
    await expect.poll(async () => (await edges('Last')).bottom).toBeLessThanOrEqual(tools.y);

    await page.emulateMedia({ media: 'print' });
    expect((await edges('First')).top).toBeGreaterThanOrEqual(0);
    const end = await page.evaluate(() => document.documentElement.scrollHeight);
    expect((await edges('Last')).bottom).toBeLessThanOrEqual(end);
  },
);

test('on a phone the line that is written stands between the top and the tools, which lie on the keyboard', async () => {
  const page = await visit('/?demo#notepads', phoneSize);
  /** What is seen of the line, from the top of the page to the tools, and of the tools above the keyboard. */
  const room = (keyboard: number) =>
    page.evaluate((end) => {
      const line = getSelection()?.focusNode?.parentElement?.getBoundingClientRect();
      const tools = document.querySelector('.rich-wrap:focus-within > .rich-tools')?.getBoundingClientRect();
      return line && tools ? Math.min(line.top, tools.top - line.bottom, end - tools.bottom) : Number.NaN;
    }, keyboard);
  const write = async () => {
    await page.getByRole('textbox', { name: 'Text' }).tap();
    const keyboard = await openKeyboard(page);
    await page.keyboard.type('First');
    await expect.poll(() => room(keyboard)).toBeGreaterThanOrEqual(0);
    for (let line = 0; line < 30; line++) await page.keyboard.press('Enter');
    await page.keyboard.type('Last');
    await expect.poll(() => room(keyboard)).toBeGreaterThanOrEqual(0);
  };
  await page.getByLabel('Name').fill('Ideas');
  await press(page, 'Create');
  await press(page, 'Pages');
  await write();

  await page.goto('about:blank');
  await page.goto('/?demo#notes');
  await card(page, 'Packing').tap();
  await write();
});
