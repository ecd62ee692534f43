import { eventById } from '#plan/calendar/calendar-events.ts';
import type { AgendaItem } from '#plan/calendar/day-agenda.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Opens an item from a cell or a list of the calendar. An event opens beside the pressed element. */
export function openAgendaItem(
  store: PlanStore,
  { kind, id }: Pick<AgendaItem, 'kind' | 'id'>,
  el: HTMLElement,
): void {
  if (kind === 'task') openScreen('openTaskWindow', store, id);
  else if (kind === 'habit') openScreen('openHabitWindow', store, id);
  else {
    const event = eventById(store.data, id);
    if (event) openScreen('openEventPopover', store, event, { el });
  }
}
