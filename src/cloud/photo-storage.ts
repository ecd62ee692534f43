import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { backendSettings } from './backend-settings.ts';

// Stores pictures in the account, so that they are available on the person's other devices. Each picture is a file in
// the person's folder.

const bucket = 'photos';

/** The key for the pictures that still have to be uploaded. */
const photosPendingKey = 'orvane.photos.pending.v1';
/** The key for the pictures that are known to be in the account. */
const photosSentKey = 'orvane.photos.sent.v1';

/** The key for the pictures that the account refuses. They stay on this device and aren't uploaded again. */
const photosRefusedKey = 'orvane.photos.refused.v1';

/** The largest file that the account accepts, in bytes. */
const largestPhoto = 10 * 1024 * 1024;
/** How long an upload or a download may take on a very slow connection, in milliseconds. */
const longestUploadMs = 600_000;

/** Provides the signed-in person for each request. */
export interface PhotoAuth {
  userId(): string | undefined;
  token(): Promise<string | undefined>;
}

/** The result of an upload: done, to be repeated later, or refused. */
export type PhotoUpload = 'sent' | 'later' | 'refused';

let photoAuth: PhotoAuth | undefined;

/** Sets the account for pictures. Without one, they stay on this device, as in the demo. */
export function setPhotoAuth(auth: PhotoAuth): void {
  photoAuth = auth;
}

/** Whether there is an account for pictures. */
export const hasPhotoAccount = (): boolean => photoAuth?.userId() !== undefined;

/** Whether a picture is too large for the account. Checked before uploading, to save time. */
export const isTooLargePhoto = ({ size }: Blob): boolean => size > largestPhoto;

const readIds = (key: string): Set<string> => {
  const stored = readStoredJson<unknown>(key);
  return new Set(Array.isArray(stored) ? stored.map(String) : []);
};

/**
 * Adds an id to a stored list or removes it. The list is read again each time, because other uploads and tabs change
 * it, too.
 */
function mark(key: string, id: string, isIn: boolean): void {
  const ids = readIds(key);
  if (ids.has(id) === isIn) return;
  if (isIn) ids.add(id);
  else ids.delete(id);
  writeStoredJson(key, [...ids]);
}

/** The pictures that are in the account, as far as this device knows. */
export const sentPhotos = (): ReadonlySet<string> => readIds(photosSentKey);

/** Marks pictures as possibly missing in the account, because another device may have deleted them there. */
export function doubtPhotos(ids: ReadonlySet<string>): void {
  const sent = [...sentPhotos()];
  const sure = sent.filter((id) => !ids.has(id));
  if (sure.length < sent.length) writeStoredJson(photosSentKey, sure);
}

interface PhotoTarget {
  url: string;
  headers: Record<string, string>;
}

/** The address of a picture in the account, and the headers for the request. Undefined if nobody is signed in. */
async function photoTarget(id: string): Promise<PhotoTarget | undefined> {
  const settings = backendSettings();
  const userId = photoAuth?.userId();
  if (!settings || !userId) return undefined;
  const token = await photoAuth?.token().catch(() => undefined);
  // Another person may have signed in in the meantime.
  if (!token || photoAuth?.userId() !== userId) return undefined;
  const path = [bucket, userId, id].map(encodeURIComponent).join('/');
  return {
    url: `${settings.url}/storage/v1/object/${path}`,
    headers: { apikey: settings.anonKey, authorization: `Bearer ${token}` },
  };
}

/**
 * Whether an answer comes from the account. A wifi that wants a sign-in first answers every request with its own page.
 * Pictures and files never have that type.
 */
const isOfAccount = ({ headers }: Response): boolean => !headers.get('content-type')?.startsWith('text/html');

/** Whether the same request may succeed later. */
const isPassing = (answer: Response): boolean =>
  answer.status === 401 || answer.status === 429 || answer.status >= 500 || !isOfAccount(answer);

/** Marks a picture as one that is only kept on this device. */
export function leavePhotoHere(id: string): void {
  mark(photosRefusedKey, id, true);
}

/** The pictures that are being uploaded or waiting for that. */
const underway = new Set<string>();
const uploadsChanged = new Trigger();
let lastUpload: Promise<unknown> = Promise.resolve();

/** When a picture was added, in milliseconds. Its id contains that. */
export const photoTime = (id: string): number => Number.parseInt(id.split('-')[1] ?? '', 36);

