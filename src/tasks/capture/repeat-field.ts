import type { DayKey } from '#foundation/basic-types.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { openRepeatPicker, type RepeatBinding } from '#tasks/pickers/repeat-picker.ts';
import { repeatTriButton } from '#tasks/schedule-buttons.ts';
import { adder, fieldRow } from './field-row.ts';

/** How a new task or event repeats, as its fields change it. */
export interface NewRepeatField {
  rule: RepeatRule | null;
  day: DayKey | null;
  set: (rule: RepeatRule | null) => void;
  move: (day: DayKey, rule: RepeatRule) => void;
}

const bindingOf = ({ rule, set, move }: NewRepeatField): RepeatBinding => ({ value: rule, set, move });

/** The row that shows how something repeats, if it does. */
export function repeatRow(field: NewRepeatField): HTMLElement | null {
  return field.rule && fieldRow('Repeat', repeatTriButton(bindingOf(field), field.day));
}

/** The button that lets something repeat, if it does not yet. */
export function repeatAdder(field: NewRepeatField): HTMLElement | null {
  if (field.rule) return null;
  const button = adder('Repeat', () => openRepeatPicker(button, bindingOf(field), field.day));
  button.ariaHasPopup = 'dialog';
  return button;
}
