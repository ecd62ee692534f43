import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { nowStamp } from '#foundation/dates.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { iconPaths } from '#foundation/ui/icons.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { quickTimeClocks, shortClock } from '#plan/tasks/day-times.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import {
  applyReminderChoice,
  isPutOff,
  isReminderChoice,
  type RuledReminder,
  reminderButtonChoices,
  reminderLabel,
} from '#plan/tasks/task-reminders.ts';
import { usualDay } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { pickLabel, type TriButton, triButtons } from '#tasks/tri-buttons.ts';
import { dayTimeLabel, nearDays } from './date-choices.ts';
import { openDatePicker } from './date-picker.ts';
import { type PickedReminder, reminderPanel } from './reminder-panel.ts';
import { openRepeatPicker, type RepeatBinding, repeatIconPath } from './repeat-picker.ts';
import { ringLine } from './ring-line.ts';
import { openTimePicker } from './time-picker.ts';

/**
 * Buttons for today, tomorrow or any other day. Pressing the chosen one removes day and time. `onPick` gets no time if
 * the present one stays.
 */
export function dayTriButtons(
  day: DayKey | null | undefined,
  time: ClockTime | null | undefined,
  onPick: (day: DayKey | null, time?: ClockTime | null) => void,
  { late, find }: { late?: boolean; find?: (() => void) | undefined } = {},
): HTMLElement {
  const clear = () => onPick(null, null);
  const near = nearDays.map(({ label, valueNow }): TriButton => {
    const on = valueNow() === day;
    const run = () => (valueNow() === day ? clear() : onPick(valueNow()));
    return { label, on, run, ...(on && { title: 'No date' }) };
  });
  const isFar = Boolean(day) && !near.some(({ on }) => on);
  return triButtons('Day', [
    ...near,
    {
      label: day && isFar ? dayTimeLabel(day) : pickLabel,
      on: isFar,
      late,
      ico: iconPaths.today,
      title: isFar ? 'Change the day' : 'Pick a day',
      opens: true,
      run: (button) =>
        openDatePicker(button, { date: day, time }, onPick, { find, clear: day ? clear : undefined }),
    },
  ]);
}

/** Buttons for the person's two usual times, or any other. Pressing the chosen one removes the time. */
export function timeChoiceBar(
  settings: Pick<PlanSettings, 'dayTimes' | 'quickTimes'>,
  time: ClockTime | null | undefined,
  onPick: (time: ClockTime | null) => void,
  clearTitle = 'No time',
): HTMLElement {
  const quick = quickTimeClocks(settings);
  const isOther = Boolean(time) && !quick.includes(time ?? '');
  return triButtons('Time', [
    ...quick.map(
      (clock): TriButton =>
        clock === time
          ? { label: shortClock(clock), on: true, title: clearTitle, run: () => onPick(null) }
          : { label: shortClock(clock), run: () => onPick(clock) },
    ),
    {
      label: isOther ? shortClock(time) : pickLabel,
      on: isOther,
      ico: iconPaths.clock,
      title: 'Pick a time',
      opens: true,
      run: (button) => openTimePicker(button, time, onPick),
    },
  ]);
}

/** The fields of a task that its reminder depends on. */
export type RemindedTask = Pick<Task, 'scheduledFor' | 'scheduledStart' | 'remindAt' | 'remindRule'> & {
  repeats?: boolean;
};

const noReminder: RuledReminder = { remindAt: null, remindRule: null };

/** Buttons for the two reminders that suit a task, or any other. Pressing the chosen one removes the reminder. */
export function reminderTriButtons(
  store: PlanStore,
  task: RemindedTask,
  onPick: (reminder: PickedReminder) => void,
): HTMLElement {
  const choices = task.scheduledFor ? reminderButtonChoices(task, store.data.settings) : [];
  const now = nowStamp();
  // One that was put off shows the time at which it reminds now.
  const shown = isPutOff(task) ? { ...task, remindRule: null } : task;
  const buttons = choices.map((choice): TriButton => {
    if (isReminderChoice(shown, choice)) {
      return { label: choice.label, on: true, title: 'No reminder', run: () => onPick(noReminder) };
    }
    const reminder = applyReminderChoice(task, choice);
    // Of a task that comes back, it reminds the next time.
    const isPast = !task.repeats && reminder.remindAt !== null && reminder.remindAt <= now;
    return {
      label: choice.label,
      disabled: isPast,
      title: isPast ? 'Already past' : undefined,
      run: () => onPick(reminder),
    };
  });
  const isOther = Boolean(task.remindAt) && !choices.some((choice) => isReminderChoice(shown, choice));
  const openPanel = (button: HTMLButtonElement) =>
    openFieldPopover(
      button,
      (close) => [
        reminderPanel(
          task,
          { remindAt: task.remindAt ?? null, remindRule: task.remindRule ?? null },
          (picked) => {
            close();
            onPick(picked);
          },
        ),
        // Otherwise the line is already below the buttons.
        !task.remindAt &&
          !task.scheduledStart &&
          followedDiv('', () => [ringLine(store, { kind: 'task' })].filter((line) => line !== undefined)),
      ],
      'Remind me',
    );
  return triButtons('Reminder', [
    buttons[0],
    buttons[1],
    {
      label: isOther ? reminderLabel(shown) : pickLabel,
      on: isOther,
      ico: iconPaths.bell,
      title: 'Remind me',
      opens: true,
      run: openPanel,
    },
  ]);
}

/** Buttons that show a repeat rule, open its editor and remove it. */
export function repeatTriButton(binding: RepeatBinding, day: DayKey | null): HTMLElement {
  const { value, task } = binding;
  const usual = usualDay({ ...task, scheduledFor: day, repeat: value });
  const bar = triButtons('Repeat', [
    {
      label: value ? describeRepeatRule(value, usual) : 'Does not repeat',
      on: Boolean(value),
      wide: true,
      ico: repeatIconPath,
      title: value ? 'Change how it repeats' : 'Repeat',
      opens: true,
      run: (button) => openRepeatPicker(button, binding, day),
    },
  ]);
  if (!value) return bar;
  const stop = makeButton('icon-btn', () => binding.set(null), '×');
  stop.title = 'Stop repeating';
  stop.ariaLabel = 'Stop repeating';
  return makeDiv('tri-with-stop', bar, stop);
}
