import type { WrittenWords } from '#plan/sharing/share-state.ts';
import type { UnsentChange } from './unsent-changes.ts';

/** What the person has written in a shared task or page. */
export type PlacedWords = Pick<WrittenWords, 'shareId' | 'recordId' | 'texts'>;

/** What the person has written in something that is gone, and why it is. */
export interface LostWords extends PlacedWords {
  reason: string;
}

/** The texts that the person has typed in a change to a shared task or note, by field. */
export function typedTexts({
  change,
  added,
}: Pick<UnsentChange, 'change' | 'added'>): Record<string, string> {
  const { title, note, body }: Record<string, unknown> = { ...added?.data, ...change.data };
  const isText = (entry: [string, unknown]): entry is [string, string] =>
    typeof entry[1] === 'string' && entry[1].trim() !== '';
  return Object.fromEntries(Object.entries({ title, note, body }).filter(isText));
}

/** Whether the person has typed something in a change to a shared task or note. */
export const hasWords = (unsent: UnsentChange): boolean => Object.keys(typedTexts(unsent)).length > 0;
