import { recordById } from '#foundation/records.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { bindEnterAction } from '#tasks/capture/enter-key.ts';
import { typeOverNewest } from './type-over.ts';

/** Rows that a person adds and names one after the other, such as the milestones of a goal. */
export interface NamedRows<Row extends { id: string }> {
  store: PlanStore;
  /** Finds the fields with the names on the screen. */
  fields: string;
  /** The rows as they are now. */
  current: () => readonly Row[];
  /** Whether a row has no name of its own yet, nor anything else. */
  isUntouched: (row: Row) => boolean;
  /** Adds a row at the end as one undo step, and returns its id. */
  add: () => string;
  remove: (id: string) => void;
}

/** The row that was added last, and the step that has added it. */
let lastAdded: { id: string; step: PlanStore['lastUndo'] } | undefined;

/** Adds a row for the person to name. If there is one already, they go on with that. */
export function addNextRow<Row extends { id: string }>(rows: NamedRows<Row>): void {
  const newest = rows.current().at(-1);
  if (!newest || !rows.isUntouched(newest)) {
    lastAdded = { id: rows.add(), step: rows.store.lastUndo };
  }
  typeOverNewest(rows.fields);
}

/** Removes a new row if the person has left it without a name or anything else. */
function dropUntouched<Row extends { id: string }>(rows: NamedRows<Row>, id: string, record: string): void {
  const focused = document.activeElement?.closest<HTMLElement>('[data-record]');
  const left = recordById(rows.current(), id);
  if (document.hidden || focused?.dataset.record === record || !left || !rows.isUntouched(left)) return;
  // If nothing else was done since, nothing is left to undo.
  const { lastUndo } = rows.store;
  if (lastAdded?.id === id && lastAdded.step === lastUndo) rows.store.undoThis(lastUndo);
  else rows.remove(id);
}

/** Lets Enter in the name of a row end it and begin the next row, until one is left as it is. That one goes by itself. */
export function nameOneByOne<Row extends { id: string }>(
  rows: NamedRows<Row>,
  id: string,
  row: HTMLElement,
  field: HTMLInputElement,
): void {
  const record = `named:${id}`;
  row.dataset.record = record;
  row.addEventListener('focusout', () => {
    setTimeout(() => afterPointerUp(() => dropUntouched(rows, id, record)));
  });
  bindEnterAction(field, () => {
    field.blur();
    const named = recordById(rows.current(), id);
    if (named && !rows.isUntouched(named)) addNextRow(rows);
  });
}
