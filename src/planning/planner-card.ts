import './planner-card.css';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';

/** A column or a box of a planner, under its heading; what belongs to the heading stands beside it. */
export function plannerCard(
  className: string,
  title: string,
  beside: Child,
  ...children: Child[]
): HTMLElement {
  return buildElement(
    'section',
    { class: `planner-card ${className}`, 'aria-label': title },
    makeDiv('planner-card-head', buildElement('h2', {}, title), beside),
    children,
  );
}
