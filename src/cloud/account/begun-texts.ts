import { refusedWordsKey } from '#cloud/sharing/share-storage.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import { hasBegunComment } from '#store/comment-drafts.ts';

/** The storage keys of drafts, each with the fields of which one is filled if the person has begun something there. */
const draftFields: Readonly<Record<string, readonly string[]>> = {
  'orvane.capture.draft': ['title', 'description', 'noteText', 'sketch', 'filesId'],
  'orvane.event.draft': ['draft'],
  'orvane.shared.draft': ['title', 'note'],
};

const isFilled = (value: unknown): boolean => (typeof value === 'string' ? value.trim() !== '' : !!value);

function hasDraft([key, fields]: readonly [string, readonly string[]]): boolean {
  const draft = readStoredJson<Record<string, unknown>>(key);
  return fields.some((field) => isFilled(draft?.[field]));
}

/** Whether something was begun on this device that would have to be written again, and that isn't added or sent yet. */
export function hasBegunSomething(): boolean {
  return (
    Object.entries(draftFields).some(hasDraft) ||
    hasBegunComment() ||
    // Texts that a share has refused, until the person has copied or dropped them.
    !!readStoredJson<string[]>(refusedWordsKey)?.length ||
    // Blank notes aren't stored.
    readStoredJson('orvane.notes.begun') !== undefined
  );
}