/** How many pictures the account doesn't have yet, and when the first of them was added. */
export function waitingPhotos(): { count: number; since: IsoTime | null } {
  track(uploadsChanged);
  const ids = [...new Set([...underway, ...readIds(photosPendingKey)])];
  const since = Math.min(Date.now(), ...ids.map((id) => photoTime(id) || 0));
  return { count: ids.length, since: ids.length ? new Date(since).toISOString() : null };
}

/**
 * Uploads a picture, or one that is still being prepared, after those before it. One at a time, so that on a slow
 * connection the plan can still be synced. If it fails for now, it is noted for `retryPendingPhotos`.
 */
export function uploadPhoto(id: string, picture: Blob | Promise<Blob>): Promise<PhotoUpload> {
  underway.add(id);
  uploadsChanged.note();
  const owner = photoAuth?.userId();
  const upload = lastUpload
    .then(async () => sendPhoto(id, await picture, owner))
    .finally(() => {
      underway.delete(id);
      uploadsChanged.note();
    });
  lastUpload = upload.catch(() => {});
  return upload;
}

/** Resolves when no picture is being uploaded any more, whether or not that has succeeded. */
export const uploadsEnded = (): Promise<unknown> => lastUpload;

async function sendPhoto(id: string, picture: Blob, owner: string | undefined): Promise<PhotoUpload> {
  // After a sign-out, the picture must not get into the next person's account, nor be noted for it. One from before a
  // sign-in is uploaded later, if the plan still uses it.
  const hasLeft = () => photoAuth?.userId() !== owner;
  if (hasLeft()) return 'later';
  if (isTooLargePhoto(picture)) {
    mark(photosPendingKey, id, false);
    return 'refused';
  }
  if (!photoAuth) return 'later';
  const target = await photoTarget(id);
  const answer =
    target &&
    (await fetch(target.url, {
      method: 'POST',
      headers: {
        ...target.headers,
        'content-type': picture.type || 'image/jpeg',
        'x-upsert': 'true',
        'cache-control': '31536000',
      },
      body: picture,
      signal: AbortSignal.timeout(longestUploadMs),
    }).catch(() => undefined));
  if (hasLeft()) return 'later';
  if (!answer || isPassing(answer)) {
    mark(photosPendingKey, id, true);
    return 'later';
  }
  mark(photosPendingKey, id, false);
  if (!answer.ok) return 'refused';
  mark(photosSentKey, id, true);
  return 'sent';
}

/** Downloads a picture from the account. Undefined if that isn't possible now. */
export async function downloadPhoto(id: string): Promise<Blob | undefined> {
  const target = await photoTarget(id);
  if (!target) return undefined;
  const url = target.url.replace('/object/', '/object/authenticated/');
  try {
    const answer = await fetch(url, {
      headers: target.headers,
      signal: AbortSignal.timeout(longestUploadMs),
    });
    if (!answer.ok || !isOfAccount(answer)) return undefined;
    const picture = await answer.blob();
    mark(photosSentKey, id, true);
    return picture;
  } catch {
    return undefined;
  }
}

/** Deletes a picture from the account. If the account can't be reached, it stays there. */
export async function deletePhoto(id: string): Promise<void> {
  mark(photosPendingKey, id, false);
  mark(photosSentKey, id, false);
  mark(photosRefusedKey, id, false);
  const target = await photoTarget(id);
  if (target) await fetch(target.url, { method: 'DELETE', headers: target.headers }).catch(() => {});
}

const isMissing = (id: string): boolean => readIds(photosPendingKey).has(id) || !sentPhotos().has(id);

/**
 * Uploads the pictures that the account doesn't have, one after the other. Pictures that aren't on this device are
 * uploaded by the device that has them.
 */
export async function retryPendingPhotos(
  idsInUse: readonly string[],
  readPicture: (id: string) => Promise<Blob | null | undefined>,
  send: (id: string, picture: Blob) => Promise<unknown> = uploadPhoto,
): Promise<void> {
  if (!hasPhotoAccount()) return;
  const done = new Set([...sentPhotos(), ...readIds(photosRefusedKey)]);
  const missing = idsInUse.filter((id) => !done.has(id));
  for (const id of new Set([...readIds(photosPendingKey), ...missing])) {
    const picture = await readPicture(id).catch(() => undefined);
    if (!picture) mark(photosPendingKey, id, false);
    // Another call may have sent it in the meantime.
    else if (!underway.has(id) && isMissing(id)) await send(id, picture);
  }
}
