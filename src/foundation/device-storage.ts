import { isRecording, Trigger, track } from './signals.ts';

// Values that the browser stores for this device. Storage can be full or switched off, or contain unreadable data. In
// these cases reading returns nothing, and writing does nothing.

type Area = 'localStorage' | 'sessionStorage';

/** Signals for stored values that something on the screen has read, by area and key. */
const changes = new Map<string, Trigger>();

function noteReadOf(area: Area, key: string): void {
  if (!isRecording()) return;
  const name = `${area} ${key}`;
  const ofKey = changes.get(name) ?? new Trigger();
  changes.set(name, ofKey);
  track(ofKey);
}

function noteChangeOf(area: Area, key: string): void {
  changes.get(`${area} ${key}`)?.note();
}

function put(area: Area, key: string, text: string): void {
  const isSame = globalThis[area].getItem(key) === text;
  globalThis[area].setItem(key, text);
  if (!isSame) noteChangeOf(area, key);
}

if (typeof window !== 'undefined') {
  // Another tab has changed a value. Without a key, it has removed all of them.
  window.addEventListener('storage', ({ key }) => {
    if (key !== null) noteChangeOf('localStorage', key);
    else for (const each of changes.values()) each.note();
  });
}

function read<Value>(area: Area, key: string): Value | undefined {
  noteReadOf(area, key);
  try {
    return JSON.parse(globalThis[area].getItem(key) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

function write(area: Area, key: string, value: unknown): boolean {
  try {
    put(area, key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}

function remove(area: Area, key: string): void {
  try {
    const wasThere = globalThis[area].getItem(key) !== null;
    globalThis[area].removeItem(key);
    if (wasThere) noteChangeOf(area, key);
  } catch {
    // If storage can't be changed, it can't be read either, so there is nothing to remove.
  }
}

/** The value under a key in the storage that all tabs share. */
export function readStoredJson<Value>(key: string): Value | undefined {
  return read('localStorage', key);
}

/** Returns whether the value could be stored. */
export function writeStoredJson(key: string, value: unknown): boolean {
  return write('localStorage', key, value);
}

/** All keys that start with `prefix` in the storage that all tabs share. Empty if storage can't be read. */
export function storedKeys(prefix: string): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    return keys.filter((key) => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** The plain text under a key in the storage that all tabs share. */
export function readStoredText(key: string): string | undefined {
  noteReadOf('localStorage', key);
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

export function writeStoredText(key: string, text: string): void {
  try {
    put('localStorage', key, text);
  } catch {
    // The choice then only lasts until the page is closed.
  }
}

export function removeStoredKey(key: string): void {
  remove('localStorage', key);
}

/** The value under a key in this tab's own storage, which survives reloads. */
export function readSessionJson<Value>(key: string): Value | undefined {
  return read('sessionStorage', key);
}

export function writeSessionJson(key: string, value: unknown): boolean {
  return write('sessionStorage', key, value);
}

export function removeSessionKey(key: string): void {
  remove('sessionStorage', key);
}

/** Whether an error means that the device, or the space that the browser gives to this page, is full. */
export const isOutOfRoom = (error: unknown): boolean =>
  error instanceof Error && error.name === 'QuotaExceededError';
