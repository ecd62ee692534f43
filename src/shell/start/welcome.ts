import { writeStoredJson } from '#foundation/device-storage.ts';

const welcomedKey = 'orvane.welcomed';

/** Whether the application has been opened on this device before. */
export function wasWelcomed(): boolean {
  try {
    return localStorage.getItem(welcomedKey) === '1';
  } catch {
    // Without storage, every start would look like the first one.
    return true;
  }
}

export function markWelcomed(): void {
  writeStoredJson(welcomedKey, 1);
}
