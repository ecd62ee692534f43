import type { DayKey } from '#foundation/basic-types.ts';
import { compareNames } from '#foundation/ordering.ts';
import type { LinkChip } from '#foundation/ui/link-chips.ts';
import { eventTasks, isTaskOfEvent } from '#plan/calendar/event-tasks.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isLinkable } from '#tasks/linkable-items.ts';
import { buildPillarChips } from '#tasks/pillar-chips.ts';
import { itemLinksField } from '#tasks/window/item-links.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import { calendarOf, type EventFieldsView } from './fields-view.ts';

const mostTasks = 40;

const openTasksByTitle = derived((plan) =>
  plan.tasks.filter(({ status }) => status === 'open').sort((a, b) => compareNames(a.title, b.title)),
);

/** The open tasks that can be linked to an event: first those of its day, then those without a day. */
function linkableTasks({ data }: PlanStore, event: CalendarEvent | undefined, day: DayKey) {
  if (!event) return [];
  const others = openTasksByTitle(data).filter(
    (task) => isLinkable(data, task) && !isTaskOfEvent(task, event),
  );
  const ofDay = others.filter(({ scheduledFor }) => scheduledFor === day);
  return [...ofDay, ...others.filter(({ scheduledFor }) => !scheduledFor)]
    .slice(0, mostTasks)
    .map(({ id, title }) => ({ key: `task:${id}`, label: title }));
}

/** The linked pillars and tasks of an event. Tasks are linked immediately, pillars when the event is saved. */
export function linksRow(view: EventFieldsView): HTMLElement {
  const { store, draft, event, set, leaveFor } = view;
  const { pillarIds, form } = draft;
  const ofCalendar = pillarIdsOf(calendarOf(view));
  const setPillars = (ids: string[]) => {
    const isAsCalendar = ids.length === ofCalendar.length && ids.every((id) => ofCalendar.includes(id));
    // If the pillars are those of the calendar, the event keeps no list of its own. It then follows changes of the
    // calendar.
    set({ pillarIds: isAsCalendar && ids.length ? undefined : ids });
  };
  const pillars = buildPillarChips(store, {
    ids: pillarIds ?? [],
    idsNow: () => view.draft.pillarIds ?? [],
    inherited: pillarIds ? undefined : { ids: ofCalendar, from: 'From the calendar' },
    onChange: setPillars,
  });
  const tasks = event ? eventTasks(store.data, event.id) : [];
  const chips = tasks.map(
    ({ id, title }): LinkChip => ({
      key: `task:${id}`,
      label: title,
      kind: 'Task',
      open: () => leaveFor(() => openScreen('openTaskWindow', store, id)),
    }),
  );
  const link = (_kind: string, taskId: string, on: boolean) => {
    if (!on) store.batch('Unlinked from the event', () => store.unlinkTaskFromEvent(taskId));
    else if (event) store.batch('Linked to the event', () => store.linkTaskToEvent(taskId, event.id));
  };
  const field = itemLinksField({
    title: 'Link to this event',
    pillars,
    chips,
    kinds: [{ kind: 'Task', options: linkableTasks(store, event, form.startDate) }],
    link,
  });
  return windowRow('Linked to', field);
}
