import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { computed, Trigger, track } from '#foundation/signals.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

/** Text in a field for new notes that hasn't been added yet. */
export interface BegunNote {
  title: string;
  body: string;
  isOpen: boolean;
}

const key = 'orvane.notes.begun';

let owner: string | undefined;
let begun: Record<string, BegunNote> | undefined;

const changes = new Trigger();

/** To be called when such text was changed other than by typing, so that the fields are redrawn. */
export function noteBegunNotes(): void {
  changes.note();
}

export const blankNote = (): BegunNote => ({ title: '', body: '', isOpen: false });

export const isBlankNote = ({ title, body }: BegunNote): boolean => !title.trim() && !body.trim();

/** The unfinished text in a place. It survives redraws, and also a tab that is closed unexpectedly. */
export function begunNote(place: string): BegunNote {
  track(changes);
  const ownerNow = computed(draftOwner);
  if (!begun || owner !== ownerNow) {
    owner = ownerNow;
    const stored = Object.entries({ ...readStoredJson<Record<string, Partial<BegunNote>>>(key) });
    begun = Object.fromEntries(
      stored.map(([place, { title = '', body = '', isOpen = false }]) => [
        place,
        { title: String(title), body: String(body), isOpen: Boolean(isOpen) },
      ]),
    );
  }
  begun[place] ??= blankNote();
  return begun[place];
}

/** Stores the unfinished texts on the device. To be called after a change. */
export function keepBegunNotes(): void {
  const notes = Object.entries(begun ?? {}).filter(([, note]) => !isBlankNote(note));
  if (notes.length > 0) writeStoredJson(key, Object.fromEntries(notes));
  else removeStoredKey(key);
}

/** Puts text back into the field of a place. */
export function bringBackNote(place: string, words: BegunNote): void {
  Object.assign(begunNote(place), words);
  keepBegunNotes();
  noteBegunNotes();
}
