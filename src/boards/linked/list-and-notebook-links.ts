/*
 * Collects what a list or notebook is linked to and turns it into items for a strip on its page.
 * Each stored link gets a title, a colour, a second line and, where there is a page or popover for
 * it, a way to open it. For a list, the calendars among those items then decide which coming
 * events are added, and the notes of the list follow last. Drawing is left to `renderLinkedStrip`,
 * and adding links to the picker that `onLink` opens.
 */
import { linkedLookOf } from '#boards/list-look.ts';
import { addDays, shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { eachEventOnce, eventsOnDate, isEventVisible } from '#plan/calendar/calendar-events.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import { startText } from '#plan/calendar/event-hours.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { goalCategory, goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { nextMilestone } from '#plan/goals/milestones.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { linkTargetName, objectLinksOf } from '#plan/links/linked-objects.ts';
import type { LinkTarget } from '#plan/links/object-links.ts';
import { listsOfNote } from '#plan/links/record-links.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { openObjectLinkPicker } from '#tasks/pickers/object-link-chips.ts';
import { type LinkedItem, renderLinkedStrip } from './linked-strip.ts';

/**
 * Counted from today, which is included: 14 gives a span of 15 dates.
 */
const daysAhead = 14;
const mostEvents = 12;

/**
 * Returns undefined if no screen is registered for the page, so that the item gets no way to open
 * instead of one that leads nowhere.
 */
function openPage(page: string, query?: string): LinkedItem['open'] {
  if (!hasScreen(page)) return undefined;
  return () => {
    moveToHash(routeText(page, query));
  };
}

/** The next step of a goal: its milestone or its target date, else its category. */
function nextOfGoal(goal: Goal): string {
  // The first case that applies wins, so a milestone hides the target date even if that date is
  // sooner. A milestone "5 km" without a date gives "Next: 5 km", with no dot after it.
  const next = nextMilestone(goal);
  if (next) return `Next: ${next.title}${next.date ? ` · ${shortDayOrYear(next.date)}` : ''}`;
  if (goal.targetDate) return `By ${shortDayOrYear(goal.targetDate)}`;
  const category = goalCategory(goal);
  return category ? goalCategoryLabels[category] : '';
}

/** The colour of a linked record, if it has one. */
function colourOf(plan: PlanDocument, { kind, id }: LinkTarget): string | undefined {
  if (kind === 'pillar') return pillarColor(plan, pillarById(plan, id));
  // Kinds other than pillar and calendar are looked up among the lists. A goal or notebook
  // therefore gets no colour, unless a list had the same id. Hue 0 is a real colour, which is why
  // the next line compares with undefined.
  const hue = kind === 'calendar' ? sourceById(plan, id)?.hue : recordById(plan.lists, id)?.hue;
  return hue === undefined ? undefined : hueColor(hue);
}

function openLinked(store: PlanStore, { kind, id }: LinkTarget): LinkedItem['open'] {
  if (kind === 'goal') return (element) => openScreen('openGoalPopover', store, id, element);
  if (kind === 'calendar') return openPage('calendar');
  // False for another kind, and undefined for a notebook that isn't found. Both fall through to
  // the page that is named after the kind, so a list opens `list` with its id as the query.
  const notebook = kind === 'notebook' && recordById(store.data.notepads, id);
  return notebook ? openPage(...notebookRoute(notebook)) : openPage(kind, id);
}

/** The pillars, goals, lists, notebooks and calendars that a record is linked to. */
function linkedRecords(store: PlanStore, target: LinkTarget): LinkedItem[] {
  // A link whose target has no name gives an empty array, which `flatMap` drops from the strip.
  return objectLinksOf(store.data, target).flatMap((linked) => {
    const title = linkTargetName(store.data, linked);
    const goal = linked.kind === 'goal' && recordById(store.data.goals, linked.id);
    return title === undefined
      ? []
      : {
          ...linked,
          title,
          sub: goal ? nextOfGoal(goal) : '',
          colour: colourOf(store.data, linked),
          open: openLinked(store, linked),
        };
  });
}

/** The coming events of the calendars that a list is linked to, and those that belong to the list itself. */
function comingEvents(store: PlanStore, listId: string, calendars: ReadonlySet<string>): CalendarEvent[] {
  const today = todayKey();
  const isOfList = ({ sourceId, boardId }: CalendarEvent) => boardId === listId || calendars.has(sourceId);
  // The days run from 0 to 14. An event that `eventsOnDate` gives for several of them would be
  // repeated, hence `eachEventOnce` at the end.
  const events = Array.from({ length: daysAhead + 1 }, (_, days) => addDays(today, days))
    .flatMap((day) => eventsOnDate(store.data, day))
    .filter((event) => isOfList(event) && isEventVisible(store.data, event));
  return eachEventOnce(events);
}

function eventItem(store: PlanStore, event: CalendarEvent): LinkedItem {
  // An event takes the colour of its calendar. An empty start text is filtered out, so the date
  // isn't followed by a loose dot.
  const { id, title, date, sourceId } = event;
  return {
    kind: 'event',
    id,
    title: title.trim() || '(no title)',
    sub: [shortDayOrYear(date), startText(event)].filter(Boolean).join(' · '),
    colour: colourOf(store.data, { kind: 'calendar', id: sourceId }),
    open: (el) => openScreen('openEventPopover', store, event, { el }),
  };
}

function noteItem(store: PlanStore, note: Note): LinkedItem {
  // The first line that isn't blank, trimmed: a body of "\n  \n Milk" gives "Milk". It is shown
  // only under a note that has a title.
  const firstLine =
    note.body
      .split('\n')
      .find((line) => line.trim())
      ?.trim() ?? '';
  return {
    kind: 'note',
    id: note.id,
    title: noteLabel(note),
    sub: note.title.trim() ? firstLine : '',
    open: () => openScreen('openNote', store, note.id),
  };
}

/** What a list is linked to, and the coming events of its calendars. Undefined if the person has hidden it. */
export function renderListLinkedStrip(store: PlanStore, listId: string): HTMLElement | undefined {
  const look = linkedLookOf(store, listId);
  // An unknown list gives no strip either, just like a hidden one.
  if (look === 'hidden' || !recordById(store.data.lists, listId)) return undefined;
  const target: LinkTarget = { kind: 'list', id: listId };
  const records = linkedRecords(store, target);
  // Taken from the items and not from the stored links, so a calendar that was dropped for having
  // no name brings no events.
  const calendars = new Set(records.flatMap(({ kind, id }) => (kind === 'calendar' ? id : [])));
  // All events are gathered before the cut, so that the rest can be counted: of 15 events, 12 are
  // shown and `moreEvents` is 3. With fewer than 12 it is below zero.
  const events = comingEvents(store, listId, calendars);
  // A note can name more than one list, and shows on the strip of each list that it names.
  const notes = store.data.notes.filter((note) => listsOfNote(note).includes(listId));
  return renderLinkedStrip(store, {
    ownerId: listId,
    look,
    items: [
      ...records,
      ...events.slice(0, mostEvents).map((event) => eventItem(store, event)),
      ...notes.map((note) => noteItem(store, note)),
    ],
    moreEvents: events.length - mostEvents,
    title: 'Link a pillar, goal, calendar or notebook to this list',
    onLink: () => openObjectLinkPicker(store, target, 'Link to this list'),
  });
}

/** What a notebook is linked to. */
export function renderNotebookLinkedStrip(store: PlanStore, notebookId: string): HTMLElement {
  // Unlike a list, a notebook has no stored look and no events, so its strip is drawn small and
  // the result is never undefined.
  const target: LinkTarget = { kind: 'notebook', id: notebookId };
  return renderLinkedStrip(store, {
    ownerId: notebookId,
    look: 'small',
    items: linkedRecords(store, target),
    title: 'Link a pillar, goal, list or calendar to this notebook',
    onLink: () => openObjectLinkPicker(store, target, 'Link to this notebook'),
  });
}
