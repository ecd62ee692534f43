import { eventById } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { holdPlan } from '#plan/document/derived.ts';
import { emptyPlan, noCalendars, withAllCollections } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  goalsOfHabit,
  goalsOfNote,
  goalsOfTask,
  goalsServedByList,
  listsOfNote,
  pillarIdsOf,
  pillarsOfCalendar,
} from '#plan/links/record-links.ts';
import { secludedListIds, secludedNotebookIds } from '#plan/lists/lists-on-pages.ts';
import type { AssistantArea } from './assistant-access.ts';

const homesOfEvent = (event: CalendarEvent) => [event.sourceId, event.boardId, ...pillarIdsOf(event)];

/**
 * What the Assistant and other AI apps may know of a plan, given the areas that they may read. For them, there are no
 * secluded lists and notebooks, no private items, and nothing that belongs to one of these.
 */
export function planForAi(plan: PlanDocument, mayRead: (area: AssistantArea) => boolean): PlanDocument {
  const { settings, calendar } = plan;
  const privateRefs = settings.coach?.privateRefs ?? [];
  const apart = new Set([
    ...secludedListIds(plan),
    ...secludedNotebookIds(plan),
    ...privateRefs.map(({ id }) => id),
  ]);
  const isApart = (id: string | null | undefined) => Boolean(id && apart.has(id));
  /** The records that are not apart. One that belongs to something apart is so itself, and so is what belongs to it. */
  const known = <Item extends { id: string }>(
    area: AssistantArea,
    records: readonly Item[],
    homesOf: (record: Item) => readonly (string | null | undefined)[],
  ): Item[] => {
    const left = records.filter((record) => {
      if (![record.id, ...homesOf(record)].some(isApart)) return true;
      apart.add(record.id);
      return false;
    });
    return mayRead(area) ? left : [];
  };
  // Each kind comes after those to which it can belong.
  const pillars = known('pillars', plan.pillars, () => []);
  const goals = known('goals', plan.goals, ({ pillarId }) => [pillarId]);
  // AI isn't told of projects themselves.
  known('goals', plan.projects, ({ goalId, pillarId }) => [goalId, pillarId]);
  const lists = known('tasks', plan.lists, (list) => [
    ...[list.goalId, list.projectId, ...goalsServedByList(list)],
    ...pillarIdsOf(list),
  ]);
  const notepads = known('notes', plan.notepads, pillarIdsOf);
  const sources = known('events', calendar.sources, pillarsOfCalendar);
  const events = known('events', plan.events, homesOfEvent);
  const anyCalendarApart =
    privateRefs.some(({ kind }) => kind === 'calendar') || calendar.sources.some(({ id }) => isApart(id));
  // Nobody changes this copy, so that the events can be grouped once for all tasks.
  const asNow = { ...plan };
  holdPlan(asNow);
  /** An event that isn't there, such as one of a calendar that is switched off, may be of any calendar. */
  const isEventApart = (id: string | null | undefined) => {
    const event = eventById(asNow, id);
    return event ? homesOfEvent(event).some(isApart) : Boolean(id) && anyCalendarApart;
  };
  for (const { id, eventId } of plan.tasks) if (isEventApart(eventId)) apart.add(id);
  return {
    // Everything else, such as the trash, may tell of the same things.
    ...withAllCollections(emptyPlan()),
    // For reading the rest as the person does, such as on their clock. They are not for telling.
    settings,
    ...{ pillars, goals, lists, notepads, events },
    calendar: { ...noCalendars(), sources },
    tasks: known('tasks', plan.tasks, (task) => [task.listId, ...goalsOfTask(task), ...pillarIdsOf(task)]),
    habits: known('habits', plan.habits, (habit) => [
      ...[habit.listId, habit.projectId, ...goalsOfHabit(habit)],
      ...pillarIdsOf(habit),
    ]),
    notes: known('notes', plan.notes, (note) => [
      ...[note.notebookId, note.attachedToId],
      ...[...listsOfNote(note), ...goalsOfNote(note)],
      ...pillarIdsOf(note),
    ]),
  };
}
