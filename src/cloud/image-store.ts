import { formatBytes } from '#foundation/byte-count.ts';
import { isOutOfRoom, readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { isClockKnown } from '#foundation/known-clock.ts';
import { pictureSize } from '#foundation/ui/picture-size.ts';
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
  photoTime,
  retryPendingPhotos,
  sentPhotos,
  setPhotoAuth,
  uploadPhoto,
  uploadsEnded,
} from './photo-storage.ts';

// Pictures and attached files are stored separately from the plan, which refers to them by id. They are kept on the
// device, and also in the account if the person is signed in.

const storeName = 'img';
const releasedKey = 'orvane.photos.released.v1';
/** The key for the pictures that the account doesn't have yet, each with what it has replaced. */
const newKey = 'orvane.photos.new.v1';

const refusedMs = 6_000;
const settledAfterMs = 4_000;
/** Released pictures are kept for this long, because a tab whose undo restores them may still be open. */
const releaseAfterMs = 86_400_000;

/**
 * Another device shows a picture as soon as it is in the plan, while it may still be being uploaded. So a missing
 * picture is looked for again several times.
 */
const comingMs = 600_000;
const lookAgainAfterMs: readonly number[] = [2_000, 4_000, 8_000, 16_000, 32_000];

let opening: Promise<IDBDatabase> | undefined;

async function openImages(): Promise<IDBDatabase> {
  const database = await openTexts('orvane-images', storeName);
  if (!database) throw new Error('This browser keeps no pictures.');
  // Closes the database so that another tab can upgrade or delete it.
  database.onversionchange = () => {
    database.close();
    opening = undefined;
  };
  database.onclose = () => {
    opening = undefined;
  };
  return database;
}

/** Runs a request on the pictures of this device. Resolves when the data is on the disk. */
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

/** A picture or file as plain data. Only a file has a name. */
interface PlainPicture {
  readonly bytes: ArrayBuffer;
  readonly type: string;
  readonly name: string | undefined;
}

const pictureOf = ({ bytes, type, name }: PlainPicture): Blob =>
  name === undefined ? new Blob([bytes], { type }) : new File([bytes], name, { type });

/** Stores a copy: of a chosen file, private windows would only keep where it lies, and it may be deleted there. */
async function keepHere(id: string, picture: Blob): Promise<IDBValidKey> {
  const name = picture instanceof File ? picture.name : undefined;
  const plain: PlainPicture = { bytes: await picture.arrayBuffer(), type: picture.type, name };
  const put = (value: Blob | PlainPicture) =>
    imageStoreRequest('readwrite', (images) => images.put(value, id));
  // The private windows of Safari store no pictures as such, but their data.
  return put(pictureOf(plain)).catch(() => put(plain));
}
const removeHere = (id: string) => imageStoreRequest('readwrite', (images) => images.delete(id));
/** The copy on this device, if there is one that can still be read. */
async function readHere(id: string): Promise<Blob | undefined> {
  try {
    const found = await imageStoreRequest(
      'readonly',
      (images): IDBRequest<Blob | PlainPicture | undefined> => images.get(id),
    );
    const picture = !found || found instanceof Blob ? found : pictureOf(found);
    await picture?.slice(0, 1).arrayBuffer();
    return picture;
  } catch {
    return undefined;
  }
}

/** A stored picture or file, from this device or from the account. Null if it is in neither. */
export async function loadImageBlob(id: string): Promise<Blob | null> {
  const here = await readHere(id);
  if (here) return here;
  const fetched = await downloadPhoto(id);
  if (fetched) keepHere(id, fetched).catch(() => {});
  return fetched ?? null;
}

let lastReduced: Promise<unknown> = Promise.resolve();

/** Reduces a picture after those before it, one at a time, because a decoded photo takes a lot of memory. */
function reduced(file: Blob): Promise<Blob> {
  const work = lastReduced.then(() => downscaleImage(file));
  lastReduced = work.catch(() => {});
  return work;
}

async function reduceStored(id: string, chosen: File): Promise<Blob> {
  const smaller = await reduced(chosen);
  const picture = smaller === chosen ? chosen.slice(0, chosen.size, chosen.type) : smaller;
  await keepHere(id, picture).catch(() => {});
  return picture;
}

const reducing = new Map<string, Promise<Blob>>();

/**
 * The picture to show and to upload for a stored one, which may still be as it was chosen. Only then is it a file:
 * later it is plain data, so that it isn't reduced twice.
 */
