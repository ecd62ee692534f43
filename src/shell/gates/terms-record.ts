import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';

/** The version of the current terms. */
export const termsVersion = '2026-11-11';

const storageKey = 'orvane.terms.v1';

/** A record on this device that a person has accepted the terms. */
export interface TermsAcceptance {
  userId: string;
  version: string;
  /** Set if the account doesn't know this yet, because it couldn't be reached. */
  pending?: boolean;
}

/** The record on this device. Undefined if nobody has accepted the terms here. */
export function readTermsAcceptance(): TermsAcceptance | undefined {
  return readStoredJson(storageKey);
}

/** Stores or deletes the record. */
export function saveTermsAcceptance(record: TermsAcceptance | undefined): void {
  if (record) writeStoredJson(storageKey, record);
  else removeStoredKey(storageKey);
}

/** Whether a record shows that this person has accepted the current terms. */
export function termsAccepted(userId: string, record: TermsAcceptance | undefined): boolean {
  return record?.userId === userId && record.version === termsVersion;
}
