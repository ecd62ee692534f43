import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { backendSettings } from './backend-settings.ts';

// Pictures in the account, so that they reach the person's other devices: one file each, in a folder of their own.

const bucket = 'photos';

/** The pictures that are still to be sent. */
const photosPendingKey = 'orvane.photos.pending.v1';
/** The pictures that the account is known to have. */
const photosSentKey = 'orvane.photos.sent.v1';

/** The pictures that the account does not take: they stay on this device and are not sent again. */
const photosRefusedKey = 'orvane.photos.refused.v1';

/** What the bucket takes. */
const largestPhoto = 10 * 1024 * 1024;
/** As long may a picture take on the slowest line. */
const longestUploadMs = 600_000;

/** Who is signed in, asked for each request. */
export interface PhotoAuth {
  userId(): string | undefined;
  token(): Promise<string | undefined>;
}

/** What became of a picture that was to be sent: the account has it, gets it later, or does not take it. */
export type PhotoUpload = 'sent' | 'later' | 'refused';

let photoAuth: PhotoAuth | undefined;

/** Says whose account pictures go to. Until then they stay on this device alone, as those of a demo do. */
export function setPhotoAuth(auth: PhotoAuth): void {
  photoAuth = auth;
}

/** Whether there is an account that pictures go to. */
export const hasPhotoAccount = (): boolean => photoAuth?.userId() !== undefined;

/** Whether a picture is larger than the account takes: it need not be on its way for long to be refused. */
export const isTooLargePhoto = ({ size }: Blob): boolean => size > largestPhoto;

const readIds = (key: string): Set<string> => {
  const stored = readStoredJson<unknown>(key);
  return new Set(Array.isArray(stored) ? stored.map(String) : []);
};

/** Puts an id into a list on the device or takes it out. Read anew each time: other uploads and tabs write there too. */
function mark(key: string, id: string, isIn: boolean): void {
  const ids = readIds(key);
  if (ids.has(id) === isIn) return;
  if (isIn) ids.add(id);
  else ids.delete(id);
  writeStoredJson(key, [...ids]);
}

/** The pictures that the account has, as far as this device knows. */
export const sentPhotos = (): ReadonlySet<string> => readIds(photosSentKey);

/** Notes that the account may lack pictures which it had: another device may have deleted them there since. */
export function doubtPhotos(ids: ReadonlySet<string>): void {
  const sent = [...sentPhotos()];
  const sure = sent.filter((id) => !ids.has(id));
  if (sure.length < sent.length) writeStoredJson(photosSentKey, sure);
}

interface PhotoTarget {
  url: string;
  headers: Record<string, string>;
}

/** Where a picture lies in the account, and what a request for it is made with; none while nobody is signed in. */
async function photoTarget(id: string): Promise<PhotoTarget | undefined> {
  const settings = backendSettings();
  const userId = photoAuth?.userId();
  if (!settings || !userId) return undefined;
  const token = await photoAuth?.token().catch(() => undefined);
  // Somebody else may have signed in meanwhile.
  if (!token || photoAuth?.userId() !== userId) return undefined;
  const path = [bucket, userId, id].map(encodeURIComponent).join('/');
  return {
    url: `${settings.url}/storage/v1/object/${path}`,
    headers: { apikey: settings.anonKey, authorization: `Bearer ${token}` },
  };
}

/** Whether the same request may succeed at another time. */
const isPassing = (status: number): boolean => status === 401 || status === 429 || status >= 500;

/** Notes that a picture which the plan shows stays on this device. */
export function leavePhotoHere(id: string): void {
  mark(photosRefusedKey, id, true);
}

/** The pictures that are on their way, or wait for their turn. */
const underway = new Set<string>();
let lastUpload: Promise<unknown> = Promise.resolve();

/**
 * Sends a picture to the account, once those before it are there: on a slow line the plan is to get through beside them.
 * What can't be sent now is noted for `retryPendingPhotos`.
 */
export function uploadPhoto(id: string, picture: Blob): Promise<PhotoUpload> {
  underway.add(id);
  const upload = lastUpload.then(() => sendPhoto(id, picture)).finally(() => underway.delete(id));
  lastUpload = upload.catch(() => {});
  return upload;
}

async function sendPhoto(id: string, picture: Blob): Promise<PhotoUpload> {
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
  if (!answer || isPassing(answer.status)) {
    mark(photosPendingKey, id, true);
    return 'later';
  }
  mark(photosPendingKey, id, false);
  if (!answer.ok) return 'refused';
  mark(photosSentKey, id, true);
  return 'sent';
}

/** Fetches a picture from the account; none when it is not to be had now. */
export async function downloadPhoto(id: string): Promise<Blob | undefined> {
  const target = await photoTarget(id);
  if (!target) return undefined;
  const url = target.url.replace('/object/', '/object/authenticated/');
  try {
    const answer = await fetch(url, { headers: target.headers });
    if (!answer.ok) return undefined;
    const picture = await answer.blob();
    mark(photosSentKey, id, true);
    return picture;
  } catch {
    return undefined;
  }
}

/** Deletes a picture from the account. Out of reach it stays there. */
export async function deletePhoto(id: string): Promise<void> {
  mark(photosPendingKey, id, false);
  mark(photosSentKey, id, false);
  mark(photosRefusedKey, id, false);
  const target = await photoTarget(id);
  if (target) await fetch(target.url, { method: 'DELETE', headers: target.headers }).catch(() => {});
}

/** Sends the pictures that the account lacks, one after the other. Those that lie on another device are its to send. */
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
    if (picture && !underway.has(id)) await send(id, picture);
  }
}
