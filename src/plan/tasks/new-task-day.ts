import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The day that a new task on a list starts with: the list's default, else the one from the person's settings. */
export function defaultNewTaskDay(
  plan: PlanDocument,
  listId: string | null | undefined,
  today: DayKey = todayKey(),
): DayKey | null {
  const choice = recordById(plan.lists, listId)?.taskDefaults?.day ?? plan.settings.newTaskDay;
  if (choice === 'today') return today;
  return choice === 'tomorrow' ? addDays(today, 1) : null;
}
