import type { DayKey } from '#foundation/basic-types.ts';
import {
  buildRepeatLines,
  defaultRepeatForm,
  isInLastWeek,
  type RepeatChoice,
  type RepeatForm,
  rruleSummary,
} from './repeat-lines.ts';

/** An entry of the repeat menu; "CUSTOM_NEW" opens the fields of a custom rule. */
export type RepeatMenuChoice = RepeatChoice | 'CUSTOM_NEW';

type Repeating = RepeatForm & { startDate: DayKey; allDay: boolean };

/** How an event on a day would repeat with one of the plain choices, in words. */
function wordsOf(freq: RepeatChoice, startDate: DayKey): string {
  const form = { ...defaultRepeatForm(startDate), freq, startDate, allDay: true };
  return rruleSummary(buildRepeatLines(form), startDate);
}

/** The repeat menu of an event, worded for its day. */
export function repeatMenu(form: Repeating): [choice: RepeatMenuChoice, label: string][] {
  const { freq, startDate, keptRule } = form;
  const plain = (choice: RepeatChoice): [RepeatMenuChoice, string] => [choice, wordsOf(choice, startDate)];
  const lines = freq === 'KEEP' ? keptRule : buildRepeatLines(form);
  return [
    ['', 'Does not repeat'],
    plain('DAILY'),
    plain('WEEKLY'),
    plain('MONTHLY_NTH'),
    ...(isInLastWeek(startDate) ? [plain('MONTHLY_LAST')] : []),
    ...(freq === 'MONTHLY' ? [plain('MONTHLY')] : []),
    plain('YEARLY'),
    plain('WEEKDAYS'),
    ...(freq === 'KEEP' || freq === 'CUSTOM'
      ? [[freq, rruleSummary(lines, startDate) || 'Custom'] as [RepeatMenuChoice, string]]
      : []),
    ['CUSTOM_NEW', 'Custom…'],
  ];
}

/** The ways in which a monthly rule can fall on a day. */
export function monthModes(day: DayKey): [mode: RepeatForm['monthMode'], label: string][] {
  return [
    ['day', wordsOf('MONTHLY', day)],
    ['nth', wordsOf('MONTHLY_NTH', day)],
    ...(isInLastWeek(day)
      ? [['last', wordsOf('MONTHLY_LAST', day)] as [RepeatForm['monthMode'], string]]
      : []),
  ];
}
