/*
 * Builds the editor for the words that file typed tasks to one board: a chip for each word it has,
 * a field for more, and a message about refused ones. The chips come from the store's keywords
 * narrowed to this board, and adding and removing both go back through the store. Refusals sit in
 * a signal keyed by the board's id, read when the message is built.
 */
import { removeButton } from '#foundation/ui/remove-button.ts';
import './board-keywords.css';
import '#foundation/ui/links.css';
import type { BoardRef } from '#foundation/basic-types.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { readSmartAddPrefs } from '#plan/typing/typed-line.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The message for a keyword that already belongs to another list. */
export const takenText = (word: string, name: string): string => `“${word}” already files to ${name}.`;

/** The keywords of a board, with a field for new ones. A typed task with such a word is filed on the board. */
export function boardKeywordsField(store: PlanStore, { kind, id }: BoardRef): HTMLElement {
  // Kind and id identify a board together, so both must match.
  const own = store.smartKeywords.filter((keyword) => keyword.kind === kind && keyword.id === id);
  const chips = own.map(({ word }) => {
    const removeIt = () => store.removeSmartKeyword(word);
    const remove = removeButton(`Remove ${word}`, removeIt, { className: 'pillar-chip-x' });
    return makeSpan('pillar-chip', makeSpan('pillar-chip-name', word), remove);
  });

  const field = textInput('Add a word, then Enter');
  field.ariaLabel = 'Add a keyword';
  const refusal = ownSignal(`keyword refused for ${id}`, '');
  const refusals = makeDiv('keyword-taken', refusal.value);
  refusals.role = 'alert';
  field.addEventListener('keydown', (event) => {
    // An Enter that ends an input method's composition only accepts the composed text, so it must
    // not submit the word.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    // Typing "milk, , eggs " gives "milk" and "eggs".
    const words = field.value
      .split(',')
      .map((word) => word.trim())
      .filter(Boolean);
    if (words.length === 0) return;
    // Each word is tried separately, so a refused one doesn't stop the others; an accepted word
    // adds no message.
    const taken = words.flatMap((word) => {
      const refused = store.addSmartKeyword(word, kind, id);
      return refused ? takenText(word, refused.takenBy) : [];
    });
    field.value = '';
    // With no refusals this is an empty string, which clears the message from an earlier entry.
    refusal.value = taken.join(' ');
  });
  return makeDiv(
    'board-keywords',
    chips.length > 0 && makeDiv('link-chips', chips),
    field,
    refusals,
    !readSmartAddPrefs(store.data).keywords &&
      makeDiv('keyword-note', 'Filing by keywords is off in Global Settings › Smart add.'),
  );
}
