import type { DayKey } from '#foundation/basic-types.ts';
import { hueTone } from '#foundation/hue-colours.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { describeBeltDate } from '#plan/planning/belt/belt-days.ts';
import { beltDaysUntil, tasksWithDeadline } from '#plan/planning/belt/belt-tasks.ts';
import { plannerCard } from '#planning/planner-card.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { taskHue } from './belt-scene.ts';
import { beltState } from './belt-state.ts';

/** The open tasks with a deadline, the earliest first. Hovering one highlights its block on the belt. */
export function renderDeadlines(
  store: PlanStore,
  today: DayKey,
  select: (taskId: string) => void,
): HTMLElement {
  const plan = store.data;
  const due = tasksWithDeadline(plan);
  const rows = due.map((task) => {
    const { deadline } = task;
    const days = beltDaysUntil(deadline, today);
    const isLate = deadline < today;
    const when = isLate ? 'overdue' : describeBeltDate('due', days, today).slice('Due '.length);
    const mark = (id: string | undefined) => () => beltState.stage?.markTask(id);
    return buildElement(
      'button',
      {
        class: 'pb-arr',
        type: 'button',
        title: task.reviewOff ? 'Someday' : undefined,
        dataset: { record: `deadline:${task.id}` },
        onClick: () => select(task.id),
        onPointerEnter: mark(task.id),
        onPointerLeave: mark(undefined),
        onFocus: mark(task.id),
        onBlur: mark(undefined),
      },
      buildElement('span', { class: 'pb-dot', style: { '--dot': hueTone(taskHue(plan, task), '62% 50%') } }),
      makeSpan('pb-arr-t one-line', task.title),
      makeSpan(isLate ? 'pb-arr-w is-late' : 'pb-arr-w', when),
    );
  });
  const card = plannerCard(
    'pb-deadlines',
    `Deadlines · ${due.length}`,
    null,
    due.length ? buildElement('div', { class: 'pb-dl-list' }, rows) : emptyText('Nothing has a deadline.'),
  );
  card.addEventListener('pointerenter', () => beltState.stage?.showDeadlines(true));
  card.addEventListener('pointerleave', () => beltState.stage?.showDeadlines(false));
  return card;
}
