import './decision-row.css';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';

/** The title of a row, which opens the item that the row is about. */
export function rowTitle(title: string, open: () => void): HTMLButtonElement {
  return makeButton('decision-row-title', open, makeSpan('decision-row-name', title));
}

/** A row about something that needs a decision: its title, a few words about it, and buttons. */
export function decisionRow(record: string, title: Child, says: string, ...actions: Child[]): HTMLElement {
  return buildElement(
    'div',
    { class: 'decision-row', dataset: { record } },
    makeDiv('decision-row-words', title, says && makeSpan('decision-row-note', says)),
    makeDiv('decisions', actions),
  );
}
