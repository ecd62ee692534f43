import { formatBytes } from '#foundation/byte-count.ts';
import { isOutOfRoom, readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { openTexts } from '#store/plan-database.ts';
import { downscaleImage } from './downscale-image.ts';
import {
  deletePhoto,
  doubtPhotos,
  downloadPhoto,
  leavePhotoHere,
  type PhotoAuth,
  retryPendingPhotos,
  sentPhotos,
  setPhotoAuth,
  uploadPhoto,
} from './photo-storage.ts';

// Pictures and attached files lie beside the plan, which names them by id. Each is kept on the device and, for who is
// signed in, in the account.

const storeName = 'img';
const releasedKey = 'orvane.photos.released.v1';

/** Nobody waits longer for a picture to reach the account before it is shown. */
const uploadPatienceMs = 3_000;
const refusedMs = 6_000;
const settledAfterMs = 4_000;
/** As long may a tab stay open whose Undo brings a picture back. */
const releaseAfterMs = 86_400_000;

let opening: Promise<IDBDatabase> | undefined;

async function openImages(): Promise<IDBDatabase> {
  const database = await openTexts('orvane-images', storeName);
  if (!database) throw new Error('This browser keeps no pictures.');
  // Another tab that needs the database for itself gets it.
  database.onversionchange = () => {
    database.close();
    opening = undefined;
  };
  database.onclose = () => {
    opening = undefined;
  };
  return database;
}

/** Does one thing to the pictures on the device; done is only what is on the disk. */
async function imageStoreRequest<Result>(
  mode: IDBTransactionMode,
  request: (images: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  opening ??= openImages();
  const database = await opening.catch((error) => {
    opening = undefined;
    throw error;
  });
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(storeName, mode);
    const asked = request(transaction.objectStore(storeName));
    transaction.oncomplete = () => resolve(asked.result);
    transaction.onabort = () => reject(transaction.error ?? asked.error);
  });
}

const keepHere = (id: string, picture: Blob) =>
  imageStoreRequest('readwrite', (images) => images.put(picture, id));
const removeHere = (id: string) => imageStoreRequest('readwrite', (images) => images.delete(id));
const readHere = (id: string): Promise<Blob | undefined> =>
  imageStoreRequest('readonly', (images): IDBRequest<Blob | undefined> => images.get(id)).catch(
    () => undefined,
  );

/** The stored picture or file with an id, from this device or from the account; null when neither has it. */
export async function loadImageBlob(id: string): Promise<Blob | null> {
  const here = await readHere(id);
  if (here) return here;
  const fetched = await downloadPhoto(id);
  if (fetched) keepHere(id, fetched).catch(() => {});
  return fetched ?? null;
}

/** The pictures that have an address in this page. */
const addresses = new Map<string, string>();
const loading = new Map<string, Promise<string | null>>();

/** The address of a stored picture that is at hand already. */
export function cachedImageUrl(id: string): string | null {
  return addresses.get(id) ?? null;
}

async function findAddress(id: string): Promise<string | null> {
  const picture = await loadImageBlob(id);
  if (picture && !addresses.has(id)) addresses.set(id, URL.createObjectURL(picture));
  return cachedImageUrl(id);
}

/** The address of a stored picture, once it was found; null when this device cannot get it. */
export async function loadImageUrl(id: string): Promise<string | null> {
  const known = cachedImageUrl(id) ?? loading.get(id);
  if (known) return known;
  const search = findAddress(id).finally(() => loading.delete(id));
  loading.set(id, search);
  return search;
}

const newImageId = (): string => {
  const letters = Array.from({ length: 6 }, () => Math.floor(Math.random() * 36).toString(36));
  return `im-${Date.now().toString(36)}-${letters.join('')}`;
};

/** Tells of pictures that are shown here, and nowhere else. */
function tellLeftHere(pictures: readonly Blob[]): void {
  const [picture, ...others] = pictures;
  if (!picture) return;
  const what = others.length > 0 ? `${pictures.length} files` : `a file (${formatBytes(picture.size)})`;
  const rest = others.length > 0 ? 'They stay' : 'It stays';
  showPlainToast(`Your account didn’t take ${what}. ${rest} on this device only.`, refusedMs);
}

