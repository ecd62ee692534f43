import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

/** What is typed in a line for new notes and not added yet. */
export interface BegunNote {
  title: string;
  body: string;
  isOpen: boolean;
}

const key = 'orvane.notes.begun';

let owner: string | undefined;
let begun: Record<string, BegunNote> | undefined;

export const isBlankNote = ({ title, body }: BegunNote): boolean => !title.trim() && !body.trim();

/** What was begun in a place. It outlasts redraws, and the tab where that is closed behind the person's back. */
export function begunNote(place: string): BegunNote {
  if (!begun || owner !== draftOwner()) {
    owner = draftOwner();
    const stored = Object.entries({ ...readStoredJson<Record<string, Partial<BegunNote>>>(key) });
    begun = Object.fromEntries(
      stored.map(([place, { title = '', body = '', isOpen = false }]) => [
        place,
        { title: String(title), body: String(body), isOpen: Boolean(isOpen) },
      ]),
    );
  }
  begun[place] ??= { title: '', body: '', isOpen: false };
  return begun[place];
}

/** Writes down what is begun, after a change of it. */
export function keepBegunNotes(): void {
  const notes = Object.entries(begun ?? {}).filter(([, note]) => !isBlankNote(note));
  if (notes.length > 0) writeStoredJson(key, Object.fromEntries(notes));
  else removeStoredKey(key);
}
