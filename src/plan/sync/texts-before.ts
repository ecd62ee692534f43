import type { SharedTexts } from '#plan/document/history-types.ts';
import { mergeWritten } from './merge-texts.ts';
import type { Fields } from './merge-values.ts';

type Copy = Readonly<Fields>;

const textsOn = (share: string, copy: Copy | undefined): SharedTexts | undefined =>
  (copy?.sharedTexts as Record<string, SharedTexts> | undefined)?.[share];

/**
 * The texts from which two copies of a shared record have gone on, if both have taken in what others wrote on the share
 * since `before`. One of them then has an older state of these words, which is no writing of its own. Undefined if the
 * texts of `before` are still the latest that both had.
 */
export function textsBefore(before: Copy | undefined, one: Copy, other: Copy): Copy | undefined {
  for (const share of Object.keys(one.sharedTexts ?? {})) {
    const [mine, theirs, old] = [one, other, before].map((copy) => textsOn(share, copy));
    if (!mine || !theirs) continue;
    const [earlier, later] = mine.rev < theirs.rev ? [mine, other] : [theirs, one];
    const heard = (later.sharedSeen as Record<string, number> | undefined)?.[share] ?? 0;
    if (earlier.rev > (old?.rev ?? 0) && earlier.rev <= heard) {
      return withUnshared(earlier, { ...old }, before);
    }
  }
  return undefined;
}

/** The texts of a share, together with what the plan contained `before` that was not on the share yet. */
function withUnshared({ rev, ...shared }: SharedTexts, old: Copy, before: Copy = {}): Copy {
  const texts = Object.entries(shared).map(([field, text]) => {
    const [was, own] = [old[field] ?? '', before[field] ?? ''];
    if (own === was) return [field, text];
    return [field, text === was ? own : (mergeWritten(field, was, own, text) ?? text)];
  });
  return Object.fromEntries(texts);
}
