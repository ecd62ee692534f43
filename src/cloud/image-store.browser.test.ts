import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { downscaleImage } from './downscale-image.ts';
import {
  deleteImage,
  forgetSentImages,
  loadImageBlob,
  loadImageUrl,
  releaseImage,
  restoreImages,
  saveImage,
  startImageStore,
} from './image-store.ts';
import { retryPendingPhotos, setPhotoAuth } from './photo-storage.ts';

/** The account's pictures, as a backend answers for them; `status` is what it says to whoever sends one. */
const account = new Map<string, BodyInit | null | undefined>();
let status = 200;
let userId: string | undefined;

beforeEach(() => {
  localStorage.clear();
  account.clear();
  status = 200;
  userId = 'u 1';
  Object.assign(buildConfig, { backendUrl: 'https://backend.test', backendKey: 'sb_publishable_1' });
  setPhotoAuth({ userId: () => userId, token: async () => 'token' });
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
    const id = url.split('/').at(-1) ?? '';
    expect(url.replace('/authenticated', '')).toBe(
      `https://backend.test/storage/v1/object/photos/u%201/${id}`,
    );
    if (method === 'GET')
      return new Response((account.get(id) as Blob) ?? null, { status: account.has(id) ? 200 : 404 });
    if (method === 'DELETE') account.delete(id);
    else if (status === 200) account.set(id, body);
    return new Response(null, { status });
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  document.body.replaceChildren();
});

const picture = (text = 'a picture') => new Blob([text], { type: 'image/gif' });
const textOf = async (id: string) => (await loadImageBlob(id))?.text();
const toast = () => document.querySelector('.toast')?.textContent;

/** A noisy picture, which does not pack well. */
async function photo(width: number, height: number, type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  const pixels = new ImageData(width, height);
  let seed = 1;
  for (let at = 0; at < pixels.data.length; at++) {
    seed = Math.imul(seed, 48271) % 2147483647;
    pixels.data[at] = at % 4 === 3 ? 255 : seed & 255;
  }
  context?.putImageData(pixels, 0, 0);
  return canvas.convertToBlob({ type, quality: 1 });
}

test('a picture is on the device and in the account, and comes from there to where it is missing', async () => {
  const id = (await saveImage(picture())) ?? '';
  expect(account.has(id)).toBe(true);
  expect(await textOf(id)).toBe('a picture');
  const address = await loadImageUrl(id);
  expect(await loadImageUrl(id)).toBe(address);

  forgetSentImages();
  await vi.waitFor(async () => expect(await loadImageUrl(id)).not.toBe(address));
  expect(await textOf(id)).toBe('a picture');

  await deleteImage(id);
  expect(account.size).toBe(0);
  expect(await loadImageUrl(id)).toBeNull();
});

test('what can’t be sent waits on the device, and is sent once that can be', async () => {
  userId = undefined;
  const alone = (await saveImage(picture())) ?? '';
  userId = 'u 1';
  status = 503;
  const late = (await saveImage(picture('late'))) ?? '';
  forgetSentImages();
  expect([await textOf(alone), await textOf(late)]).toEqual(['a picture', 'late']);

  status = 200;
  await retryPendingPhotos(['elsewhere'], loadImageBlob);
  expect([...account.keys()]).toEqual([alone, late]);
  account.clear();
  await retryPendingPhotos([alone, late], loadImageBlob);
  expect(account.size).toBe(0);
});

test('a restored picture reaches the account again, from which another device has deleted it', async () => {
  const id = (await saveImage(picture())) ?? '';
  account.clear();
  expect(await restoreImages(new Map([[id, picture()]]))).toBe(0);
  await vi.waitFor(() => expect([...account.keys()]).toEqual([id]));
});

test('who can’t store a picture is told why', async () => {
  status = 413;
  expect(await saveImage(picture('x'.repeat(2048)))).toBeNull();
  expect(toast()).toBe('That file couldn’t be saved (2 KB). Try a smaller one.');
  expect(localStorage.getItem('orvane.photos.pending.v1')).toBeNull();

  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(await saveImage(picture())).toBeNull();
  expect(toast()).toBe('This device has no room left for that.');
});

test('a picture that is refused late stays on the device, of which the person is told, and is not sent again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  let answer = (_: Response) => {};
  const send = vi.fn(() => new Promise<Response>((resolve) => (answer = resolve)));
  vi.stubGlobal('fetch', send);
  const saving = saveImage(picture('x'.repeat(2048)));
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce());
  vi.advanceTimersByTime(3_000);
  const id = (await saving) ?? '';
  expect(toast()).toBeUndefined();
  answer(new Response(null, { status: 413 }));
  const says = 'Your account didn’t take a file (2 KB). It stays on this device only.';
  await vi.waitFor(() => expect(toast()).toBe(says));
  expect(await retryPendingPhotos([id], loadImageBlob)).toEqual([]);
  expect(send).toHaveBeenCalledOnce();
  expect(await textOf(id)).toHaveLength(2048);
});

test('a picture that is still being sent is there for whoever leaves the page', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const saving = saveImage(picture());
  const leave = setInterval(() => dispatchEvent(new Event('pagehide')), 20);
  expect(await textOf((await saving) ?? '')).toBe('a picture');
  clearInterval(leave);
});

test('a file that is too large for the account is refused without being sent', async () => {
  expect(await saveImage(picture('x'.repeat(10 * 1024 * 1024 + 1)))).toBeNull();
  expect(toast()).toBe('That file couldn’t be saved (10 MB). Try a smaller one.');
  expect(account.size).toBe(0);
});

test('a released picture goes a day later, unless something shows it again', async () => {
  const gone = (await saveImage(picture())) ?? '';
  const kept = (await saveImage(picture())) ?? '';
  releaseImage(gone);
  releaseImage(kept);
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  startImageStore({ userId: () => userId, token: async () => 'token' }, () => [kept]);
  vi.advanceTimersByTime(5_000);
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 200 }));
  expect(account.has(gone)).toBe(true);

  vi.setSystemTime(Date.now() + 25 * 3_600_000);
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect([...account.keys()]).toEqual([kept]));
});

test('large pictures are made smaller, and none larger', async () => {
  const large = await downscaleImage(await photo(2000, 1000, 'image/jpeg'));
  const { width, height } = await createImageBitmap(large);
  expect([width, height, large.type]).toEqual([1800, 900, 'image/jpeg']);
  for (const same of [await photo(300, 200, 'image/png'), await photo(700, 700, 'image/png'), picture()]) {
    expect(await downscaleImage(same)).toBe(same);
  }
});
