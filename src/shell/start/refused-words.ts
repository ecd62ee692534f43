import type { UnsentChange } from '#cloud/sharing/unsent-changes.ts';
import { cutText } from '#foundation/text.ts';
import { actionToast } from '#foundation/ui/toasts.ts';

const shownLength = 60;

/** What somebody wrote in a change of a shared task or note, as plain text. */
function wordsOf({ change, added }: UnsentChange): string {
  const { title, note, body }: Record<string, unknown> = { ...added?.data, ...change.data };
  return [title, note, body].filter((text) => typeof text === 'string' && text.trim()).join('\n');
}

/** Says that words could not be saved, and offers to copy them. */
export function offerWords(words: string): void {
  const copy = () => void navigator.clipboard?.writeText(words).catch(() => {});
  actionToast(`Not saved: “${cutText(words, shownLength)}”`, 'Copy', copy);
}

/** Gives back what somebody wrote when a share could not take it: others were quicker, or they may not any more. */
export function offerRefusedWords(unsent: UnsentChange): void {
  const words = wordsOf(unsent);
  if (words) offerWords(words);
}
