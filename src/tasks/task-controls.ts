import './task-controls.css';
import './tri-buttons.css';
import type { Impact } from '#foundation/basic-types.ts';
import { durationLabel, todayKey } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { bindRadioKeys } from '#foundation/ui/focus.ts';
import { impactCube } from '#foundation/ui/impact-cube.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeDeadline, changeTask } from './change-task.ts';
import { settledField } from './settled-field.ts';

/** The choices for the duration of a task, in minutes. */
export const durationChoices: readonly number[] = [5, 10, 15, 20, 30, 45, 60, 90, 120, 180, 240];

/**
 * Buttons for choosing an impact. They update their highlight themselves, so they also work where a change causes no
 * redraw.
 */
export function impactSegments(
  current: Impact | '' | null | undefined,
  onPick: (impact: Impact) => void,
): HTMLDivElement {
  let chosen = current || undefined;
  const buttons = impactLevels.toReversed().map(({ id, label }) => {
    const button = buildElement(
      'button',
      {
        class: 'tri-b',
        type: 'button',
        role: 'radio',
        title: `${label} impact`,
        onClick: () => pick(id),
      },
      impactCube(id, 13),
      label,
    );
    return { id, button };
  });
  const show = () => {
    for (const { id, button } of buttons) {
      button.classList.toggle('on', id === chosen);
      button.ariaChecked = String(id === chosen);
    }
  };
  const pick = (id: Impact) => {
    if (id === chosen) return;
    chosen = id;
    show();
    onPick(id);
  };
  show();
  const group = makeDiv(
    'tri',
    buttons.map(({ button }) => button),
  );
  group.role = 'radiogroup';
  group.ariaLabel = 'Impact';
  bindRadioKeys(group);
  return group;
}

/** The menu for the duration of a task. If the current one is not among the choices, it is added before them. */
export function durationSelect(store: PlanStore, task: Task): HTMLSelectElement {
  const { estimateMin } = task;
  const choices = durationChoices.includes(estimateMin) ? durationChoices : [estimateMin, ...durationChoices];
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Duration',
      onChange: () => {
        changeTask(store, task.id, 'Changed the duration', { estimateMin: Number(select.value) });
      },
    },
    choices.map((minutes) => buildElement('option', { value: minutes }, durationLabel(minutes))),
  );
  select.value = String(estimateMin);
  return select;
}

/** The fields of a deadline beside each other, or the time with the button that removes them below the day. */
export function deadlineLine(day: HTMLElement, time: HTMLElement, remove: HTMLElement): HTMLElement {
  return makeDiv('deadline-field', day, makeDiv('deadline-time', time, remove));
}

/** The field for the deadline of a task, with an optional time. */
export function deadlineField(store: PlanStore, task: Task): HTMLElement {
  const { id, deadline, deadlineTime } = task;
  const set = (day: string | null) => changeDeadline(store, id, day);
  if (!deadline) {
    const add = makeButton(
      'mini-btn',
      () => {
        const place = add.closest('[role="dialog"]') ?? document;
        set(latest(store.data.tasks, task).scheduledFor ?? todayKey());
        drawNow();
        place.querySelector<HTMLElement>('.deadline-field input')?.focus();
      },
      '+ Deadline',
    );
    return add;
  }

  const time = settledField('time', deadlineTime, 'Deadline time (optional)', (clock) =>
    changeTask(store, id, 'Changed the deadline', { deadlineTime: clock }),
  );
  time.title = 'Optional — leave empty for the end of the day';
  const remove = makeButton('icon-btn', () => set(null), '×');
  remove.title = remove.ariaLabel = 'Remove the deadline';
  return deadlineLine(settledField('date', deadline, 'Deadline date', set), time, remove);
}
