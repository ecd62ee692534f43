import './repeat-picker.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey, weekdayOf } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { fieldPopoverFoot, openFieldPopover } from '#foundation/ui/field-popover.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { followedDiv, storingShown } from '#foundation/ui/parts.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { anchorForPicker, pickerDayText, type RepeatShape, ruleDayText } from '#plan/tasks/repeat-choices.ts';
import {
  defaultRepeatRule,
  firstRepeatDayFrom,
  isRepeatDay,
  normalizeRepeatRule,
} from '#plan/tasks/repeat-rules.ts';
import { describeRepeatRule, parseRepeatRule } from '#plan/tasks/repeat-words.ts';
import { comingDays, dueDay, type Occurrence, usualDay, withRule } from '#plan/tasks/task-series.ts';
import { type RuleEditor, repeatParts, repeatPreview } from './repeat-parts.ts';

/** The repeat rule of a task or of an item that isn't created yet, and the functions that change it. */
export interface RepeatBinding {
  value: RepeatRule | null | undefined;
  /** Called with the new rule, or null to stop repeating. */
  set: (rule: RepeatRule | null) => void;
  /** The task, if it exists already: its series can have another day, and have had some. */
  task?: Pick<Task, 'movedDay' | 'seriesDone'> | undefined;
  /** Moves the item to another day and sets the rule. */
  move?: ((day: DayKey, rule: RepeatRule) => void) | undefined;
  /** Whether the item is an event. It can't be finished early or late, and begins on a day of its rule. */
  isEvent?: boolean | undefined;
}

/** The outline of an icon with two circular arrows. */
export const repeatIconPath =
  'M4 11a8 8 0 0 1 14-4.4L20 8.5M20 4v4.5h-4.5M20 13a8 8 0 0 1-14 4.4L4 15.5M4 20v-4.5h4.5';

const notUnderstood = 'Didn\'t get that. Try "every 2nd tuesday" or "every 3 weeks on mon".';

/** A field for typing a rule in plain words. It shows a message if the text isn't understood. */
function typedRule(
  day: DayKey,
  onRead: (shape: RepeatShape & Pick<RepeatRule, 'from'>) => void,
): HTMLElement {
  const field = textInput('Type a rule: every 1st sunday, every weekday…');
  field.ariaLabel = 'Type a repeat rule';
  const error = makeDiv('name-error');
  error.role = 'alert';
  const read = () => {
    const rule = field.value.trim() ? parseRepeatRule(field.value) : undefined;
    error.textContent = rule === null ? notUnderstood : '';
    if (!rule) return;
    field.value = '';
    onRead(
      rule.unit === 'week' && !rule.days ? { ...rule, days: [weekdayOf(day)] } : anchorForPicker(rule, day),
    );
  };
  field.addEventListener('change', read);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    read();
  });
  return makeDiv('', field, error);
}

/** A warning that the rule doesn't include the task's day, with buttons that solve this. Undefined if it does. */
function dayWarning(
  task: Occurrence & { repeat: RepeatRule },
  { set, move, isEvent }: RepeatBinding,
  close: () => void,
): HTMLElement | undefined {
  const { repeat: rule, scheduledFor: day } = task;
  const usual = usualDay(task);
  if (!day || !usual || isRepeatDay(rule, day) || isRepeatDay(rule, usual)) return undefined;
  const own = pickerDayText(day, true);
  const next = move && firstRepeatDayFrom(rule, dueDay({ scheduledFor: day }));
  const [following] = move && !isEvent ? comingDays(task, 1) : [];
  const keep = () => {
    close();
    set(rule);
  };
  const moveTo = (to: DayKey) => () => {
    close();
    move?.(to, rule);
  };
  return makeDiv(
    'repeat-warning',
    makeDiv('', `This ${isEvent ? 'event' : 'task'} is on ${own}, which is not ${ruleDayText(rule)}.`),
    next && makeButton('mini-btn', moveTo(next), `Move to ${pickerDayText(next, true)}`),
    following && makeButton('mini-btn', keep, `Keep ${own}, repeat from ${pickerDayText(following, true)}`),
  );
}

/**
 * Opens the editor for a repeat rule beside a control. A press outside closes it without saving, unless it is on the
 * button that saves the window around.
 */
export function openRepeatPicker(anchor: HTMLElement, binding: RepeatBinding, taskDay: DayKey | null): void {
  const before = { ...binding.task, scheduledFor: taskDay, repeat: binding.value };
  const day = taskDay ?? todayKey();
  const rule = new Signal<RepeatRule>(
    binding.value
      ? anchorForPicker(binding.value, usualDay(before) ?? day)
      : { ...defaultRepeatRule, days: [weekdayOf(day)] },
  );
  const change = (changes: Partial<RepeatRule>) => {
    rule.value = normalizeRepeatRule({ ...rule.value, ...changes });
  };
  const reshape: RuleEditor['reshape'] = (shape) => {
    const { from, until, count } = rule.value;
    rule.value = normalizeRepeatRule({ from, until, count, ...shape });
  };
  const drawParts = () => {
    const editor: RuleEditor = {
      get rule() {
        return rule.value;
      },
      day,
      isEvent: binding.isEvent === true,
      change,
      note: storingShown(change),
      reshape,
    };
    return repeatParts(editor);
  };

  const build = (close: () => void) => {
    const drawOutcome = () => {
      const task = withRule(before, rule.value);
      const preview = repeatPreview({ ...task, scheduledFor: day });
      return [preview, dayWarning(task, binding, close)].filter((child) => child !== undefined);
    };
    const finish = (result: () => RepeatRule | null) => () => {
      close();
      binding.set(result());
    };
    const remove = finish(() => null);
    const save = finish(() => rule.value);

    return makeDiv(
      'repeat-picker',
      buildElement('h2', null, 'Repeat'),
      typedRule(day, reshape),
      followedDiv('repeat-body', drawParts),
      followedDiv('repeat-body', drawOutcome),
      fieldPopoverFoot(
        { cancel: close, save },
        binding.value && makeButton('mini-btn', remove, 'Remove repeat'),
      ),
    );
  };
  const onPressBeside = (isSaving: boolean) => {
    if (isSaving) binding.set(rule.value);
  };
  openFieldPopover(anchor, build, 'Repeat', 'right', onPressBeside);
}

/** A small button that shows the repeat rule and opens its editor. */
export function repeatChip(binding: RepeatBinding, day: DayKey | null): HTMLButtonElement {
  const text = binding.value && describeRepeatRule(binding.value, day);
  const chip = makeButton(
    text ? 'mini-btn repeat-chip on' : 'mini-btn repeat-chip',
    () => openRepeatPicker(chip, binding, day),
    buildIcon(repeatIconPath, 14),
  );
  chip.title = text || 'Repeat';
  chip.ariaLabel = text ? `Repeats: ${text}. Change` : 'Repeat';
  chip.ariaHasPopup = 'dialog';
  return chip;
}
