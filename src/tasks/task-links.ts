import { eventOfTask } from '#calendar/model/event-tasks.ts';
import { eventsOnDate, isEventHidden } from '#foundation/calendar-events.ts';
import { clockText, relativeDay, todayKey } from '#foundation/dates.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { goalsOfTask, notesOfTask, pillarIdsOf } from '#foundation/record-links.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { editableLinkChips, type LinkChip } from '#foundation/ui/link-chips.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { ItemLink } from '#store/model/basic-types.ts';
import type { CalendarEvent } from '#store/model/calendar-types.ts';
import type { Task } from '#store/model/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteLabel } from './note-label.ts';
import { buildPillarChips } from './pillar-chips.ts';

const mostNotes = 20;
const longestLabel = 60;

/** How a part of the panel reaches out of the window. */
interface Reach {
  redraw: () => void;
  rerender: () => void;
  /** Closes the window for something else to open. */
  leave: () => void;
}

function eventLabel({ title, date, start }: CalendarEvent): string {
  return `${title} · ${relativeDay(date)}${start ? ` ${clockText(start)}` : ''}`;
}

function linkedChips(store: PlanStore, task: Task, { rerender, leave }: Reach): LinkChip[] {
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
      openScreen('openNote', store, id, rerender);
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
              openScreen('openEventEditor', store, rerender, { event });
            },
          }),
        },
      ]
    : [];
  return [...goals, ...events, ...notes];
}

function linkChoices(store: PlanStore, task: Task) {
  const { data } = store;
  const day = task.scheduledFor ?? todayKey();
  const [linkedGoals, linkedNotes] = [new Set(goalsOfTask(task)), new Set(notesOfTask(task))];
  const goals = data.goals
    .filter(({ id, status, archivedAt }) => !archivedAt && status !== 'released' && !linkedGoals.has(id))
    .sort((a, b) => compareNames(a.title, b.title))
    .map(({ id, title }) => ({ key: `goal:${id}`, label: title }));
  const events = eventsOnDate(data, day)
    .filter((event) => event.id !== task.eventId && !isEventHidden(data, event))
    .map(({ id, title, start }) => ({
      key: `event:${id}`,
      label: start ? `${clockText(start)} ${title}` : title,
    }));
  const notes = data.notes
    .filter(({ id, title, body }) => !linkedNotes.has(id) && (title.trim() || body.trim()))
    .sort((a, b) => compareKeys(b.updatedAt ?? b.createdAt, a.updatedAt ?? a.createdAt))
    .slice(0, mostNotes)
    .map((note) => ({ key: `note:${note.id}`, label: cutText(noteLabel(note, longestLabel), longestLabel) }));
  return [
    { kind: 'Goal', options: goals },
    { kind: `Event · ${relativeDay(day)}`, options: events },
    { kind: 'Note', options: notes },
  ];
}

/** Everything that a task is linked to, and the way to link more. */
export function taskLinksPanel(store: PlanStore, task: Task, reach: Reach): HTMLElement {
  const { data } = store;
  const { id } = task;
  const { redraw, leave } = reach;
  const list = recordById(data.lists, task.listId);
  const pillars = buildPillarChips(store, {
    ids: pillarIdsOf(task),
    inherited: { ids: pillarIdsOf(list), from: `From ${list?.name ?? ''}` },
    idsNow: () => pillarIdsOf(recordById(data.tasks, id)),
    open: (pillarId) => {
      leave();
      location.hash = routeText('pillar', pillarId);
    },
    onChange: (ids) => {
      store.setPillars('task', id, ids);
      redraw();
    },
  });
  const change = (key: string, on: boolean) => {
    const at = key.indexOf(':');
    const [kind, linked] = [key.slice(0, at), key.slice(at + 1)];
    if (kind === 'pillar') {
      pillars.add(linked);
      return;
    }
    if (kind !== 'event') store.setLink('task', id, { kind, id: linked } as ItemLink, on);
    else if (on) store.batch('Linked to the event', () => store.linkTaskToEvent(id, linked));
    else store.unlinkTaskFromEvent(id);
    redraw();
  };
  return editableLinkChips({
    title: 'Link to this task',
    lead: pillars.chips,
    chips: linkedChips(store, task, reach),
    kinds: [{ kind: 'Pillar', options: pillars.options }, ...linkChoices(store, task)],
    add: (key) => change(key, true),
    remove: (key) => change(key, false),
    done: redraw,
  });
}
