import { type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { NewItem } from './new-item.ts';

/** What the fields of the Create sheet are drawn from. */
export interface FieldsView {
  item: NewItem;
  /** How the title was understood. */
  line: SmartAddResult;
  /** Sets the goal aside while the person creates a pillar for it. */
  addPillarFirst: () => void;
  /** Stores the draft at the next pause. This is for changes that cause no input event. */
  keepSoon: () => void;
}

/** A row with the name of a field and its control. */
export function fieldRow(name: string, ...control: Child[]): HTMLDivElement {
  const row = makeDiv(
    'newitem-row',
    makeSpan('newitem-name', name),
    makeDiv('newitem-value wrap-row', control),
  );
  // A choice can add or remove rows, and the focus must stay in this one.
  row.dataset.record = `field:${name}`;
  return row;
}

/** The row for the place where the new item will be. */
export function whereRow(name: string, ...control: Child[]): HTMLDivElement {
  const row = fieldRow(name, ...control);
  row.classList.add('newitem-where');
  return row;
}

/** A button that shows a row which is seldom needed. Who presses it by key goes on there. */
export function adder(label: string, onPress: () => void): HTMLButtonElement {
  const press = () => {
    const isByKey = button.matches(':focus-visible');
    onPress();
    if (!isByKey) return;
    drawNow();
    document.querySelector<HTMLElement>(`[data-record="field:${label}"] :enabled`)?.focus();
  };
  const button = makeButton('text-btn is-adder', press, `+ ${label}`);
  return button;
}
