import './move-chips.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { shortDayLabel } from '#foundation/dates.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { decideWithUndo } from '#planning/decisions/decide.ts';
import { openDateField } from '#planning/decisions/decision-chips.ts';
import { type OtherDay, otherDaysThan } from '#planning/decisions/other-days.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Drop targets that move a task from the planned day to another day, or remove its date. */
export function renderMoveChips(store: PlanStore, day: DayKey): HTMLElement {
  const chip = ({ id, label, decision, date, tip }: OtherDay) => {
    const title = tip && shortDayLabel(tip);
    const element = buildElement('span', { class: 'move-chip', title }, label);
    bindDropTarget(element, {
      kind: 'task',
      drop({ id: taskId }) {
        const moveTo = (picked: DayKey) => decideWithUndo(store, taskId, 'date', { date: picked });
        if (id === 'date') openDateField(element, moveTo);
        else decideWithUndo(store, taskId, decision, { date });
      },
    });
    return element;
  };
  return buildElement(
    'div',
    // These are only for dragging. By keyboard, each task has a button that does the same.
    { class: 'move-chips', 'aria-hidden': 'true' },
    makeSpan('move-chips-label', 'Move to'),
    otherDaysThan(day).map(chip),
  );
}
