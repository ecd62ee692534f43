import { type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { NewItem } from './new-item.ts';

/** What the fields of the Create sheet are drawn from. */
export interface FieldsView {
  item: NewItem;
  /** What the title says. */
  line: SmartAddResult;
  /** Lets a goal wait until there is a pillar for it. */
  addPillarFirst: () => void;
  /** Has the draft kept once the person pauses, after a change that no field tells of. */
  keepSoon: () => void;
}

/** One thing that can be set: its name, and what sets it. */
export function fieldRow(name: string, ...control: Child[]): HTMLDivElement {
  const row = makeDiv('newitem-row', makeSpan('newitem-name', name), makeDiv('newitem-value', control));
  // What was chosen may bring rows or take them away; the focus stays in this one.
  row.dataset.record = `field:${name}`;
  return row;
}

/** The row that says where the new thing will be. */
export function whereRow(name: string, ...control: Child[]): HTMLDivElement {
  const row = fieldRow(name, ...control);
  row.classList.add('newitem-where');
  return row;
}

/** A button that brings up a row which is not needed most of the time. */
export function adder(label: string, onPress: (event: MouseEvent) => void): HTMLButtonElement {
  return makeButton('newitem-adder', onPress, `+ ${label}`);
}
