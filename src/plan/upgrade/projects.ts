import { shortDateLabel } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { impliedLaneId, notesSlot } from '#plan/boards/lanes.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Project } from '#plan/document/goal-types.ts';
import { stableId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { moveBoardReferences } from '#plan/lists/board-references.ts';
import { shownListFields } from '#plan/lists/board-to-list.ts';

/**
 * Turns the projects without a goal into lists, because no page shows a project. Those with a goal stay a part of it,
 * and their notes and habits go to the goal.
 */
export function turnProjectsIntoLists(plan: PlanDocument): void {
  if (!plan.projects.length) return;
  const parts = new Map<string, string>();
  for (const { id, goalId } of plan.projects) {
    if (goalId && recordById(plan.goals, goalId)) parts.set(id, goalId);
  }
  giveToGoals(plan, parts);
  for (const project of plan.projects) if (!parts.has(project.id)) becomeList(plan, project);
  plan.projects = plan.projects.filter(({ id }) => parts.has(id));
}

function giveToGoals(plan: PlanDocument, goalOfProject: ReadonlyMap<string, string>): void {
  for (const note of plan.notes) {
    const goalId = note.attachedToType === 'project' && goalOfProject.get(note.attachedToId ?? '');
    if (!goalId) continue;
    const laneId = impliedLaneId(goalId, notesSlot);
    Object.assign(note, { attachedToType: 'goal', attachedToId: goalId, laneId });
  }
  for (const habit of plan.habits) {
    const goalId = goalOfProject.get(habit.projectId ?? '');
    if (!goalId) continue;
    habit.projectId = null;
    if (!habit.listId) habit.goalId ||= goalId;
  }
}

const laterStatuses: ReadonlySet<string> = new Set(['dormant', 'someday']);

/** The time at which a project ended, as far as it is known. */
const endOf = ({ archivedAt, updatedAt, createdAt }: Project) =>
  archivedAt ?? updatedAt ?? `${createdAt}T12:00:00.000Z`;

function becomeList(plan: PlanDocument, project: Project): void {
  const { id, title, status, pillarId, context, targetDate } = project;
  const own = plan.lists.filter((list) => list.projectId === id);
  const list =
    plan.lists.find((each) => each.formerProjectId === id) ??
    own.find((each) => each.isDefault) ??
    listMadeFor(plan, project);
  // Another device can bring a project back. What has become of its list meanwhile stays.
  if (list.isDefault) {
    // No screen shows the date of a list.
    const due = targetDate && `Due ${shortDateLabel(targetDate)}, ${targetDate.slice(0, 4)}`;
    const texts = { ...project, plan: [context, due].filter(Boolean).join('\n\n') };
    assignChanges(list, {
      ...shownListFields(texts, title.trim() || list.name, list),
      formerProjectId: id,
      ...(laterStatuses.has(status)
        ? { someday: true }
        : status !== 'active' && { archivedAt: endOf(project) }),
    });
  }
  for (const other of own) {
    if (other === list) continue;
    Object.assign(other, { isDefault: false, projectId: null });
    if (!pillarIdsOf(other).length) Object.assign(other, pillarFields([pillarId]));
  }
  moveBoardReferences(plan, {
    from: { kind: 'project', id },
    to: { kind: 'list', id: list.id },
    listId: list.id,
  });
}

/** The list for a project without a hidden one. It has the id that every device gives it. */
function listMadeFor(plan: PlanDocument, { id, title, createdAt, order }: Project): PlanList {
  const listId = stableId('l', id);
  const found = recordById(plan.lists, listId);
  if (found) return found;
  const list: PlanList = {
    id: listId,
    name: title.trim() || 'List',
    pillarId: null,
    goalId: null,
    projectId: id,
    isDefault: true,
    isInbox: false,
    order,
    createdAt,
  };
  plan.lists.push(list);
  return list;
}
