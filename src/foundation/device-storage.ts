import { ChangeSignal, isRecording, noteRead } from './reads.ts';

// What the browser keeps for this device. Storage can be full, switched off or hold what nobody can read: reading
// then finds nothing, and writing does nothing.

type Area = 'localStorage' | 'sessionStorage';

/** The changes of what was drawn from it, by area and key. */
const changes = new Map<string, ChangeSignal>();

function noteReadOf(area: Area, key: string): void {
  if (!isRecording()) return;
  const name = `${area} ${key}`;
  const ofKey = changes.get(name) ?? new ChangeSignal();
  changes.set(name, ofKey);
  noteRead(ofKey);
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
  // Another tab has changed it; without a key it has removed everything.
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
    // Where nothing can be removed, nothing can be read either.
  }
}

/** The value that all tabs share under a key. */
export function readStoredJson<Value>(key: string): Value | undefined {
  return read('localStorage', key);
}

/** Tells whether there was room for it. */
export function writeStoredJson(key: string, value: unknown): boolean {
  return write('localStorage', key, value);
}

/** The keys that all tabs share and that begin so; none where storage can't be read. */
export function storedKeys(prefix: string): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    return keys.filter((key) => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** The plain text under a key that all tabs share. */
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
    // What was chosen holds until the page is closed.
  }
}

export function removeStoredKey(key: string): void {
  remove('localStorage', key);
}

/** The value that this tab alone keeps under a key, through reloads. */
export function readSessionJson<Value>(key: string): Value | undefined {
  return read('sessionStorage', key);
}

export function writeSessionJson(key: string, value: unknown): boolean {
  return write('sessionStorage', key, value);
}

export function removeSessionKey(key: string): void {
  remove('sessionStorage', key);
}

/** Whether something could not be stored because the device, or the part of it that is left to the page, is full. */
export const isOutOfRoom = (error: unknown): boolean =>
  error instanceof Error && error.name === 'QuotaExceededError';
