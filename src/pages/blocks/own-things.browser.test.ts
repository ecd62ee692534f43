/*
 * Tests the countdown, quotes, clock and picture blocks on pages in a real browser, with a set
 * clock where dates matter. Each test opens a page with `open` or `openPage`, works its fields and
 * buttons by their labels, then checks the drawn text or the config in the store. The blocks are
 * registered first, since the pages are built from kind names.
 */
import '#foundation/theme.css';
import { expect, test, vi } from 'vitest';
import { saveImage } from '#cloud/image-store.ts';
import { surroundings } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { buttonsNamed, choose, field, press, write } from '#kit/screen.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { clockBlock, clockDateLine } from './clock.ts';
import { countdownBlock } from './countdown.ts';
import { pictureBlock } from './picture.ts';
import { quotesBlock } from './quotes.ts';

registerBlockKinds({
  clock: clockBlock,
  countdown: countdownBlock,
  image: pictureBlock,
  quotes: quotesBlock,
});

/**
 * Puts one block on a page of its own, which is why `stored` can read the first block of the first
 * dashboard. The name is hidden unless a test's config says otherwise.
 */
const open = (kind: string, config: BlockConfig = {}): OpenPage =>
  openPage(makeLayout([makeRow([[makeBlock(kind, { config: { showName: false, ...config } })]])]));
const stored = ({ store }: OpenPage) =>
  store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.config ?? {};
const textOf = (page: OpenPage, selector: string) => page.page.querySelector(selector)?.textContent;

test('a countdown starts with a date that exists, and says how many days away it is', () => {
  // The day stays at the 31st when February is chosen, and February 31 does not exist. The block
  // is expected to store February 28, which is 28 days after January 31.
  setClock('2026-01-31T12:00:00Z');
  const page = open('countdown');
  write('What for', ' Lisbon ');
  choose('Month', 'February');
  press('Start');
  expect(stored(page)).toMatchObject({ date: '2026-02-28', label: 'Lisbon' });
  // `textContent` joins the parts without spaces, so the expected text runs together.
  expect(textOf(page, '.countdown')).toBe('28daysuntil LisbonSat, February 28, 2026');
  const said = (date: string, label = '') => textOf(open('countdown', { date, label }), '.countdown');
  expect(said('2026-01-30', 'the move')).toContain('1daysince the move');
  expect(said('2026-01-31')).toBe('TodayThe day is here');
});

test('quotes are entered in their block, and another one can be shown', () => {
  setClock('2026-01-31T12:00:00Z');
  const page = open('quotes');
  // The empty line must not count as a quote; otherwise a press on the button could show an empty
  // one.
  write('Quotes', 'One\n\nTwo');
  press('Save');
  const first = textOf(page, 'blockquote');
  press('Next');
  // Which quote comes first depends on the clock, so the two are sorted before they are compared.
  expect([first, textOf(page, 'blockquote')].toSorted()).toEqual(['One', 'Two']);
});

test('text typed in a block survives redraws of the page, and quotes are saved without a press on the button', () => {
  const kinds = ['countdown', 'quotes', 'image'];
  const rows = kinds.map((kind) => makeRow([[makeBlock(kind, { config: { showName: false } })]]));
  const { store, drawAnew } = openPage(makeLayout(rows));
  write('What for', 'Lisbon');
  choose('Month', 'March');
  // This text already passes as a web address. A change event here would store it and replace the
  // form, so the test sends none.
  write('Web address of a picture', 'https://exa');
  // The change event stands for leaving the field. The quotes block is the second of the three
  // rows, hence `rows[1]` in the next check.
  write('Quotes', 'One').dispatchEvent(new Event('change'));
  expect(store.data.dashboards[0]?.rows[1]?.columns[0]?.blocks[0]?.config.lines).toBe('One');
  // Three different causes of a redraw follow one another: a change in the store, a note from the
  // surroundings and a direct call.
  store.addTask('Anything');
  surroundings.note();
  drawAnew();
  expect(field('What for').value).toBe('Lisbon');
  expect(field('Month').value).toBe('3');
  expect(field('Web address of a picture').value).toBe('https://exa');
  expect(document.querySelector('blockquote')?.textContent).toBe('One');
});

