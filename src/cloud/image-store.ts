import { formatBytes } from '#foundation/byte-count.ts';
import { isOutOfRoom, readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import type { FormerPicture } from '#plan/changes/without-picture.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import { openTexts } from '#store/plan-database.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { downscaleImage } from './downscale-image.ts';
import {
  deletePhoto,
  doubtPhotos,
  downloadPhoto,
  hasPhotoAccount,
  isTooLargePhoto,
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
/** What new pictures have taken the place of, by their id, until the account has them. */
const newKey = 'orvane.photos.new.v1';

const refusedMs = 6_000;
const settledAfterMs = 4_000;
/** As long may a tab stay open whose Undo brings a picture back. */
const releaseAfterMs = 86_400_000;

/** Another device shows a picture as soon as the plan names it there, and the account may still be taking it in. */
const comingMs = 600_000;
const lookAgainAfterMs: readonly number[] = [2_000, 4_000, 8_000, 16_000, 32_000];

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

const isComing = (id: string): boolean =>
  hasPhotoAccount() && Date.now() - Number.parseInt(id.split('-')[1] ?? '', 36) < comingMs;

async function findAddress(id: string): Promise<string | null> {
  let picture = await loadImageBlob(id);
  for (const ms of isComing(id) ? lookAgainAfterMs : []) {
    if (picture) break;
    await new Promise((resolve) => setTimeout(resolve, ms));
    picture = await loadImageBlob(id);
  }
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

/** Makes what tells of files that the account didn't take. Of those that come soon after each other it tells at once. */
function refusalToast(one: (size: string) => string, several: (count: number) => string) {
  let told: Blob[] = [];
  return (picture: Blob): void => {
    told = [...told, picture];
    showPlainToast(told.length > 1 ? several(told.length) : one(formatBytes(picture.size)), refusedMs);
    setTimeout(() => {
      told = told.filter((other) => other !== picture);
    }, refusedMs);
  };
}

const tellRefused = refusalToast(
  (size) => `That file couldn’t be saved (${size}). Try a smaller one.`,
  (count) => `${count} files couldn’t be saved. Try smaller ones.`,
);
const tellLeftHere = refusalToast(
  (size) => `Your account didn’t take a file (${size}). It stays on this device only.`,
  (count) => `Your account didn’t take ${count} files. They stay on this device only.`,
);

/** Takes a picture out of what shows it, where the former one comes back, and tells whether it was there. */
type TakeOut = (id: string, former: FormerPicture) => boolean;

const holders = new Set<TakeOut>();

/** Has something that holds pictures beside the plan hear of a new one that the account doesn't take; gives the end of it. */
export function onRefusedImage(takeOut: TakeOut): () => void {
  holders.add(takeOut);
  return () => holders.delete(takeOut);
}

const newImages = (): Record<string, FormerPicture> => ({
  ...readStoredJson<Record<string, FormerPicture>>(newKey),
});

function forgetNew(id: string): void {
  const { [id]: known, ...others } = newImages();
  if (known) writeStoredJson(newKey, others);
}

/** Sends a picture to the account. A new one that is refused is taken back from where it was added, others stay here. */
async function sendImage(id: string, picture: Blob, former = newImages()[id]): Promise<void> {
  const end = await uploadPhoto(id, picture);
  if (end === 'sent') forgetNew(id);
  if (end !== 'refused') return;
  if (!former) {
    leavePhotoHere(id);
    tellLeftHere(picture);
    return;
  }
  const isTakenOut = [...holders].map((takeOut) => takeOut(id, former)).includes(true);
  // Undo may show it once more, until it is refused again.
  releaseImage(id);
  if (isTakenOut) tellRefused(picture);
}

/**
 * Stores a picture or file on this device and gives its id, which the plan then names at once: the account gets it
 * meanwhile, or after the next start. If that refuses it, the plan is as before, with the `former` picture. When it can't be
 * stored here, the person is told why, and it gives null.
 */
export async function saveImage(file: Blob, former: FormerPicture = {}): Promise<string | null> {
  const picture = await downscaleImage(file);
  if (isTooLargePhoto(picture)) {
    tellRefused(picture);
    return null;
  }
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
  const isNew = hasPhotoAccount();
  if (isNew) writeStoredJson(newKey, { ...newImages(), [id]: former });
  void sendImage(id, picture, isNew ? former : undefined);
  return id;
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
  void retryPendingPhotos([...pictures.keys()], readHere, sendImage);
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
  forgetNew(id);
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

/** Keeps the pictures of a plan in step with the account. */
export function startImageStore(auth: PhotoAuth, store: PlanStore): void {
  setPhotoAuth(auth);
  onRefusedImage((id, former) => store.takeOutPicture(id, former));
  const inUse = () => collectImageIdsInUse(store.data);
  const settle = async () => {
    await retryPendingPhotos(inUse(), readHere, sendImage);
    // A former picture may still come back.
    const former = Object.values(newImages()).flatMap(({ imageId }) => imageId ?? []);
    await deleteReleased(new Set([...inUse(), ...former]));
  };
  setTimeout(settle, settledAfterMs);
  addEventListener('online', settle);
}
