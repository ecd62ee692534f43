import { captureList } from '#foundation/board-reads.ts';
import { pillarHue } from '#foundation/hues.ts';
import { pillarById, resolveTaskPillar } from '#foundation/pillars.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#store/model/plan-document.ts';
import type { Task } from '#store/model/task-types.ts';

/** The pillar and the list of a task, or the Inbox when it has neither. */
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
    style: { '--dot': `hsl(${pillarHue(plan, pillar)} 62% 50%)` },
  });
}