test('a clock shows a second time zone, and shrinks if there is too little room', async () => {
  setClock('2026-10-02T15:05:00Z');
  const zones = { zone2: 'Asia/Kolkata', layout: 'date-first' };
  // India is five and a half hours ahead of UTC, so 15:05 becomes 20:35. An unknown zone leaves
  // the element out, and `textOf` then gives `undefined`.
  expect(textOf(open('clock', zones), '.clock-there')).toBe('Kolkata · 8:35 PM');
  expect(textOf(open('clock', { zone2: 'Nowhere/At_All' }), '.clock-there')).toBeUndefined();
  // Months count from 0 in `Date`, so 9 is October.
  expect(clockDateLine(new Date(2026, 9, 2), 'en-US')).toBe('Friday, Oct 2nd');
  expect(clockDateLine(new Date(2026, 9, 2), 'de-DE')).toBe('Freitag, 2. Okt.');

  const page = open('clock', { layout: 'line' });
  page.page.style.width = '140px';
  const clock = page.page.querySelector('.clock');
  // Polls because the shrinking may come after layout. The fallback of 999 keeps the check failing
  // if there is no clock, and 141 leaves a pixel for rounding.
  await expect.poll(() => clock?.getBoundingClientRect().width ?? 999).toBeLessThan(141);
});

test('a picture comes from the web or from this device, and Undo brings back the one before', async () => {
  const page = open('image');
  const typeAddress = (text: string) =>
    write('Web address of a picture', text).dispatchEvent(new Event('change'));
  typeAddress('example.org/a.png');
  expect(stored(page).url).toBeUndefined();
  // Names under `.invalid` never resolve, so the picture is sure to fail without a real server.
  typeAddress('https://example.invalid/a.png');
  expect(stored(page)).toMatchObject({ url: 'https://example.invalid/a.png', imageId: null });
  await expect.poll(() => textOf(page, '.picture')).toContain('That link did not load a picture.');
  // Coming back online puts the image element in the frame again at once. The checks follow
  // directly, before another failure can be reported.
  dispatchEvent(new Event('online'));
  expect(page.page.querySelector<HTMLImageElement>('.picture img')?.src).toBe(
    'https://example.invalid/a.png',
  );
  expect(buttonsNamed('Change', page.page)).toHaveLength(1);

  // A tiny picture made on the spot; its width of 4 later proves that the stored file itself was
  // shown.
  const canvas = new OffscreenCanvas(4, 4);
  canvas.getContext('2d')?.fillRect(0, 0, 4, 4);
  const imageId = await saveImage(await canvas.convertToBlob());
  const own = open('image', { imageId });
  await expect.poll(() => own.page.querySelector('img')?.naturalWidth).toBe(4);
  press('Change', own.page);
  const link = document.querySelector<HTMLInputElement>('#picture-link');
  if (link) link.value = 'https://example.invalid/b.png';
  press('Use link');
  expect(stored(own)).toMatchObject({ url: 'https://example.invalid/b.png', imageId: null });
  // The file must outlast its replacement by a link, or the undone config would point to an image
  // that is gone.
  own.store.undo();
  drawNow();
  await expect.poll(() => own.page.querySelector('img')?.naturalWidth).toBe(4);
});

test('a picture that is missing on this device can be added here', async () => {
  // Silences `console.error` for this test, in which the image id has no stored file.
  vi.spyOn(console, 'error').mockReturnValue();
  const page = open('image', { imageId: 'im-elsewhere' });
  await expect.poll(() => textOf(page, '.picture')).toContain('This picture was added on another device.');
  press('Add it here', page.page);
  expect(document.querySelector('.picture-sheet')).not.toBeNull();
  // Takes the open sheet off the page.
  document.body.replaceChildren();
});
