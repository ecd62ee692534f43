import './reminder-panel.css';
import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, clockText, nowStamp, shiftStamp, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeGroup,
  makeSpan,
} from '#foundation/ui/element.ts';
import type { ReminderRule, Task } from '#plan/document/task-types.ts';
import { dayTimeOf } from '#plan/tasks/day-times.ts';
import {
  applyReminderChoice,
  defaultReminderClock,
  isPutOff,
  isReminderChoice,
  laterTodayChoices,
  type RuledReminder,
  reminderAtForRule,
  reminderLabel,
  reminderRuleChoices,
} from '#plan/tasks/task-reminders.ts';
import { keptField } from '#tasks/settled-field.ts';
import { dayTimeLabel } from './date-choices.ts';
import { openDatePicker } from './date-picker.ts';

const clockOfStamp = (stamp: MinuteStamp): ClockTime => stamp.slice(11, 16);
const dayOfStamp = (stamp: MinuteStamp) => stamp.slice(0, 10);

function timeField(
  label: string,
  value: ClockTime | undefined,
  onPick: (time: ClockTime) => void,
): HTMLInputElement {
  const field = keptField('time', value, label, onPick);
  if (value) field.classList.add('on');
  return field;
}

function chip(label: string, isOn: boolean, run: () => void): HTMLButtonElement {
  const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', run, label);
  button.ariaPressed = String(isOn);
  return button;
}

/** A choice in a list of reminders. */
export interface ReminderOption {
  label: string;
  detail?: string;
  isOn: boolean;
  isPast?: boolean;
  run: () => void;
}

/** A button for one of several reminders. */
export function reminderOption(option: ReminderOption): HTMLButtonElement {
  const { label, detail, isOn, isPast, run } = option;
  return buildElement(
    'button',
    {
      class: isOn ? 'remind-rule on' : 'remind-rule',
      type: 'button',
      role: 'radio',
      'aria-checked': String(isOn),
      disabled: isPast,
      title: isPast && 'Already past',
      onClick: run,
    },
    makeSpan('remind-rule-name', label),
    detail && makeSpan('remind-rule-detail', detail),
  );
}

/** A reminder that was picked. Without a time, it reminds when it would have anyway, also if it was put off. */
export type PickedReminder = Pick<RuledReminder, 'remindRule'> & Partial<RuledReminder>;

/** The task and reminder that a panel shows, and the function that changes the reminder. */
interface Panel {
  task: Pick<Task, 'scheduledFor' | 'scheduledStart'> & { repeats?: boolean };
  current: RuledReminder;
  /** The exact time at which the task reminds. If it has a rule as well, that is for its next ones. */
  exact: MinuteStamp | null;
  onPick: (reminder: PickedReminder) => void;
}

/** Quick choices for tasks that are today or have no day. */
function soonChoices(): { label: string; remindAt: MinuteStamp }[] {
  const morning = dayTimeOf('morning');
  return [
    ...laterTodayChoices(),
    { label: `Tomorrow ${clockText(morning)}`, remindAt: `${addDays(todayKey(), 1)}T${morning}` },
  ];
}

function soonSection({ exact, onPick }: Panel): HTMLElement {
  const today = todayKey();
  const choices = soonChoices();
  const isOther = exact?.startsWith(today) && !choices.some((choice) => choice.remindAt === exact);
  const pick = (minute: MinuteStamp) => onPick({ remindAt: minute, remindRule: null });
  const custom = timeField('Custom time today', isOther ? clockOfStamp(exact ?? '') : undefined, (time) =>
    pick(`${today}T${time}`),
  );
  custom.title = 'Custom time';
  return makeDiv(
    'remind-section',
    makeDiv('remind-heading', 'Later today'),
    makeGroup(
      'remind-chips',
      'Later today',
      choices.map(({ label, remindAt: minute }) => chip(label, minute === exact, () => pick(minute))),
    ),
    buildElement('label', { class: 'remind-field' }, 'Custom time', custom),
  );
}

