import type { MinuteStamp } from '#foundation/basic-types.ts';
import { clockText, daysBetween, relativeDay, shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { hueColor, hueNumber } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { impactChip } from '#foundation/ui/impact-cube.ts';
import { closeRowMenu, openRowMenu } from '#foundation/ui/row-menu.ts';
import { eventOfTask } from '#plan/calendar/event-tasks.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, pillarsOfTask } from '#plan/goals/pillars.ts';
import { stagesOn } from '#plan/settings/test-features.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import { describeRepeatRule, repeatBadge } from '#plan/tasks/repeat-words.ts';
import { isGhosting, isLateTask, taskServes, taskStage } from '#plan/tasks/task-queries.ts';
import { usualDay } from '#plan/tasks/task-series.ts';
import { moveToListWithUndo } from '#shell/move-to-list.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeDeadline } from '#tasks/change-task.ts';
import { applyDateChoice, currentDateChoice, dateChoices } from '#tasks/pickers/date-choices.ts';
import { openListPicker } from '#tasks/pickers/list-picker.ts';
import { settledField } from '#tasks/settled-field.ts';
import { taskParts } from '#tasks/task-parts.ts';

/** Which chips are shown in the line of a task. */
export interface ChipOptions {
  /** Whether the task's list is shown. It is unless this is false. */
  showWhere?: boolean | undefined;
  showWhen?: boolean | undefined;
  /** The day of the page, which isn't repeated. */
  pageDay?: string | undefined;
  /** Whether a chip shows what the task serves. */
  showKind?: boolean | undefined;
  /** The day when the task was created, if it should be shown. */
  madeOn?: string | undefined;
}

interface ChipView extends ChipOptions {
  store: PlanStore;
  task: Task;
}

function pressChip(className: string, title: string, run: (chip: HTMLElement) => void, ...face: Child[]) {
  const chip = buildElement(
    'button',
    {
      class: `chip ${className}`.trim(),
      type: 'button',
      title,
      onClick: (event) => {
        event.stopPropagation();
        run(chip);
      },
    },
    face,
  );
  return chip;
}

function dot(color: string, name: string): HTMLSpanElement {
  return buildElement('span', {
    class: 'pillar-dot',
    role: 'img',
    'aria-label': name,
    style: { '--dot': color },
  });
}

function whereChip({ store, task }: ChipView): HTMLElement {
  const { data } = store;
  const goal = recordById(data.goals, task.goalId);
  const list = recordById(data.lists, task.listId);
  const hasListHue = !task.goalId && list && typeof list.hue === 'number';
  const dots = hasListHue
    ? dot(hueColor(list.hue as number), list.name)
    : pillarsOfTask(data, task).map((id) => {
        const pillar = pillarById(data, id);
        return pillar && dot(pillarColor(data, pillar), pillar.name);
      });
  const text = goal ? `→ ${goal.title}` : (list?.name ?? 'No list');
  const className = goal || list ? 'm-where' : 'm-where is-none';
  return pressChip(
    className,
    'Move it',
    (chip) =>
      openListPicker(chip, store, goal ? null : task.listId, (listId) => {
        moveToListWithUndo(store, task.id, listId);
      }),
    dots,
    makeSpan('chip-t', text),
  );
}

function dayChip({ store, task }: ChipView): HTMLElement {
  const day = task.scheduledFor;
  const openMenu = (chip: HTMLElement) => {
    const current = currentDateChoice(task);
    const choose = (choice: string, picked?: string | null) => {
      applyDateChoice(store, task.id, choice, picked);
    };
    openRowMenu({
      anchor: chip,
      head: 'When',
      items: dateChoices
        .filter(({ id }) => id !== 'date')
        .map(({ id, label }) => ({ label, on: id === current, run: () => choose(id) })),
      foot: buildElement(
        'label',
        { class: 'task-menu-date' },
        'Pick a date',
        settledField('date', day, 'Pick a date', (picked) => {
          closeRowMenu();
          choose('date', picked);
        }),
      ),
    });
  };
  if (!day) return pressChip('m-when is-none', 'Give it a day', openMenu, '+ day');
  const late = isLateTask(task);
  const chip = pressChip(
    late ? 'm-when is-late' : 'm-when',
    `${day} — press to move it`,
    openMenu,
    relativeDay(day),
  );
  chip.ariaDescription = `${late ? 'Overdue, ' : ''}${shortDayOrYear(day)}`;
  return chip;
}

function deadlineTitle(deadline: string, plannedFor: string | null): string {
  const due = `Due ${deadline}`;
  if (plannedFor && plannedFor > deadline) {
    return `${due}, but it is on ${plannedFor} — a day later than it is due.`;
  }
  const left = daysBetween(todayKey(), deadline);
  if (left === 0) return `${due} — today.`;
  if (left < 0) return `${due} — ${plural(-left, 'day')} ago.`;
  return `${due} — in ${plural(left, 'day')}. Press to change it.`;
}

function deadlineChip({ store, task }: ChipView, deadline: string): HTMLElement {
  const { scheduledFor } = task;
  const isTight = deadline <= todayKey() || (scheduledFor !== null && scheduledFor > deadline);
  const set = (day: string | null) => {
    changeDeadline(store, task.id, day);
  };
  return pressChip(
    isTight ? 'm-due is-tight' : 'm-due',
    deadlineTitle(deadline, scheduledFor),
    (chip) =>
      openRowMenu({
        anchor: chip,
        head: 'Deadline',
        items: [{ label: 'No deadline', hint: 'the day it is on is unaffected', run: () => set(null) }],
        foot: settledField('date', deadline, 'Deadline date', (day) => {
          closeRowMenu();
          set(day);
        }),
      }),
    `due ${relativeDay(deadline)}`,
  );
}

/** A chip for a notification at a certain time. */
export function bellChip(symbol: string, at: MinuteStamp, label: string): HTMLSpanElement {
  const [day = '', time = ''] = [at.slice(0, 10), at.slice(11, 16)];
  const clock = clockText(time);
  return buildElement(
    'span',
    { class: 'chip m-extra', title: `${label}: ${relativeDay(day)} at ${clock}` },
    makeSpan('bell-sign', symbol),
    ` ${clock}`,
  );
}

/** A chip that says for whom a task waits, or for how long there has been no reply. */
export function waitingChip(task: Task): HTMLSpanElement | null {
  if (task.kind !== 'waiting') return null;
  if (isGhosting(task) && task.waiting) {
    return makeSpan('chip kind-waiting is-ghosted', `no reply · ${daysBetween(task.waiting.since)}d`);
  }
  const person = task.waiting?.person.trim();
  return makeSpan('chip kind-waiting', person ? `waiting on ${person}` : 'waiting');
}

function eventChip({ store, task }: ChipView): HTMLElement {
  const title = eventOfTask(store.data, task)?.title;
  return buildElement(
    'span',
    {
      class: 'chip event',
      title: title === undefined ? 'Linked to an event not on this calendar' : `Linked to ${title}`,
    },
    buildIcon(iconPaths.today, 11),
    makeSpan('chip-t', title ?? 'event'),
  );
}

function stageChip({ store, task }: ChipView): HTMLElement | null {
  const stage = stagesOn(store.data) ? taskStage(store.data, task) : null;
  if (!stage || stage.means === 'done') return null;
  const style = { '--stage-hue': hueNumber(stage.hue) };
  return buildElement('span', { class: 'chip stage-chip', style }, stage.label);
}

const servesClasses = { advancing: 'adv', upkeep: 'upk', unsorted: 'uns' };

function servesChip({ store, task }: ChipView): HTMLElement {
  const serves = taskServes(store.data, task);
  return makeSpan(`chip ${servesClasses[serves]}`, serves);
}

/** The line below the title of a task: where it is, when it is, and its further details. */
export function taskChips(store: PlanStore, task: Task, options: ChipOptions = {}): HTMLDivElement {
  const view: ChipView = { ...options, store, task };
  const { data } = store;
  const { showWhere = true, showWhen, pageDay, showKind, madeOn } = options;
  const { scheduledFor: day, scheduledStart: start, deadline, repeat, remindAt, followUpAt } = task;
  const impact = impactOf(task);
  const isDayOfPage = pageDay !== undefined && pageDay === day;
  return makeDiv(
    'meta',
    showWhere && whereChip(view),
    start && makeSpan('chip m-time', clockText(start)),
    showWhen && !isDayOfPage && dayChip(view),
    task.eventId && eventChip(view),
    data.settings.taskDeadlines === true && deadline && deadlineChip(view, deadline),
    repeat &&
      buildElement(
        'span',
        { class: 'chip m-extra m-repeat', title: describeRepeatRule(repeat, usualDay(task)) },
        repeatBadge(repeat),
      ),
    remindAt && bellChip('🔔', remindAt, 'Reminder'),
    followUpAt && bellChip('✦', followUpAt, 'Assistant follows up'),
    waitingChip(task),
    stageChip(view),
    impactEnabled(data) && impact !== 'low' && impactChip(impact),
    task.assignee && taskParts.assigneeChip?.(store, task),
    showKind && servesChip(view),
    madeOn && makeSpan('chip age', `added ${relativeDay(madeOn)}`),
  );
}
