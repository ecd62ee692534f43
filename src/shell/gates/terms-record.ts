import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';

/** The terms that hold now. */
export const termsVersion = '2026-11-11';

const storageKey = 'orvane.terms.v1';

/** That somebody agreed to the terms, as this device remembers it. */
export interface TermsAcceptance {
  userId: string;
  version: string;
  /** The account does not know yet: it was out of reach. */
  pending?: boolean;
}

/** What this device remembers; nothing when nobody agreed here. */
export function readTermsAcceptance(): TermsAcceptance | undefined {
  return readStoredJson(storageKey);
}

/** Remembers that somebody agreed, or forgets it. */
export function saveTermsAcceptance(record: TermsAcceptance | undefined): void {
  if (record) writeStoredJson(storageKey, record);
  else removeStoredKey(storageKey);
}

/** Whether a record says that this person agreed to the terms that hold now. */
export function termsAccepted(userId: string, record: TermsAcceptance | undefined): boolean {
  return record?.userId === userId && record.version === termsVersion;
}
