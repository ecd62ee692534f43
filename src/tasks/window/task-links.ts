import type { ItemLink } from '#foundation/basic-types.ts';
import { clockText, relativeDay, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { LinkChip, LinkChoices } from '#foundation/ui/link-chips.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { eventsOnDate, isEventHidden } from '#plan/calendar/calendar-events.ts';
import { isRest } from '#plan/calendar/event-hours.ts';
import { eventOfTask, isTaskOfEvent } from '#plan/calendar/event-tasks.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalsOfTask, notesOfTask, pillarIdsOf } from '#plan/links/record-links.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { goalLinkChoices, noteLinkChoices } from '#tasks/pickers/link-choices.ts';
import { buildPillarChips } from '#tasks/pillar-chips.ts';
import { itemLinksField } from './item-links.ts';

function eventLabel({ title, date, start }: CalendarEvent): string {
  return `${title} · ${relativeDay(date)}${start ? ` ${clockText(start)}` : ''}`;
}

function linkedChips(store: PlanStore, task: Task, leave: () => void): LinkChip[] {
  const { data } = store;
  const event = eventOfTask(data, task);
  const goals = goalsOfTask(task).flatMap((id) => {
    const goal = recordById(data.goals, id);
    return goal ? { key: `goal:${id}`, label: goal.title, kind: 'Goal' } : [];
  });
  const notes = notesOfTask(task).flatMap((id) => {
    const note = recordById(data.notes, id);
    const open = () => {
      leave();
      openScreen('openNote', store, id);
    };
    return note ? { key: `note:${id}`, label: noteLabel(note), kind: 'Note', open } : [];
  });
  const events = task.eventId
    ? [
        {
          key: `event:${task.eventId}`,
          label: event ? eventLabel(event) : 'An event not on this calendar',
          kind: 'Event',
          ...(event && {
            open: () => {
              leave();
              openScreen('openEventEditor', store, { event: eventOfTask(data, task) ?? event });
            },
          }),
        },
      ]
    : [];
  return [...goals, ...events, ...notes];
}

function linkChoices({ data }: PlanStore, task: Task): LinkChoices[] {
  const day = task.scheduledFor ?? todayKey();
  const events = eventsOnDate(data, day)
    .filter((event) => !isRest(event) && !isTaskOfEvent(task, event) && !isEventHidden(data, event))
    .map(({ id, title, start }) => ({
      key: `event:${id}`,
      label: start ? `${clockText(start)} ${title}` : title,
    }));
  return [
    goalLinkChoices(data, new Set(goalsOfTask(task))),
    { kind: `Event · ${relativeDay(day)}`, options: events },
    noteLinkChoices(data, new Set(notesOfTask(task))),
  ];
}

/** All links of a task, with a button that adds more. */
export function taskLinksPanel(store: PlanStore, task: Task, leave: () => void): HTMLElement {
  const { data } = store;
  const { id } = task;
  const list = recordById(data.lists, task.listId);
  const pillars = buildPillarChips(store, {
    ids: pillarIdsOf(task),
    inherited: { ids: pillarIdsOf(list), from: `From ${list?.name ?? ''}` },
    idsNow: () => pillarIdsOf(recordById(data.tasks, id)),
    open: (pillarId) => {
      leave();
      moveToHash(routeText('pillar', pillarId));
    },
    onChange: (ids) => store.batch('Changed the pillars', () => store.setPillars('task', id, ids)),
  });
  const link = (kind: string, linked: string, on: boolean) => {
    if (kind !== 'event') store.setLink('task', id, { kind, id: linked } as ItemLink, on);
    else if (on) store.batch('Linked to the event', () => store.linkTaskToEvent(id, linked));
    else store.batch('Unlinked from the event', () => store.unlinkTaskFromEvent(id));
  };
  return itemLinksField({
    title: 'Link to this task',
    pillars,
    chips: linkedChips(store, task, leave),
    kinds: linkChoices(store, task),
    link,
  });
}
