import { emptyPlan, noCalendars, withAllCollections } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { linkIdsOf, pillarIdsOf } from '#plan/links/record-links.ts';
import { secludedListIds, secludedNotebookIds } from '#plan/lists/lists-on-pages.ts';
import type { AssistantArea } from './assistant-access.ts';

/**
 * What the Assistant and other AI apps may know of a plan, given the areas that they may read. For them, there are no
 * secluded lists and notebooks, no private items, and nothing that belongs to one of these.
 */
export function planForAi(plan: PlanDocument, mayRead: (area: AssistantArea) => boolean): PlanDocument {
  const { settings, calendar } = plan;
  const apart = new Set([
    ...secludedListIds(plan),
    ...secludedNotebookIds(plan),
    ...(settings.coach?.privateRefs ?? []).map(({ id }) => id),
  ]);
  /** The records that are not apart. One that belongs to something apart is so itself, and so is what belongs to it. */
  const known = <Item extends { id: string }>(
    area: AssistantArea,
    records: readonly Item[],
    homesOf: (record: Item) => readonly (string | null | undefined)[],
  ): Item[] => {
    const left = records.filter((record) => {
      const isApart = [record.id, ...homesOf(record)].some((id) => id && apart.has(id));
      if (isApart) apart.add(record.id);
      return !isApart;
    });
    return mayRead(area) ? left : [];
  };
  return {
    // Everything else, such as the trash, may tell of the same things.
    ...withAllCollections(emptyPlan()),
    // For reading the rest as the person does, such as on their clock. They are not for telling.
    settings,
    // Each kind comes after those to which it can belong.
    pillars: known('pillars', plan.pillars, () => []),
    goals: known('goals', plan.goals, ({ pillarId }) => [pillarId]),
    lists: known('tasks', plan.lists, (list) => [list.goalId, list.servesGoalId, ...pillarIdsOf(list)]),
    notepads: known('notes', plan.notepads, pillarIdsOf),
    calendar: {
      ...noCalendars(),
      sources: known('events', calendar.sources, ({ pillarId }) => [pillarId]),
    },
    events: known('events', plan.events, (event) => [event.sourceId, event.boardId, ...pillarIdsOf(event)]),
    tasks: known('tasks', plan.tasks, (task) => [
      ...[task.listId, task.goalId, task.eventId],
      ...pillarIdsOf(task),
    ]),
    habits: known('habits', plan.habits, (habit) => [habit.listId, habit.goalId, ...pillarIdsOf(habit)]),
    notes: known('notes', plan.notes, (note) => [
      ...[note.notebookId, note.attachedToId],
      ...linkIdsOf(note, 'list'),
      ...pillarIdsOf(note),
    ]),
  };
}
