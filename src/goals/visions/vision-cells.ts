import './vision-cells.css';
import { renderGoalVisionCard } from '#boards/feeds/vision-card.ts';
import { makeButton, makeDiv, makeSpan, slimAddButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { kept } from '#foundation/ui/parts.ts';

/** The cards of a cell, with the way to add one. */
export function cardList(cards: readonly HTMLElement[], add: HTMLElement | undefined): HTMLElement {
  return makeDiv('vb-cards', cards, add);
}

/** The button that adds something to a cell. */
export function addCardButton(label: string, add: () => void): HTMLElement {
  return slimAddButton(add, label, 'vb-add');
}

/** Hangs where the first vision is to come, and adds it. */
export function emptyFrame(label: string, add: () => void): HTMLElement {
  return makeButton('vb-blank', add, buildIcon(iconPaths.image, 28), makeSpan('', label));
}

/** A goal as a card; it stays as it is while nothing of it has changed. */
export const renderBoardGoal = kept((_store, goal) => goal.id, renderGoalVisionCard);
