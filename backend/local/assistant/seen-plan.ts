/*
 * Reduces a plan to what its coach settings open to the Assistant. Areas without read permission
 * become empty lists, and private items drop out of the others; the rest of the plan is carried
 * over as it is.
 */
import {
  type AssistantArea,
  anyPillarPrivate,
  assistantMay,
  isPrivateItem,
} from '#plan/assistant/assistant-access.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

interface OfPillars {
  pillarId?: string | null;
  pillarIds?: string[];
}

/** The part of a plan that its person lets the Assistant see. */
export function seenPlan(plan: PlanDocument): PlanDocument {
  const { coach } = plan.settings;
  // An item counts as belonging to its single pillar and all pillars in its list, so one private
  // pillar among them hides it. An item without pillars passes an empty list.
  const seen = <Item extends OfPillars>(area: AssistantArea, items: Item[]) =>
    assistantMay(coach, area, 'read')
      ? items.filter(
          ({ pillarId, pillarIds = [] }) =>
            !anyPillarPrivate(coach, pillarId ? [pillarId, ...pillarIds] : pillarIds),
        )
      : [];
  return {
    ...plan,
    lists: plan.lists.filter(({ id }) => !isPrivateItem(coach, 'list', id)),
    events: seen('events', plan.events),
    tasks: seen('tasks', plan.tasks).filter(({ listId }) => !isPrivateItem(coach, 'list', listId)),
    habits: seen('habits', plan.habits),
    notes: seen('notes', plan.notes).filter(
      ({ notebookId }) => !isPrivateItem(coach, 'notebook', notebookId),
    ),
    goals: seen('goals', plan.goals),
    pillars: assistantMay(coach, 'pillars', 'read')
      ? plan.pillars.filter(({ id }) => !isPrivateItem(coach, 'pillar', id))
      : [],
  };
}
