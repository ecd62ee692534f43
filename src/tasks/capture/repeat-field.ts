import type { DayKey } from '#foundation/basic-types.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { openRepeatPicker, type RepeatBinding } from '#tasks/pickers/repeat-picker.ts';
import { repeatTriButton } from '#tasks/pickers/schedule-buttons.ts';
import { adder, fieldRow } from './field-row.ts';

/** The repeat rule of a new task or event, and the functions that change it. */
export interface NewRepeatField {
  rule: RepeatRule | null;
  day: DayKey | null;
  set: (rule: RepeatRule | null) => void;
  move: (day: DayKey, rule: RepeatRule) => void;
  isEvent?: boolean;
}

const bindingOf = ({ rule, day: _, ...field }: NewRepeatField): RepeatBinding => ({ value: rule, ...field });

/** The row with the repeat rule, if there is one. */
export function newRepeatRow(field: NewRepeatField): HTMLElement | null {
  return field.rule && fieldRow('Repeat', repeatTriButton(bindingOf(field), field.day));
}

/** The button that adds a repeat rule, if there is none yet. */
export function repeatAdder(field: NewRepeatField): HTMLElement | null {
  if (field.rule) return null;
  const button = adder('Repeat', () => openRepeatPicker(button, bindingOf(field), field.day));
  button.ariaHasPopup = 'dialog';
  // Once a rule is chosen, its row takes the place of the button, and the focus goes there.
  button.dataset.record = 'field:Repeat';
  return button;
}
