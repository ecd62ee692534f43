import './planner-card.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { tasksComingBack } from '#plan/planning/coming-back.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** With more names than this, the line would be longer than what is planned. */
const mostNames = 6;

/** A line with the repeating tasks that will come back on a day, so that it isn't planned as if it were free. */
export function comingBackLine({ data }: PlanStore, day: DayKey): HTMLElement | undefined {
  const names = tasksComingBack(data, day).map((task) =>
    [clockText(task.scheduledStart), task.title].filter(Boolean).join(' '),
  );
  if (!names.length) return undefined;
  const more = names.length - mostNames;
  const text = names.slice(0, mostNames).join(', ') + (more > 0 ? `, and ${more} more` : '');
  return buildElement('p', { class: 'coming-back' }, `Comes back: ${text}`);
}
