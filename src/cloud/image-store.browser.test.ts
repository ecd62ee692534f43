import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { setClockCheck } from '#foundation/known-clock.ts';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { downscaleImage } from './downscale-image.ts';
import {
  deleteImage,
  forgetSentImages,
  loadImageBlob,
  loadImageUrl,
  releaseImage,
  restoreImages,
  saveImage,
  settleImages,
  startImageStore,
} from './image-store.ts';
import { retryPendingPhotos, setPhotoAuth, waitingPhotos } from './photo-storage.ts';

/** The pictures in the simulated account. `status` is the answer to an upload when `busy` has ended. */
const account = new Map<string, BodyInit | null | undefined>();
let status = 200;
let busy: Promise<void> | undefined;
let userId: string | undefined;
const auth = { userId: () => userId, token: async () => 'token' };

/**
 * The plan that uses the pictures. The regular check runs when the network is back, and the one soon after the start is
 * skipped.
 */
const store = makeStore();
vi.useFakeTimers({ toFake: ['setTimeout'] });
startImageStore(auth, store);
vi.useRealTimers();
const lookAfter = () => dispatchEvent(new Event('online'));
const shown = () => store.data.notes.map(({ imageId }) => imageId);
function show(imageId: string): void {
  store.data.notes = [makeNote('Roof', { imageId })];
  store.commit();
}

