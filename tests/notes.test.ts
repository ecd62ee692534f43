import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeNote, makePlan } from './kit/plans.ts';
import {
  boxOf,
  changeAddress,
  expectAccessible,
  openKeyboard,
  phoneDevice,
  pressOn,
  visit,
  waitForToast,
} from './kit/visit.ts';

const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

const card = (page: Page, title: string) => page.locator('.note-card', { hasText: title });

/** Waits until a picture has loaded and is visible. */
async function seePicture(page: Page, name: string): Promise<void> {
  const width = () =>
    page.getByRole('img', { name }).evaluate((image) => (image as HTMLImageElement).naturalWidth);
  await expect.poll(width).toBe(1);
}

test('meeting notes go into a notebook with a picture, and can be found and read on a phone', async () => {
  const stored = await signedIn('nora@example.org');
  const page = await visit('/#notes', { stored });
  await page.getByLabel('Take a note').fill('The roof');
  await page.keyboard.press('Enter');
  await card(page, 'The roof').click();
  const note = page.getByRole('dialog', { name: 'The roof' });
  await note.getByRole('textbox', { name: 'Text' }).click();
  await page.keyboard.type('Three tiles are loose.');
  const choosing = page.waitForEvent('filechooser');
  await pressOn(page, '📎 Attach');
  await (await choosing).setFiles({ name: 'tiles.png', mimeType: 'image/png', buffer: dot });
  await seePicture(page, 'tiles.png');
  await note.getByRole('button', { name: 'Default Notebook' }).click();
  await expectAccessible(page);
  await pressOn(page, 'Save');
  await card(page, 'The roof').getByText('in Default Notebook').waitFor();
  const isBehind = () => JSON.parse(localStorage.getItem('orvane.sync.v1') ?? '{}').dirty;
  await expect.poll(() => page.evaluate(isBehind)).toBe(false);

  const phone = await visit('/#notes', { stored, ...phoneDevice });
  await card(phone, 'The roof').waitFor();
  await pressOn(phone, 'Find anything');
  await phone.keyboard.type('tiles');
  await phone.getByRole('grid').getByText('The roof').click();
  // On the notebook's page. The card behind what was found has the same words.
  await phone.getByLabel('Text', { exact: true }).getByText('Three tiles are loose.').waitFor();
  await expectAccessible(phone);
  await changeAddress(phone, '#notes');
  await card(phone, 'The roof').click();
  await seePicture(phone, 'tiles.png');
});

test('on a phone, a tap beside the button that removes a file opens the file', async () => {
  const page = await visit('/?demo#notes', phoneDevice);
  await card(page, 'This week').tap();
  await page.getByRole('dialog', { name: 'This week' }).waitFor();
  const choosing = page.waitForEvent('filechooser');
  await pressOn(page, '📎 Attach');
  await (await choosing).setFiles({ name: 'tiles.png', mimeType: 'image/png', buffer: dot });
  const remove = page.getByRole('button', { name: 'Remove tiles.png' });
  const { height } = await boxOf(remove);
  await remove.tap({ position: { x: -5, y: height + 5 }, force: true });
  await page.getByRole('link', { name: 'Download' }).waitFor();
});

test('on a phone, the page stays where it is scrolled to when a note changes or is deleted', async () => {
  const body = 'Milk, bread, eggs and everything else that is needed for a week';
  const notes = Array.from({ length: 24 }, (_, at) => makeNote(`Note ${at}`, { body, pinned: at < 8 }));
  const stored = await signedIn('nella@example.org');
  stored['orvane.data.v1'] = JSON.stringify(makePlan({ notes }));
  const page = await visit('/#notes', { ...phoneDevice, stored });
  const scrolled = () => page.evaluate(() => scrollY);
  await card(page, 'Note 12').tap();
  const place = await scrolled();
  expect(place).toBeGreaterThan(0);
  await pressOn(page, 'Green');
  expect(await scrolled()).toBe(place);
  await pressOn(page, 'Delete');
  await waitForToast(page, 'Deleted');
  expect(await scrolled()).toBe(place);
});

