import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { answer, ChangeSignal, noteRead } from '#foundation/reads.ts';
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

const changes = new ChangeSignal();

/** Has the lines show what they hold, after a change in another way than by typing there. */
export function noteBegunNotes(): void {
  changes.note();
}

export const blankNote = (): BegunNote => ({ title: '', body: '', isOpen: false });

export const isBlankNote = ({ title, body }: BegunNote): boolean => !title.trim() && !body.trim();

/** What was begun in a place. It outlasts redraws, and the tab where that is closed behind the person's back. */
export function begunNote(place: string): BegunNote {
  noteRead(changes);
  const ownerNow = answer(draftOwner);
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

/** Writes down what is begun, after a change of it. */
export function keepBegunNotes(): void {
  const notes = Object.entries(begun ?? {}).filter(([, note]) => !isBlankNote(note));
  if (notes.length > 0) writeStoredJson(key, Object.fromEntries(notes));
  else removeStoredKey(key);
}

/** Puts words back into the line of a place, where they show again. */
export function bringBackNote(place: string, words: BegunNote): void {
  Object.assign(begunNote(place), words);
  keepBegunNotes();
  noteBegunNotes();
}