beforeEach(() => {
  localStorage.clear();
  account.clear();
  store.data.notes = [];
  store.commit();
  status = 200;
  busy = undefined;
  userId = 'u 1';
  Object.assign(buildConfig, { backendUrl: 'https://backend.test', backendKey: 'sb_publishable_1' });
  setPhotoAuth(auth);
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
    const id = url.split('/').at(-1) ?? '';
    expect(url.replace('/authenticated', '')).toBe(
      `https://backend.test/storage/v1/object/photos/u%201/${id}`,
    );
    if (method === 'GET')
      return new Response((account.get(id) as Blob) ?? null, { status: account.has(id) ? 200 : 404 });
    if (method === 'DELETE') {
      account.delete(id);
      return new Response();
    }
    await busy;
    if (status === 200) account.set(id, body);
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

/** A picture of random noise, which can't be compressed well. */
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

/** Makes the account wait with its answers until the returned function is called. */
function holdAccount(): () => void {
  let end = () => {};
  busy = new Promise((resolve) => {
    end = resolve;
  });
  return end;
}

test('a picture is stored on the device and in the account, and is loaded from there on other devices', async () => {
  const id = (await saveImage(picture())) ?? '';
  await vi.waitFor(() => expect(account.has(id)).toBe(true));
  expect(await textOf(id)).toBe('a picture');
  const address = await loadImageUrl(id);
  expect(await loadImageUrl(id)).toBe(address);

  forgetSentImages();
  await vi.waitFor(async () => expect(await loadImageUrl(id)).not.toBe(address));
  expect(await textOf(id)).toBe('a picture');

  await deleteImage(id);
  expect(account.size).toBe(0);
  expect(await loadImageBlob(id)).toBeNull();
});

test('a picture that another device has just added is shown as soon as the account has it', async () => {
  const id = (await saveImage(picture())) ?? '';
  await vi.waitFor(() => expect(account.has(id)).toBe(true));
  await deleteImage(id);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const address = loadImageUrl(id);
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  account.set(id, 'a picture');
  vi.advanceTimersByTime(2_000);
  expect(await address).toMatch(/^blob:/);
});

test('the page of a wifi that wants a sign-in first is taken for no answer', async () => {
  const { fetch } = window;
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  vi.stubGlobal('fetch', async () => new Response('<h1>Welcome to our hotel</h1>', { headers }));
  const id = (await saveImage(picture())) ?? '';
  await settleImages();
  expect(await loadImageBlob('im-0-pond')).toBeNull();
  vi.stubGlobal('fetch', fetch);
  expect(waitingPhotos().count).toBe(1);
  await settleImages();
  expect([...account.keys()]).toEqual([id]);
  account.set('im-0-pond', 'a pond');
  expect(await textOf('im-0-pond')).toBe('a pond');
});

test('a picture that can’t be uploaded stays on the device, and is uploaded later', async () => {
  userId = undefined;
  const alone = (await saveImage(picture())) ?? '';
  await vi.waitFor(() => expect(localStorage.getItem('orvane.photos.pending.v1')).toContain(alone));
  userId = 'u 1';
  status = 503;
  const late = (await saveImage(picture('late'))) ?? '';
  await vi.waitFor(() => expect(localStorage.getItem('orvane.photos.pending.v1')).toContain(late));
  forgetSentImages();
  expect([await textOf(alone), await textOf(late)]).toEqual(['a picture', 'late']);

  status = 200;
  await retryPendingPhotos(['elsewhere'], loadImageBlob);
  expect([...account.keys()]).toEqual([alone, late]);
  account.clear();
  await retryPendingPhotos([alone, late], loadImageBlob);
  expect(account.size).toBe(0);
});

test('pictures that are waiting to be uploaded don’t get into the account of the next person', async () => {
  let goOn = () => {};
  busy = new Promise((resolve) => {
    goOn = resolve;
  });
  const ids = [await saveImage(picture('one')), await saveImage(picture('two'))];
  userId = 'u 2';
  localStorage.clear();
  goOn();
  await vi.waitFor(() => expect([...account.keys()]).toEqual([ids[0]]));
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([account.size, localStorage.length]).toEqual([1, 0]);
});

test('a restored picture is uploaded again if another device has deleted it from the account', async () => {
  const id = (await saveImage(picture())) ?? '';
  account.clear();
  expect(await restoreImages(new Map([[id, picture()]]))).toBe(0);
  await vi.waitFor(() => expect([...account.keys()]).toEqual([id]));
});

test('a picture that this device can no longer read comes from the account', async () => {
  const id = (await saveImage(picture())) ?? '';
  await vi.waitFor(() => expect([...account.keys()]).toEqual([id]));
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValueOnce(new DOMException('Gone', 'NotFoundError'));
  account.set(id, picture('from the account'));
  expect(await textOf(id)).toBe('from the account');
});

test('a chosen photo is stored before it is reduced, and is reduced before it is uploaded', async () => {
  const chosen = new File([await photo(2000, 1000, 'image/jpeg')], 'roof.jpg', { type: 'image/jpeg' });
  let goOn = () => {};
  const waiting = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const { createImageBitmap } = window;
  vi.stubGlobal('createImageBitmap', async (file: Blob) => {
    await waiting;
    return createImageBitmap(file);
  });
  const id = (await saveImage(chosen)) ?? '';
  expect([(await loadImageBlob(id))?.size, account.size]).toEqual([chosen.size, 0]);

  // A page that was closed before that has left the photo as it was chosen.
  const left = restoreImages(new Map([['im-left', chosen]]));
  goOn();
  await left;
  await vi.waitFor(() => expect(account.size).toBe(2));
  for (const name of [id, 'im-left']) {
    const stored = await loadImageBlob(name);
    expect([stored?.size, (await createImageBitmap(stored as Blob)).width]).toEqual([
      (account.get(name) as Blob).size,
      1800,
    ]);
  }
});

test('the person is told why a picture can’t be stored', async () => {
  expect(await saveImage(picture('x'.repeat(10 * 1024 * 1024 + 1)))).toBeNull();
  expect(toast()).toBe('That file couldn’t be saved (10 MB). Try a smaller one.');
});

test('a picture that the device can’t keep goes to the account at once, or the person is told that it isn’t saved', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  try {
    const file = new File(['a picture'], 'roof.gif', { type: 'image/gif' });
    const id = (await saveImage(file)) ?? '';
    expect([[...account.keys()], await textOf(id), toast()]).toEqual([[id], 'a picture', undefined]);

    status = 503;
    expect(await saveImage(file)).toBeNull();
    expect(toast()).toBe('Couldn’t save that. No room left.');
    await vi.waitFor(() => expect([account.size, waitingPhotos().count]).toEqual([1, 0]));

    status = 413;
    expect(await saveImage(file)).toBeNull();
    expect(toast()).toContain('Try a smaller one.');
  } finally {
    put.mockRestore();
  }
});

test('a new picture is shown before it is uploaded, and removed if the account refuses it at any time', async () => {
  const answer = holdAccount();
  status = 413;
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg"/>'.padEnd(2048);
  const file = new Blob([drawing], { type: 'image/svg+xml' });
  const id = (await saveImage(file, { imageId: 'im-before' })) ?? '';
  show(id);
  expect([await textOf(id), toast()]).toEqual([drawing, undefined]);
  answer();
  await vi.waitFor(() => expect(shown()).toEqual(['im-before']));
  expect(toast()).toBe('That file couldn’t be saved (2 KB). Try a smaller one.');

  // As if the page had been closed before the answer arrived.
  document.body.replaceChildren();
  show(id);
  lookAfter();
  await vi.waitFor(() => expect(shown()).toEqual(['im-before']));
  expect(toast()).toContain('couldn’t be saved');
});

test('a picture that can’t be shown doesn’t take the place of another one', async () => {
  expect(await saveImage(picture('damaged'), { imageId: 'im-before' })).toBeNull();
  expect(toast()).toBe('That picture can’t be shown here, so the one before stays.');
  expect(await saveImage(picture('damaged'), { imageId: null })).not.toBeNull();
});

test('a picture from before signing up stays on the device if the account refuses it, and isn’t uploaded again', async () => {
  userId = undefined;
  const id = (await saveImage(picture('x'.repeat(2048)))) ?? '';
  show(id);
  userId = 'u 1';
  status = 413;
  lookAfter();
  const says = 'Your account didn’t take a file (2 KB). It stays on this device only.';
  await vi.waitFor(() => expect(toast()).toBe(says));
  status = 200;
  await retryPendingPhotos([id], loadImageBlob);
  expect([shown(), account.size, await textOf(id)]).toEqual([[id], 0, 'x'.repeat(2048)]);
});

test('a released picture is deleted a day later, unless something shows it again or the clock may be wrong', async () => {
  onTestFinished(() => setClockCheck(() => true));
  const gone = (await saveImage(picture())) ?? '';
  const kept = (await saveImage(picture())) ?? '';
  await vi.waitFor(() => expect([...account.keys()]).toEqual([gone, kept]));
  releaseImage(gone);
  releaseImage(kept);
  show(kept);
  await settleImages();
  expect(account.has(gone)).toBe(true);

  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(Date.now() + 25 * 3_600_000);
  for (const [isRight, left] of [[false, [gone, kept]] as const, [true, [kept]] as const]) {
    setClockCheck(() => isRight);
    await settleImages();
    expect([...account.keys()]).toEqual(left);
  }
});

test('large pictures are reduced, and small ones aren’t enlarged', async () => {
  const large = await downscaleImage(await photo(2000, 1000, 'image/jpeg'));
  const { width, height } = await createImageBitmap(large);
  expect([width, height, large.type]).toEqual([1800, 900, 'image/jpeg']);
  for (const same of [await photo(300, 200, 'image/png'), await photo(700, 700, 'image/png'), picture()]) {
    expect(await downscaleImage(same)).toBe(same);
  }
});
