import { refusedWordsKey } from '#cloud/share-storage.ts';
import type { UnsentChange } from '#cloud/sharing/unsent-changes.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { cutText } from '#foundation/text.ts';
import { afterNextToast, afterToasts, choicesToast } from '#foundation/ui/toasts.ts';

const shownLength = 60;

/** What somebody wrote in a change of a shared task or note, as plain text. */
function wordsOf({ change, added }: UnsentChange): string {
  const { title, note, body }: Record<string, unknown> = { ...added?.data, ...change.data };
  return [title, note, body].filter((text) => typeof text === 'string' && text.trim()).join('\n');
}

const keptWords = (): string[] => readStoredJson<string[]>(refusedWordsKey) ?? [];

function drop(words: string): void {
  const kept = keptWords();
  const at = kept.indexOf(words);
  if (at >= 0) writeStoredJson(refusedWordsKey, kept.toSpliced(at, 1));
}

async function copy(words: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(words);
    drop(words);
  } catch {
    // They are offered again.
  }
}

let isShown = false;

/** Shows the first of the words that could not be saved, until the person has copied or dropped it; then the next. */
export function showRefusedWords(): void {
  const [words, ...others] = keptWords();
  if (words === undefined || isShown) return;
  isShown = true;
  const goOn = () => {
    isShown = false;
    afterNextToast(showRefusedWords);
  };
  const more = others.length > 0 ? ` and ${others.length} more` : '';
  choicesToast(
    `Not saved: “${cutText(words, shownLength)}”${more}`,
    [
      { label: 'Copy', run: () => void copy(words).then(goOn) },
      {
        label: 'Drop',
        run: () => {
          drop(words);
          goOn();
        },
      },
    ],
    Number.POSITIVE_INFINITY,
    goOn,
  );
}

/** Says that words could not be saved, and keeps them on the device until the person has copied or dropped them. */
export function offerWords(words: string): void {
  writeStoredJson(refusedWordsKey, [...keptWords(), words]);
  afterToasts(showRefusedWords);
}

/** Gives back what somebody wrote when a share could not take it: others were quicker, or they may not any more. */
export function offerRefusedWords(unsent: UnsentChange): void {
  const words = wordsOf(unsent);
  if (words) offerWords(words);
}
