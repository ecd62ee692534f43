/*
 * Shows either a button or a name field, depending on whether `boardState.laneAdderOpen` holds the
 * key of this adder. As that state holds one key, opening an adder closes any other.
 */
import { opensAddField, renderAddField } from '#boards/add-field.ts';
import { boardDrafts, boardState } from '#boards/board-state.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { computed } from '#foundation/signals.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { mainSlot } from '#plan/boards/lanes.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The button that adds a column to a strip of a board, or the field for its name once it was pressed. */
export function renderLaneAdder(
  store: PlanStore,
  kind: BoardKind,
  boardId: string,
  slot: string = mainSlot,
  word = 'Column',
  label = word,
): HTMLElement {
  // `word` is part of the key, so two adders for the same slot that add different things don't
  // open together.
  const key = `lane-new:${kind}:${boardId}:${slot}:${word}`;
  const show = (open: string | undefined) => {
    boardState.laneAdderOpen = open;
    boardDrafts.laneAddText = '';
  };
  if (!computed(() => boardState.laneAdderOpen === key)) {
    const button = makeButton('text-btn is-adder lane-adder', () => show(key), `+ ${label}`);
    button.title = `Add a ${word.toLowerCase()} to this list`;
    return opensAddField(button, key);
  }
  const field = renderAddField({
    place: key,
    placeholder: `${word} name`,
    text: boardDrafts.laneAddText,
    // The draft lives outside the field, so a redraw can fill in what was typed so far.
    onType: (text) => {
      boardDrafts.laneAddText = text;
    },
    // Closing also clears the draft. An empty name adds no lane, but still closes the field.
    onFinish: (name) => {
      show(undefined);
      if (name) store.addLane(kind, boardId, name, slot);
    },
  });
  field.classList.add('lane-add-field');
  return field;
}