function finished(id: string, stored: Blob): Promise<Blob> {
  if (!(stored instanceof File)) return Promise.resolve(stored);
  const work = reducing.get(id) ?? reduceStored(id, stored).finally(() => reducing.delete(id));
  reducing.set(id, work);
  return work;
}

/** The local addresses of pictures that this page has loaded. */
const addresses = new Map<string, string>();
const loading = new Map<string, Promise<string | null>>();

/** The address of a picture if it is already loaded. */
export function cachedImageUrl(id: string): string | null {
  return addresses.get(id) ?? null;
}

const isComing = (id: string): boolean => hasPhotoAccount() && Date.now() - photoTime(id) < comingMs;

async function findAddress(id: string): Promise<string | null> {
  let picture = await loadImageBlob(id);
  for (const ms of isComing(id) ? lookAgainAfterMs : []) {
    if (picture) break;
    await new Promise((resolve) => setTimeout(resolve, ms));
    picture = await loadImageBlob(id);
  }
  if (picture) picture = await finished(id, picture);
  if (picture && !addresses.has(id)) addresses.set(id, URL.createObjectURL(picture));
  return cachedImageUrl(id);
}

/** The address of a picture. Null if this device can't get it. */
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

const tellRefused = (picture: Blob) =>
  showPlainToast(`That file couldn’t be saved (${formatBytes(picture.size)}). Try a smaller one.`, refusedMs);

/** Removes a picture from the place that shows it, and restores the former one. Returns whether it was there. */
type TakeOut = (id: string, former: FormerPicture) => boolean;

const holders = new Set<TakeOut>();

/**
 * Registers a place outside the plan that shows pictures, so that refused ones are removed there, too. Returns the
 * function that ends this.
 */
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

/**
 * Uploads a picture. If a new one is refused, it is removed from where it was added. Other refused pictures stay on
 * this device.
 */
async function sendImage(id: string, stored: Blob, former = newImages()[id]): Promise<void> {
  const finishing = finished(id, stored);
  const end = await uploadPhoto(id, finishing);
  const picture = await finishing;
  if (end === 'sent') forgetNew(id);
  if (end !== 'refused') return;
  if (!former) {
    leavePhotoHere(id);
    const size = formatBytes(picture.size);
    showPlainToast(`Your account didn’t take a file (${size}). It stays on this device only.`, refusedMs);
    return;
  }
  const isTakenOut = [...holders].map((takeOut) => takeOut(id, former)).includes(true);
  // Undo may show the picture again, until it is refused once more.
  releaseImage(id);
  if (isTakenOut) tellRefused(picture);
}

/** Reduces a picture. If it is still too large for the account, the person is told so. */
async function reducedToSave(file: Blob): Promise<Blob | undefined> {
  const picture = await reduced(file);
  if (!isTooLargePhoto(picture)) return picture;
  tellRefused(picture);
  return undefined;
}

/**
 * Stores a picture on this device or, if that fails, in the account at once. Returns where it is. If it is in neither,
 * the person is told why.
 */
async function storeSomewhere(id: string, picture: Blob): Promise<'here' | 'in account' | undefined> {
  try {
    await keepHere(id, picture);
    return 'here';
  } catch (error) {
    const end = hasPhotoAccount() ? await uploadPhoto(id, picture) : 'later';
    if (end === 'sent') return 'in account';
    // There is nothing here that could be uploaded later.
    void deleteImage(id);
    if (end === 'refused') tellRefused(picture);
    else showPlainToast(`Couldn’t save that. ${isOutOfRoom(error) ? 'No room left.' : 'Please try again.'}`);
    return undefined;
  }
}

/**
 * Stores a picture or file on this device and returns its id, so that it can be used in the plan at once. It is
 * uploaded in the background, or after the next start. If the account refuses it, it is removed again, and the `former`
 * picture returns. If the device can't store it, it is uploaded first. If it can't be stored at all, or can't be shown
 * in the place of a former one, the person is told why, and the result is null.
 */
