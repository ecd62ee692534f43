import { writeStoredJson } from '#foundation/device-storage.ts';

const welcomedKey = 'orvane.welcomed';

/** Whether the person has been shown in on this device before. */
export function wasWelcomed(): boolean {
  try {
    return localStorage.getItem(welcomedKey) === '1';
  } catch {
    // Where nothing is remembered, every start would be the first.
    return true;
  }
}

export function markWelcomed(): void {
  writeStoredJson(welcomedKey, 1);
}
