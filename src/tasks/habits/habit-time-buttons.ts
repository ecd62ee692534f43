import type { ClockTime } from '#foundation/basic-types.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { iconPaths } from '#foundation/ui/icons.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { dayTimesOf } from '#plan/tasks/day-times.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { reminderOption } from '#tasks/pickers/reminder-panel.ts';
import { timeChoiceBar } from '#tasks/pickers/schedule-buttons.ts';
import { pickLabel, type TriButton, triButtons } from '#tasks/tri-buttons.ts';
import { changeHabit } from './change-habit.ts';

/** The choices for the reminder of a habit, in minutes before its time. */
const habitReminderOffsets: readonly { offset: number; label: string }[] = [
  { offset: 0, label: 'At time' },
  { offset: 5, label: '5 min before' },
  { offset: 10, label: '10 min before' },
  { offset: 15, label: '15 min before' },
  { offset: 30, label: '30 min before' },
  { offset: 60, label: '1 hr before' },
  { offset: 120, label: '2 hr before' },
];

const usualOffsets: readonly number[] = [0, 60];

const noReminder = { remind: false, remindOffset: null };

/** The buttons for a habit's time of day. Removing the time also removes the reminder. */
export function habitTimeTriButtons(store: PlanStore, habit: Habit, time: ClockTime | null): HTMLElement {
  const pick = (at: ClockTime | null) =>
    changeHabit(store, habit.id, 'Changed the time', { at, ...(!at && noReminder) });
  return timeChoiceBar(store.data.settings, time, pick, 'Any time that day');
}

/** The buttons for a habit's reminder. If the habit has no time, adding a reminder sets it to the person's morning. */
export function habitReminderTriButtons(store: PlanStore, habit: Habit, time: ClockTime | null): HTMLElement {
  const current = habit.remind ? (habit.remindOffset ?? 0) : undefined;
  const set = (offset: number | undefined) => {
    const on = { remind: true, remindOffset: offset || null };
    const at = time ?? dayTimesOf(store.data.settings).morning;
    changeHabit(store, habit.id, 'Changed the reminder', offset === undefined ? noReminder : { ...on, at });
  };
  const labelOf = (offset: number) =>
    habitReminderOffsets.find((each) => each.offset === offset)?.label ?? `${offset} min before`;
  const usual = usualOffsets.map(
    (offset): TriButton =>
      offset === current
        ? { label: labelOf(offset), on: true, title: 'No reminder', run: () => set(undefined) }
        : { label: labelOf(offset), run: () => set(offset) },
  );
  const isOther = current !== undefined && !usualOffsets.includes(current);
  const choose = (button: HTMLButtonElement) =>
    openFieldPopover(
      button,
      (close) => {
        const options = habitReminderOffsets.map(({ offset, label }) =>
          reminderOption({
            label,
            isOn: offset === current,
            run: () => {
              close();
              set(offset);
            },
          }),
        );
        const group = makeDiv('remind-rules', options);
        group.role = 'radiogroup';
        group.ariaLabel = 'Remind';
        return group;
      },
      'Remind me',
    );
  return triButtons('Reminder', [
    ...usual,
    {
      label: isOther ? labelOf(current) : pickLabel,
      on: isOther,
      ico: iconPaths.bell,
      title: 'Remind me',
      opens: true,
      run: choose,
    },
  ]);
}
