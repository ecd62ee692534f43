import { makeButton, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import type { UnderstoodPiece } from '#plan/typing/phrase-passes.ts';

/** What each element showed last. */
const shown = new WeakMap<Element, string>();

/**
 * Shows how a typed line was understood, as chips in `place`, and announces changes to screen readers. Pressing a chip
 * calls `onKeep` with its words, which the person wants to keep as text.
 */
export function showUnderstood(
  place: HTMLElement,
  pieces: readonly UnderstoodPiece[],
  onKeep: (words: string) => void,
): void {
  const words = pieces.map(({ label }) => label).join(', ');
  if (words !== (shown.get(place) ?? '')) sayAloud(() => words);
  shown.set(place, words);
  const chips = pieces.map(({ label, from }) => {
    if (!from) return makeSpan('tag-chip is-flat qa-chip', label);
    const says = `Keep "${from}" as text`;
    const keep = () => {
      onKeep(from);
    };
    const chip = makeButton('tag-chip is-flat qa-chip', keep, label, makeSpan('qa-chip-x', '×'));
    chip.title = says;
    chip.ariaLabel = `${label}. ${says}`;
    return chip;
  });
  setChildren(place, chips);
}
