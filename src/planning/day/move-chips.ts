import './move-chips.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, isToday, shortDayLabel, weekStart } from '#foundation/dates.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { decideWithUndo } from '#planning/decisions/decide.ts';
import { openDateField } from '#planning/decisions/decision-chips.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type DateChoice, dateChoices } from '#tasks/pickers/date-choices.ts';

/** Takes tasks that are dragged off the planned day to another one, or to none. */
export function renderMoveChips(store: PlanStore, day: DayKey, rerender: () => void): HTMLElement {
  const dayAfter = addDays(day, 1);
  const tips: Partial<Record<DateChoice, DayKey>> = {
    tomorrow: dayAfter,
    nextWeek: addDays(weekStart(day), 7),
  };
  const chip = ({ id, label }: (typeof dateChoices)[number]) => {
    const isDayAfter = id === 'tomorrow' && !isToday(day);
    const tip = tips[id];
    const element = buildElement(
      'span',
      { class: 'move-chip', title: tip && shortDayLabel(tip) },
      isDayAfter ? dayNameShort(dayAfter) : label,
    );
    bindDropTarget(element, {
      kind: 'task',
      drop: ({ id: taskId }) => {
        const moveTo = (date: DayKey) => decideWithUndo(store, taskId, 'date', rerender, { date });
        if (isDayAfter) moveTo(dayAfter);
        else if (id === 'date') openDateField(element, moveTo);
        else decideWithUndo(store, taskId, id === 'someday' ? 'quiet' : id, rerender);
      },
    });
    return element;
  };
  return buildElement(
    'div',
    { class: 'move-chips', role: 'group', 'aria-label': 'Drop a task here to move it' },
    makeSpan('move-chips-label', 'Move to'),
    dateChoices.filter(({ id }) => id !== 'today').map(chip),
  );
}
