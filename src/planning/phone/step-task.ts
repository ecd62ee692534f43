import './step-task.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { shortDayWord } from '#plan/planning/day-words.ts';
import { decideWithUndo, type QuickDecision } from '#planning/decisions/decide.ts';
import { openDateField, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { doneTick } from '#planning/decisions/done-tick.ts';
import { type OtherDay, otherDaysThan } from '#planning/decisions/other-days.ts';
import { changePlanningSteps, planningSteps } from '#planning/planner-state.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';

const closeWhenMenu = () => changePlanningSteps({ whenFor: undefined });

/** The menu with other days for a task. */
function renderWhenMenu(store: PlanStore, { id }: Task, day: DayKey): HTMLElement {
  const decide = (decision: QuickDecision, date?: DayKey) =>
    decideWithUndo(store, id, decision, { date, after: closeWhenMenu });
  const chip = ({ id: choice, label, decision, date }: OtherDay) => {
    const pickDate = () => openDateField(button, (picked) => decide('date', picked));
    const button = makeButton('mini-btn', choice === 'date' ? pickDate : () => decide(decision, date), label);
    return button;
  };
  const label = 'When instead?';
  return buildElement(
    'div',
    { class: 'step-task-when wrap-row', role: 'group', 'aria-label': label },
    makeSpan('step-task-when-label', label),
    otherDaysThan(day).map(chip),
  );
}

interface TaskRowOptions {
  className?: string;
  why?: string | undefined;
  /** Returns the buttons after the title. It is given the button that opens the menu with other days. */
  acts: (more: HTMLElement) => Child;
}

/** The row of a task: its tick, its title and details. The menu with other days opens below it. */
function taskRow(
  store: PlanStore,
  task: Task,
  day: DayKey,
  { className = '', why, acts }: TaskRowOptions,
): HTMLElement {
  const { id, title } = task;
  const isMenuOpen = computed(() => planningSteps.value.whenFor === id);
  const facts = [taskPlaceLabel(store, task), clockText(task.scheduledStart)].filter(Boolean);
  const more = buildElement(
    'button',
    {
      class: isMenuOpen ? 'icon-btn on' : 'icon-btn',
      type: 'button',
      'aria-label': 'When instead?',
      'aria-expanded': String(isMenuOpen),
      onClick: () => {
        changePlanningSteps({ whenFor: isMenuOpen ? undefined : id });
      },
    },
    '⋯',
  );
  const row = makeDiv(
    `step-task ${className}`.trim(),
    makeDiv(
      'step-task-row',
      doneTick(store, task),
      makeDiv(
        'step-task-text',
        makeButton('step-task-title', () => openScreen('openTaskWindow', store, id), title),
        why && makeSpan('step-task-why', why),
        facts.length > 0 && makeSpan('step-task-facts', facts.join(' · ')),
      ),
      acts(more),
    ),
    isMenuOpen && renderWhenMenu(store, task, day),
  );
  row.dataset.record = `task:${id}`;
  return row;
}

/** A task that could be planned for the day. With `mayWait`, it can be put aside for now. */
export const renderSourceRow = memo(
  (_store, { id }) => id,
  (
    store: PlanStore,
    task: Task,
    day: DayKey,
    { why, mayWait }: { why?: string; mayWait?: boolean },
  ): HTMLElement => {
    const { id } = task;
    const add = () => decideWithUndo(store, id, 'date', { date: day, after: closeWhenMenu });
    const putAside = () => changePlanningSteps({ notNow: new Set([...planningSteps.value.notNow, id]) });
    const notNow = makeButton('icon-btn', putAside, '✕');
    notNow.ariaLabel = 'Not now';
    return taskRow(store, task, day, {
      why,
      acts: (more) => [
        makeButton('mini-btn step-task-add', add, `+ ${shortDayWord(day)}`),
        more,
        mayWait && notNow,
      ],
    });
  },
);

/** A task that is planned for the day. */
export const renderPlannedRow = memo(
  (_store, { id }) => `planned ${id}`,
  (store: PlanStore, task: Task, day: DayKey): HTMLElement => {
    const { id, starred = false } = task;
    return taskRow(store, task, day, {
      className: starred ? 'is-pinned' : '',
      acts: (more) => [more, priorityPinButton(store, 'task', id, starred)],
    });
  },
);