/**
 * Waits for an upload, but not for ever: a slow one goes on by itself, and the person hears of it when it is refused.
 * Whoever leaves the page meanwhile finds the picture where it was put.
 */
async function isRefused(id: string, picture: Blob): Promise<boolean> {
  const upload = uploadPhoto(id, picture);
  const waiting = new AbortController();
  const patience = new Promise<'slow'>((resolve) => {
    const giveUp = () => resolve('slow');
    setTimeout(giveUp, uploadPatienceMs);
    addEventListener('pagehide', giveUp, waiting);
    document.addEventListener('visibilitychange', () => document.hidden && giveUp(), waiting);
  });
  const end = await Promise.race([upload, patience]);
  waiting.abort();
  if (end === 'slow') {
    void upload.then((late) => {
      if (late !== 'refused') return;
      leavePhotoHere(id);
      tellLeftHere([picture]);
    });
  }
  return end === 'refused';
}

/** Stores a picture or file and gives its id. When that can't be, the person is told why, and it gives null. */
export async function saveImage(file: Blob): Promise<string | null> {
  const picture = await downscaleImage(file);
  const id = newImageId();
  try {
    await keepHere(id, picture);
  } catch (error) {
    const isFull = isOutOfRoom(error);
    showPlainToast(
      isFull ? 'This device has no room left for that.' : 'Couldn’t save that. Please try again.',
    );
    return null;
  }
  if (!(await isRefused(id, picture))) return id;
  await removeHere(id).catch(() => {});
  const size = formatBytes(picture.size);
  showPlainToast(`That file couldn’t be saved (${size}). Try a smaller one.`, refusedMs);
  return null;
}

/** Puts pictures of a restored plan where it looks for them, and tells how many could not be kept. */
export async function restoreImages(pictures: ReadonlyMap<string, Blob>): Promise<number> {
  let lost = 0;
  doubtPhotos(new Set(pictures.keys()));
  for (const [id, picture] of pictures) {
    await keepHere(id, picture).catch(() => {
      lost += 1;
    });
  }
  // The account gets them while the person goes on.
  void retryPendingPhotos([...pictures.keys()], readHere).then(tellLeftHere);
  return lost;
}

/** Takes a picture from this device alone. */
export async function forgetImage(id: string): Promise<void> {
  const address = addresses.get(id);
  if (address) URL.revokeObjectURL(address);
  addresses.delete(id);
  await removeHere(id).catch(() => {});
}

/** Takes from this device what its account has, for a person who leaves; what was not sent yet waits for them here. */
export function forgetSentImages(): void {
  for (const id of sentPhotos()) void forgetImage(id);
}

/** Deletes a picture here and in the account, whoever shows it; see `releaseImage`. */
export async function deleteImage(id: string): Promise<void> {
  await Promise.all([forgetImage(id), deletePhoto(id)]);
}

const readReleased = (): Record<string, number> => ({
  ...readStoredJson<Record<string, number>>(releasedKey),
});

/**
 * Tells that something no longer shows a picture. Undo may bring it back, and a copy of the record may show it still:
 * so it goes with a later start, if nothing in the plan names it then.
 */
export function releaseImage(id: string | null | undefined): void {
  if (id) writeStoredJson(releasedKey, { ...readReleased(), [id]: Date.now() });
}

async function deleteReleased(inUse: ReadonlySet<string>): Promise<void> {
  const released = Object.entries(readReleased());
  const due = released.filter(([, at]) => Date.now() - at >= releaseAfterMs).map(([id]) => id);
  if (due.length === 0) return;
  for (const id of due) if (!inUse.has(id)) await deleteImage(id);
  const left = Object.entries(readReleased()).filter(([id]) => !due.includes(id));
  writeStoredJson(releasedKey, Object.fromEntries(left));
}

/** Keeps pictures in step with the account; `inUse` gives the ids of those that the plan shows. */
export function startImageStore(auth: PhotoAuth, inUse: () => readonly string[]): void {
  setPhotoAuth(auth);
  const settle = async () => {
    tellLeftHere(await retryPendingPhotos(inUse(), readHere));
    await deleteReleased(new Set(inUse()));
  };
  setTimeout(settle, settledAfterMs);
  addEventListener('online', settle);
}