test('a new picture is kept if the tab is closed immediately, until the account refuses it', async () => {
  const stored = await signedIn('nils@example.org');
  const page = await visit('/#notes', { stored });
  const context = page.context();
  let refuse = () => {};
  const isRefused = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  await context.route('**/object/photos/**', async (route) => {
    await isRefused;
    // The tab that has sent the request may already be closed.
    await route.fulfill({ status: 413 }).catch(() => {});
  });
  await page.getByLabel('Take a note').fill('The roof');
  await page.keyboard.press('Enter');
  await card(page, 'The roof').click();
  const choosing = page.waitForEvent('filechooser');
  await pressOn(page, '📎 Attach');
  await (await choosing).setFiles({ name: 'tiles.png', mimeType: 'image/png', buffer: dot });
  await page.getByRole('img', { name: 'tiles.png' }).waitFor();
  await page.close();

  const next = await context.newPage();
  await next.goto('/#notes');
  await card(next, 'The roof').click();
  await seePicture(next, 'tiles.png');
  refuse();
  await waitForToast(next, 'That file couldn’t be saved (70 B). Try a smaller one.');
  await next.getByRole('img', { name: 'tiles.png' }).waitFor({ state: 'detached' });
});

test.each([
  ['computer', {}],
  ['phone', phoneDevice],
])(
  'on a %s, the end of a long note stays in sight below the toolbar while writing, and the whole note is printed',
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
    const window = await boxOf(page.getByRole('dialog', { name: 'Trip' }));
    await expect.poll(async () => (await edges('Last')).bottom).toBeLessThanOrEqual(window.y + window.height);
    expect((await edges('Last')).top).toBeGreaterThanOrEqual(tools.y + tools.height);

    await page.emulateMedia({ media: 'print' });
    expect((await edges('First')).top).toBeGreaterThanOrEqual(0);
    const end = await page.evaluate(() => document.documentElement.scrollHeight);
    expect((await edges('Last')).bottom).toBeLessThanOrEqual(end);
    // An element that doesn't grow with the text is cut where a sheet of paper ends, through the line that is there.
    const around = await boxOf(page.getByRole('dialog', { name: 'Trip' }).locator('..'));
    expect(around.height).toBeGreaterThan((await edges('Last')).top);
  },
);

test.each(['notes', 'goals'])(
  'paper is as narrow as a phone, but the name of the page %s is printed above it',
  async (id) => {
    const page = await visit(`/?demo#${id}`, phoneDevice);
    const heading = page.getByRole('heading', { level: 1 });
    const isShown = () =>
      heading.evaluate((title) => {
        const { x, y, height } = title.getBoundingClientRect();
        return title.contains(document.elementFromPoint(x + 5, y + height / 2));
      });
    expect(await isShown()).toBe(false);
    await page.emulateMedia({ media: 'print' });
    await expect.poll(isShown).toBe(true);
  },
);

