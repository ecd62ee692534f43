import { hueTone } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { pillarById, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { captureList } from '#plan/lists/inbox.ts';

/** The pillar and the list of a task. If it has neither, the Inbox. */
export function taskPlaceText(plan: PlanDocument, task: Task): string {
  const names = [
    pillarById(plan, resolveTaskPillar(plan, task))?.name,
    recordById(plan.lists, task.listId)?.name,
  ].filter(Boolean);
  return names.join(' · ') || (captureList(plan)?.name ?? 'Inbox');
}

/** A dot in the colour of a task's pillar. */
export function taskPillarDot(plan: PlanDocument, task: Task): HTMLSpanElement {
  const pillar = pillarById(plan, resolveTaskPillar(plan, task));
  return buildElement('span', {
    class: 'pillar-dot',
    'aria-hidden': 'true',
    style: { '--dot': hueTone(pillarHue(plan, pillar), '62% 50%') },
  });
}
