import './vision-cells.css';
import { renderGoalVisionCard } from '#boards/feeds/vision-card.ts';
import { makeDiv, slimAddButton } from '#foundation/ui/element.ts';
import { kept } from '#foundation/ui/parts.ts';

/** The cards of a cell, with the way to add one. */
export function cardList(cards: readonly HTMLElement[], add: HTMLElement | undefined): HTMLElement {
  return makeDiv(cards.length > 0 ? 'vb-cards' : 'vb-cards is-empty', cards, add);
}

/** The button that adds something to a cell. */
export function addCardButton(label: string, add: () => void): HTMLElement {
  return slimAddButton(add, label, 'vb-add');
}

/** A goal as a card; it stays as it is while nothing of it has changed. */
export const renderBoardGoal = kept((_store, goal) => goal.id, renderGoalVisionCard);