function ruleOptions({ task, current, onPick }: Panel, day: DayKey): Child[] {
  const { remindRule: rule } = current;
  const { scheduledStart: start } = task;
  const now = nowStamp();
  const clock = rule && rule.at !== 'start' ? rule.at : defaultReminderClock;
  const before = (rule?.at === 'start' && rule.minutesBefore) || 0;

  return reminderRuleChoices.map(({ id, label, daysBefore }) => {
    const isAtStart = id === 'start';
    if (isAtStart && !start) return null;
    const choice = { rule: { daysBefore, at: isAtStart ? 'start' : clock } };
    const isOn = isReminderChoice(current, choice);
    const reminder = applyReminderChoice({ ...task, ...current }, choice);
    // Of a task that comes back, it reminds the next time.
    const isPast = !isOn && !task.repeats && reminder.remindAt !== null && reminder.remindAt <= now;
    const option = reminderOption({
      label,
      detail: isAtStart ? clockText(start) : shortDayLabel(addDays(day, -daysBefore)),
      isOn,
      isPast,
      run: () => onPick(reminder),
    });
    if (!isAtStart || !before) return option;
    // A reminder some time before the start is not among the choices.
    const own = reminderOption({
      label: reminderLabel({ remindAt: null, remindRule: rule }),
      detail: clockText(clockOfStamp(shiftStamp(`${day}T${start}`, -before))),
      isOn: true,
      run: () => {},
    });
    return [option, own];
  });
}

function relativeSection(panel: Panel, day: DayKey): HTMLElement {
  const { task, current, onPick } = panel;
  const { remindRule: rule } = current;
  const clockField = (present: ReminderRule) =>
    timeField('Reminder time', present.at, (at) => {
      const next = { ...present, at };
      onPick({ remindAt: reminderAtForRule(task, next), remindRule: next });
    });
  const everyRepeat = ({ every, ...rest }: ReminderRule) =>
    buildSwitchSelect({
      label: 'Every repeat gets this reminder',
      on: every !== false,
      flip: () => onPick({ remindRule: every === false ? rest : { ...rest, every: false } }),
    });
  return makeDiv(
    'remind-section',
    makeDiv(
      'remind-heading',
      day === todayKey() ? 'Or relative to the scheduled day' : 'Relative to the scheduled day',
    ),
    buildElement(
      'div',
      { class: 'remind-rules', role: 'radiogroup', 'aria-label': 'Remind' },
      ruleOptions(panel, day),
    ),
    rule && rule.at !== 'start' && buildElement('label', { class: 'remind-field' }, 'At', clockField(rule)),
    rule && task.repeats && makeDiv('remind-field', 'Every repeat gets this reminder', everyRepeat(rule)),
  );
}

/** The panel with all kinds of reminders: later today, some time before the task, or at an exact time. */
export function reminderPanel(
  task: Panel['task'],
  current: RuledReminder,
  onPick: Panel['onPick'],
): HTMLElement {
  const { scheduledFor: day } = task;
  const { remindAt, remindRule } = current;
  const exact = !remindRule || isPutOff({ ...task, ...current }) ? remindAt : null;
  const panel: Panel = { task, current, exact, onPick };
  const isSoon = !day || day === todayKey();
  const isExact = exact && !(isSoon && soonChoices().some((choice) => choice.remindAt === exact));

  const present = remindAt
    ? { date: dayOfStamp(remindAt), time: clockOfStamp(remindAt) }
    : { date: day ?? todayKey() };
  const exactButton = makeButton(
    'remind-link',
    () =>
      openDatePicker(exactButton, present, (pickedDay, time) =>
        onPick({ remindAt: `${pickedDay}T${time ?? defaultReminderClock}`, remindRule: null }),
      ),
    isExact ? `Exact: ${dayTimeLabel(present.date, present.time)} · change` : 'Pick exact date and time',
  );
  const remove = () => onPick({ remindAt: null, remindRule: null });
  return makeDiv(
    'remind-panel',
    isSoon && soonSection(panel),
    day && relativeSection(panel, day),
    makeDiv('remind-foot', exactButton, makeButton('remind-link', remove, 'Remove reminder')),
  );
}
