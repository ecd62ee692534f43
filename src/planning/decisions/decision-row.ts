import './decision-row.css';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';

/** What leads from a line to the thing that it is about. */
export function rowTitle(title: string, open: () => void): HTMLButtonElement {
  return makeButton('decision-row-title', open, title);
}

/** A line about something that asks for a decision: what it is, a few quiet words about it, and what can be done. */
export function decisionRow(record: string, title: Child, says: string, ...actions: Child[]): HTMLElement {
  return buildElement(
    'div',
    { class: 'decision-row', dataset: { record } },
    makeDiv('decision-row-words', title, says && makeSpan('decision-row-note', says)),
    makeDiv('decisions', actions),
  );
}
