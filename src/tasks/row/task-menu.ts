import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, nowStamp, todayKey } from '#foundation/dates.ts';
import { latest, recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { openRowMenu } from '#foundation/ui/row-menu.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import type { Task } from '#plan/document/task-types.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyDateChoice } from '#tasks/pickers/date-choices.ts';

/** Adds a copy of a task in which nothing is done. A reminder that is still to come is copied, too. */
function duplicateTask(store: PlanStore, task: Task): void {
  const { listId, note, estimateMin, impact, tags, steps, remindAt, remindRule, remindOffset } = task;
  const { scheduledFor, scheduledStart, deadline, deadlineTime } = task;
  const { goalId, pillarId, pillarIds, links, eventId, eventOwnTime } = task;
  // What keeps the task from AI keeps the copy from it, too.
  const isPrivate = !recordById(planForAi(store.data, () => true).tasks, task.id);
  const stamp = Date.now().toString(36);
  store.addTask(task.title, {
    listId,
    note,
    estimateMin,
    impact,
    tags: tags && [...tags],
    scheduledFor,
    scheduledStart,
    deadline,
    deadlineTime,
    ...(remindAt && remindAt > nowStamp() && { remindAt, remindRule, remindOffset }),
    steps: steps?.map((step) => ({ ...step, id: `${step.id}c${stamp}`, done: false })),
    ...(isPrivate && structuredClone({ goalId, pillarId, pillarIds, links, eventId, eventOwnTime })),
    // Otherwise the copy would be taken for a duplicate that was synced twice.
    twinKept: true,
  });
}

/** The button that opens the menu with actions for the whole task. */
export function taskMoreMenu(
  store: PlanStore,
  task: Task,
  options: { openFull?: (() => void) | undefined; after?: (() => void) | undefined } = {},
): HTMLButtonElement {
  const { openFull, after } = options;
  const { id } = task;
  const now = () => latest(store.data.tasks, task);

  const run = (says: string, work: () => void) => {
    store.batch(says, work);
    undoToast(store, says);
  };
  const planFor = (day: DayKey, says: string) =>
    run(says, () => store.scheduleTask(id, day, startWhenMoved(now(), day)));

  const button = buildElement(
    'button',
    {
      class: 'icon-btn task-more',
      type: 'button',
      title: 'More',
      'aria-label': 'More options for this task',
      'aria-haspopup': 'menu',
      onPointerDown: (event) => event.stopPropagation(),
      onClick: (event) => {
        event.stopPropagation();
        const { scheduledFor, reviewOff } = now();
        const today = todayKey();
        const tomorrow = addDays(today, 1);
        openRowMenu({
          anchor: button,
          items: [
            ...(openFull ? [{ label: 'Open full view', run: openFull }] : []),
            {
              label: 'Plan for today',
              on: scheduledFor === today,
              run: () => planFor(today, 'Planned for today'),
            },
            {
              label: 'Plan for tomorrow',
              on: scheduledFor === tomorrow,
              run: () => planFor(tomorrow, 'Planned for tomorrow'),
            },
            {
              label: 'Move to Someday',
              hint: 'off the day, out of Clean up',
              on: Boolean(reviewOff),
              run: () => {
                run('Moved to Someday', () => applyDateChoice(store, id, 'someday'));
                after?.();
              },
            },
            { label: 'Duplicate', run: () => run('Duplicated', () => duplicateTask(store, now())) },
          ],
        });
      },
    },
    '⋯',
  );
  return button;
}
