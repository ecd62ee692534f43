import './day-add-bar.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { dayWordInText } from '#plan/planning/day-words.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openQuickAdd } from '#tasks/capture/quick-add.ts';

/** The field that adds a task to the day. */
export function dayAddBar(store: PlanStore, day: DayKey): HTMLElement {
  const word = dayWordInText(day);
  const add = () =>
    openQuickAdd({
      kind: 'task',
      defaults: { day },
      onAdd: (title, note) => store.addTask(title, { scheduledFor: day, ...(note && { note }) }),
    });
  return buildElement(
    'button',
    {
      class: 'day-add',
      type: 'button',
      title: `Add a task to ${word}`,
      'aria-keyshortcuts': 'T',
      onClick: add,
    },
    makeSpan('day-add-mark', '+'),
    makeSpan('day-add-text', `Add a task for ${word}`),
    buildElement('kbd', { 'aria-hidden': 'true' }, 'T'),
  );
}