test('on a phone, the current line stays between the toolbar and the keyboard', async () => {
  const page = await visit('/?demo#notepads', phoneDevice);
  /** How much room there is at least above the toolbar, and on both sides of the line. */
  const room = (keyboard: number) =>
    page.evaluate((end) => {
      const line = getSelection()?.focusNode?.parentElement?.getBoundingClientRect();
      const tools = document.querySelector('.rich-wrap:focus-within .rich-tools')?.getBoundingClientRect();
      return line && tools ? Math.min(tools.top, line.top - tools.bottom, end - line.bottom) : Number.NaN;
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
  await pressOn(page, 'Create');
  await pressOn(page, 'Pages');
  await write();

  await page.goto('about:blank');
  await page.goto('/?demo#notes');
  await card(page, 'Packing').tap();
  await write();
});

test.each(['small', 'large'])(
  'on a phone, the keyboard never covers the caret in a long paragraph of a %s note',
  async (size) => {
    const page = await visit('/?demo#notes', phoneDevice);
    await card(page, 'Packing').tap();
    if (size === 'large') await pressOn(page, 'Pop it open');
    await page.getByRole('textbox', { name: 'Text' }).tap();
    await page.keyboard.insertText('There is much to be said about this. '.repeat(60));
    await openKeyboard(page);
    /** Whether the text at the caret is actually visible. */
    const seesCaret = () => {
      const selection = getSelection();
      const place = selection?.rangeCount ? selection.getRangeAt(0).getClientRects()[0] : undefined;
      const text = selection?.focusNode?.parentElement;
      return Boolean(place && text?.contains(document.elementFromPoint(place.left - 2, place.bottom - 2)));
    };
    await expect.poll(() => page.evaluate(seesCaret)).toBe(true);
  },
);

/** The time for twenty visits while other tests are running, in milliseconds. */
const twentyVisits = 480_000;

/** The number of vertical lines in a picture. */
async function linesOn(picture: Locator): Promise<number> {
  if ((await picture.count()) === 0) return 0;
  return picture.first().evaluate((canvas) => {
    const { width, height } = canvas as HTMLCanvasElement;
    const pixels = (canvas as HTMLCanvasElement).getContext('2d')?.getImageData(0, 0, width, height).data;
    const isInk = (x: number, y: number) => (pixels?.[(y * width + x) * 4] ?? 255) < 200;
    let most = 0;
    for (let y = 0; y < height; y++) {
      let lines = 0;
      for (let x = 1; x < width; x++) lines += Number(isInk(x, y) && !isInk(x - 1, y));
      most = Math.max(most, lines);
    }
    return most;
  });
}

test(
  'a page that is closed at twenty moments while writing and drawing has lost nothing',
  async () => {
    const stored = await signedIn('drawn-away@example.org');
    const first = await visit('/#notes', { stored });
    await first.getByLabel('Take a note').fill('Garden');
    await first.keyboard.press('Enter');
    await card(first, 'Garden').waitFor();
    await first.close();

    const done = { text: '', lines: 0, title: '', draftLines: 0 };
    /**
     * Draws a vertical line beside the previous ones. Every other time, the pointer is still down when the page is
     * closed.
     */
    const draw = async (page: Page, line: number) => {
      const { x, y, height } = await boxOf(page.getByRole('img', { name: 'Sketch' }));
      const across = x + 300 + 50 * line;
      await page.mouse.move(across, y + height * 0.3);
      await page.mouse.down();
      await page.mouse.move(across, y + height * 0.6, { steps: 5 });
      if (line % 2 === 0) await page.mouse.up();
    };
    const openNote = async (page: Page) => {
      await card(page, 'Garden').click();
      return page.getByRole('dialog', { name: 'Garden' });
    };
    const openNew = async (page: Page) => {
      await page.getByRole('button', { name: /^New\. / }).click();
      return page.getByRole('dialog', { name: 'New note' });
    };
    const steps = [
      async (page: Page, round: number) => {
        await (await openNote(page)).getByRole('textbox', { name: 'Text' }).click();
        await page.keyboard.press('ControlOrMeta+End');
        await page.keyboard.type(`word${round} `);
        done.text += `word${round} `;
      },
      async (page: Page, round: number) => {
        const note = await openNote(page);
        await note.getByRole('button', { name: round === 0 ? 'Add a sketch' : /Edit sketch/ }).click();
        await draw(page, round);
        done.lines += 1;
      },
      async (page: Page, round: number) => {
        await (await openNew(page)).getByLabel('Title').press('End');
        await page.keyboard.type(`part${round} `);
        done.title += `part${round} `;
      },
      async (page: Page, round: number) => {
        const sheet = await openNew(page);
        await sheet.getByRole('button', { name: round === 0 ? 'Sketch' : 'Edit the sketch' }).click();
        await draw(page, round);
        done.draftLines += 1;
      },
    ];
    const kept = async (page: Page): Promise<typeof done> => {
      const note = await openNote(page);
      const text = await note.getByRole('textbox', { name: 'Text' }).innerText();
      const lines = await linesOn(note.locator('.sk-block canvas'));
      await page.keyboard.press('Escape');
      await note.waitFor({ state: 'detached' });
      const sheet = await openNew(page);
      const title = await sheet.getByLabel('Title').inputValue();
      const draftLines = await linesOn(sheet.locator('canvas'));
      await page.keyboard.press('Escape');
      await sheet.waitFor({ state: 'detached' });
      return { text: text.trim(), lines, title: title.trim(), draftLines };
    };
    for (let moment = 0; moment < 20; moment++) {
      const page = await first.context().newPage();
      await page.goto('/#notes');
      await card(page, 'Garden').waitFor();
      await steps[moment % steps.length]?.(page, Math.floor(moment / steps.length));
      // The page is closed right after the last key or stroke, in the following pause, or after that.
      await page.waitForTimeout([0, 150, 700][moment % 3] ?? 0);
      await page.close();
    }
    const last = await first.context().newPage();
    await last.goto('/#notes');
    await card(last, 'Garden').waitFor();
    expect(await kept(last)).toEqual({ ...done, text: done.text.trim(), title: done.title.trim() });
  },
  twentyVisits,
);
