import './vision-cells.css';
import { renderGoalVisionCard } from '#boards/feeds/vision-card.ts';
import { makeButton, makeDiv, makeSpan, slimAddButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { memo } from '#foundation/ui/parts.ts';

/** The cards of a cell, with the button that adds one. */
export function cardList(cards: readonly HTMLElement[], add: HTMLElement | undefined): HTMLElement {
  return makeDiv('vb-cards', cards, add);
}

export function addCardButton(label: string, add: () => void): HTMLElement {
  return slimAddButton(add, label, 'vb-add');
}

/** An empty frame in the place of the first vision. Pressing it adds the vision. */
export function emptyFrame(label: string, add: () => void): HTMLElement {
  return makeButton('vb-blank', add, buildIcon(iconPaths.image, 28), makeSpan('', label));
}

/** The card of a goal. It is redrawn only when the goal has changed. */
export const renderBoardGoal = memo((_store, goal) => goal.id, renderGoalVisionCard);
