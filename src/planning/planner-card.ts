import './planner-card.css';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';

/** A column or box of a planner with a heading. `beside` is shown next to the heading. */
export function plannerCard(
  className: string,
  title: string,
  beside: Child,
  ...children: Child[]
): HTMLElement {
  return buildElement(
    'section',
    { class: `planner-card ${className}`, 'aria-label': title },
    makeDiv('planner-card-head wrap-row', buildElement('h2', {}, title), beside),
    children,
  );
}
