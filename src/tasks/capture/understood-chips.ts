import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { UnderstoodPiece } from '#plan/typing/phrase-passes.ts';

/**
 * Shows what was understood of a typed line. Pressing a chip tells its words, which the person wants to keep as words.
 */
export function understoodChips(
  pieces: readonly UnderstoodPiece[],
  onKeep: (words: string) => void,
): HTMLElement[] {
  return pieces.map(({ label, from }) => {
    if (!from) return makeSpan('tag-chip is-flat qa-chip', label);
    const says = `Keep "${from}" as text`;
    return buildElement(
      'button',
      {
        class: 'tag-chip is-flat qa-chip',
        type: 'button',
        title: says,
        'aria-label': `${label}. ${says}`,
        onClick: () => onKeep(from),
      },
      label,
      makeSpan('qa-chip-x', '×'),
    );
  });
}