export async function saveImage(file: Blob, former: FormerPicture = {}): Promise<string | null> {
  if (Object.values(former).some(Boolean) && !(await pictureSize(file))) {
    showPlainToast('That picture can’t be shown here, so the one before stays.', refusedMs);
    return null;
  }
  const id = newImageId();
  // Reducing a photo takes seconds, and the page may be closed in the meantime. So it is first stored as it is, if it
  // will be small enough for the account. Even the largest JPEG will.
  const canWait = file instanceof File && (file.type === 'image/jpeg' || !isTooLargePhoto(file));
  const isStored = canWait && (await keepHere(id, file).then(Boolean, () => false));
  const picture = isStored ? file : await reducedToSave(file);
  const place = isStored ? 'here' : picture && (await storeSomewhere(id, picture));
  if (!picture || !place) return null;
  if (place === 'in account') return id;
  const isNew = hasPhotoAccount();
  if (isNew) writeStoredJson(newKey, { ...newImages(), [id]: former });
  void sendImage(id, picture, isNew ? former : undefined);
  return id;
}

/** Stores the pictures of a restored backup. Returns how many couldn't be stored. */
export async function restoreImages(pictures: ReadonlyMap<string, Blob>): Promise<number> {
  let lost = 0;
  doubtPhotos(new Set(pictures.keys()));
  for (const [id, picture] of pictures) {
    await keepHere(id, picture).catch(() => {
      lost += 1;
    });
  }
  // They are uploaded in the background.
  void retryPendingPhotos([...pictures.keys()], readHere, sendImage);
  return lost;
}

/** Deletes a picture only from this device. */
export async function forgetImage(id: string): Promise<void> {
  const address = addresses.get(id);
  if (address) URL.revokeObjectURL(address);
  addresses.delete(id);
  await removeHere(id).catch(() => {});
}

/**
 * Deletes pictures from this device that are in the account. For signing out. Pictures that aren't uploaded yet stay
 * until the person signs in again.
 */
export function forgetSentImages(): void {
  for (const id of sentPhotos()) void forgetImage(id);
}

/**
 * Deletes a picture from the device and the account, whether or not it is still shown. To delete only unused pictures,
 * see `releaseImage`.
 */
export async function deleteImage(id: string): Promise<void> {
  forgetNew(id);
  await Promise.all([forgetImage(id), deletePhoto(id)]);
}

const readReleased = (): Record<string, number> => ({
  ...readStoredJson<Record<string, number>>(releasedKey),
});

/**
 * To be called when something no longer shows a picture. Undo may bring it back, or a copy of the record may still show
 * it. So it is only deleted a day later, if nothing in the plan uses it by then.
 */
export function releaseImage(id: string | null | undefined): void {
  if (id) writeStoredJson(releasedKey, { ...readReleased(), [id]: Date.now() });
}

async function deleteReleased(store: PlanStore): Promise<void> {
  if (!isClockKnown()) return;
  const released = Object.entries(readReleased());
  const due = released.filter(([, at]) => Date.now() - at >= releaseAfterMs).map(([id]) => id);
  if (due.length === 0) return;
  // Pictures that were replaced may still return if the account refuses the new ones.
  const former = Object.values(newImages()).flatMap(({ imageId }) => imageId ?? []);
  const inUse = new Set([...collectImageIdsInUse(store.data), ...former]);
  for (const id of due) if (!inUse.has(id)) await deleteImage(id);
  const left = Object.entries(readReleased()).filter(([id]) => !due.includes(id));
  writeStoredJson(releasedKey, Object.fromEntries(left));
}

let settle = async (): Promise<void> => {};

/**
 * Uploads the pictures that the account doesn't have yet. For after a sign-in, because some may have been waiting on
 * this device since the sign-out.
 */
export const sendWaitingImages = (): Promise<void> => settle();

let afterSync = async (): Promise<void> => {};

/**
 * Uploads the pictures whose upload has failed, and deletes released ones. To be called after each successful sync:
 * before it, other devices may show pictures that are no longer in the plan of this one. Resolves when nothing is being
 * uploaded any more.
 */
export const settleImages = (): Promise<void> => afterSync();

/** Syncs the pictures of a plan with the account. */
export function startImageStore(auth: PhotoAuth, store: PlanStore): void {
  setPhotoAuth(auth);
  onRefusedImage((id, former) => store.takeOutPicture(id, former));
  settle = async () => {
    await retryPendingPhotos(collectImageIdsInUse(store.data), readHere, sendImage);
    if (!hasPhotoAccount()) await deleteReleased(store);
  };
  let sending: Promise<void> | undefined;
  afterSync = async () => {
    sending ??= retryPendingPhotos([], readHere, sendImage).finally(() => {
      sending = undefined;
    });
    await Promise.all([sending, deleteReleased(store)]);
    await uploadsEnded();
  };
  setTimeout(settle, settledAfterMs);
  addEventListener('online', settle);
}
