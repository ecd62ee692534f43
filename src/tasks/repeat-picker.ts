import './repeat-picker.css';
import { addDays, dayNumber, longDayNames, ordinalText, todayKey, weekdayOf } from '#foundation/dates.ts';
import {
  type Attributes,
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { keepFocus } from '#foundation/ui/focus.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import type { DayKey, Weekday } from '#store/model/basic-types.ts';
import type { RepeatRule } from '#store/model/task-types.ts';
import {
  anchorForPicker,
  monthWeeks,
  pickerDayText,
  type RepeatShape,
  repeatPresets,
  ruleDayText,
  shapeOfUnit,
} from './model/repeat-choices.ts';
import {
  defaultRepeatRule,
  firstRepeatDayFrom,
  isRepeatDay,
  nextRepeatDate,
  normalizeRepeatRule,
  upcomingRepeatDates,
} from './model/repeat-rules.ts';
import { describeRepeatRule, parseRepeatRule } from './model/repeat-words.ts';
import { weekdayButtons } from './weekday-buttons.ts';

/** A repeat that can be changed: of a task, or of something not made yet. */
export interface RepeatBinding {
  value: RepeatRule | null | undefined;
  /** Given the new rule, or null when it is to repeat no more. */
  set: (rule: RepeatRule | null) => void;
  /** Moves what repeats to another day. */
  move?: ((day: DayKey) => void) | undefined;
}

/** Two arrows that follow each other round. */
export const repeatIconPath =
  'M4 11a8 8 0 0 1 14-4.4L20 8.5M20 4v4.5h-4.5M20 13a8 8 0 0 1-14 4.4L4 15.5M4 20v-4.5h4.5';

const units = ['day', 'week', 'month', 'year'] as const;
const notUnderstood = 'Didn\'t get that. Try "every 2nd tuesday" or "every 3 weeks on mon".';
const usualCount = 12;
const usualEndAfterDays = 90;
const weekdays: readonly Weekday[] = [0, 1, 2, 3, 4, 5, 6];

function menu(
  label: string,
  choices: readonly (readonly [value: string | number, label: string])[],
  value: string | number,
  onPick: (value: string) => void,
): HTMLSelectElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': label, onChange: () => onPick(select.value) },
    choices.map(([id, name]) => buildElement('option', { value: String(id) }, name)),
  );
  select.value = String(value);
  return select;
}

function numberField(
  label: string,
  value: number,
  [min, max]: readonly [number, number],
  onPick: (value: number) => void,
): HTMLInputElement {
  const field: HTMLInputElement = buildElement('input', {
    class: 'cmp-input repeat-number',
    type: 'number',
    min,
    max,
    value,
    'aria-label': label,
    onChange: () => onPick(Math.max(1, Math.round(Number(field.value) || 1))),
  } satisfies Attributes);
  return field;
}

/** Lets the person say how something repeats, beside the control that shows it. */
export function openRepeatPicker(anchor: HTMLElement, binding: RepeatBinding, taskDay: DayKey | null): void {
  const day = taskDay ?? todayKey();
  let rule: RepeatRule = binding.value
    ? anchorForPicker(binding.value, day)
    : { ...defaultRepeatRule, days: [weekdayOf(day)] };

  const change = (changes: Partial<RepeatRule>) => {
    rule = normalizeRepeatRule({ ...rule, ...changes });
    redraw();
  };
  const setShape = (shape: RepeatShape & { from?: RepeatRule['from'] }) => {
    const { from, until, count } = rule;
    rule = normalizeRepeatRule({ from, until, count, ...shape });
    redraw();
  };
  const finish = (action?: () => void) => () => {
    close();
    action?.();
  };

  const typed = textInput('Type a rule: every 1st sunday, every weekday…');
  typed.ariaLabel = 'Type a repeat rule';
  const error = makeDiv('name-error');
  error.role = 'alert';
  const readTyped = () => {
    const read = typed.value.trim() ? parseRepeatRule(typed.value) : undefined;
    error.textContent = read === null ? notUnderstood : '';
    if (!read) return;
    typed.value = '';
    setShape(read.unit === 'week' && !read.days ? { ...read, days: [weekdayOf(day)] } : read);
  };
  typed.addEventListener('change', readTyped);
  typed.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    readTyped();
  });

  const monthParts = (): Child => {
    const { n } = rule;
    const date = rule.dayOfMonth ?? dayNumber(day);
    const which =
      rule.monthMode === 'lastDay'
        ? 'lastDay'
        : rule.monthMode === 'weekday'
          ? (rule.weekOfMonth ?? 1)
          : 'date';
    const month = { unit: 'month', n, fixed: true } as const;
    const pick = (value: string) => {
      if (value === 'lastDay') setShape({ ...month, monthMode: 'lastDay' });
      else if (value === 'date') setShape({ ...month, monthMode: 'date', dayOfMonth: date });
      else {
        const weekday = rule.weekday ?? weekdayOf(day);
        setShape({ ...month, monthMode: 'weekday', weekOfMonth: Number(value), weekday });
      }
    };
    return [
      'on the',
      menu(
        'Which',
        [
          ...monthWeeks.map((word, index) => [index + 1, word] as const),
          ['lastDay', 'last day of the month'],
          ['date', `date: the ${ordinalText(date)}`],
        ],
        which,
        pick,
      ),
      rule.monthMode === 'weekday' &&
        menu(
          'Weekday',
          weekdays.map((weekday) => [weekday, longDayNames[weekday] ?? '']),
          rule.weekday ?? 0,
          (weekday) => change({ weekday: Number(weekday) as Weekday }),
        ),
      which === 'date' &&
        numberField('Day of the month', rule.dayOfMonth ?? 1, [1, 31], (dayOfMonth) =>
          setShape({ ...month, monthMode: 'date', dayOfMonth: Math.min(31, dayOfMonth) }),
        ),
    ];
  };

  const endParts = (): Child => {
    const ends = rule.count ? 'after' : rule.until ? 'date' : 'never';
    const pick = (end: string) =>
      change({
        count: end === 'after' ? (rule.count ?? usualCount) : null,
        until: end === 'date' ? (rule.until ?? addDays(day, usualEndAfterDays)) : null,
      });
    const until: HTMLInputElement = buildElement('input', {
      class: 'cmp-input',
      type: 'date',
      value: rule.until,
      'aria-label': 'Ends on',
      onChange: () => change({ until: until.value || null }),
    });
    return [
      menu(
        'Ends',
        [
          ['never', 'Never'],
          ['date', 'On a date'],
          ['after', 'After'],
        ],
        ends,
        pick,
      ),
      ends === 'date' && until,
      ends === 'after' && [
        numberField('How many times', rule.count ?? usualCount, [1, 999], (count) => change({ count })),
        'times',
      ],
    ];
  };

  const preview = (): Child => {
    const [next, ...later] = upcomingRepeatDates(rule, day).map((each) => pickerDayText(each));
    return (
      next && ['Next: ', buildElement('b', null, next), later.length > 0 && `, then ${later.join(', ')}`]
    );
  };

  const warning = (): Child => {
    if (!taskDay || isRepeatDay(rule, taskDay)) return null;
    const { move, set } = binding;
    const next = firstRepeatDayFrom(rule, taskDay);
    const following = nextRepeatDate(rule, taskDay);
    const own = pickerDayText(taskDay, true);
    return makeDiv(
      'repeat-warning',
      makeDiv('', `This task is on ${own}, which is not ${ruleDayText(rule)}.`),
      move &&
        next &&
        makeButton(
          'mini-btn',
          finish(() => {
            set(rule);
            move(next);
          }),
          `Move to ${pickerDayText(next, true)}`,
        ),
      move &&
        following &&
        makeButton(
          'mini-btn',
          finish(() => set(rule)),
          `Keep ${own}, repeat from ${pickerDayText(following, true)}`,
        ),
    );
  };

  const row = (label: string, ...content: Child[]) =>
    makeDiv('repeat-row', makeSpan('repeat-label', label), makeDiv('repeat-parts', content));
  const parts = makeDiv('repeat-body');
  const draw = () => {
    const { unit, n, from } = rule;
    setChildren(
      parts,
      makeDiv(
        'repeat-presets',
        repeatPresets(day).map(({ label, shape, isChosen }) => {
          const isOn = isChosen(rule);
          const chip = makeButton(isOn ? 'mini-btn on' : 'mini-btn', () => setShape(shape), label);
          chip.ariaPressed = String(isOn);
          return chip;
        }),
      ),
      row(
        'Every',
        numberField('Every how many', n, [1, 99], (count) => change({ n: count })),
        menu(
          'Unit',
          units.map((each) => [each, n === 1 ? each : `${each}s`]),
          unit,
          (picked) => setShape(shapeOfUnit(picked as RepeatRule['unit'], n, day)),
        ),
        unit === 'month' && monthParts(),
      ),
      unit === 'week' &&
        row(
          'On',
          weekdayButtons(rule.days ?? [], (days) => change({ days })),
        ),
      row('Ends', endParts()),
      row(
        'Count from',
        menu(
          'Count from',
          [
            ['scheduled', 'Scheduled date'],
            ['completed', 'When I finish it'],
          ],
          from,
          (picked) => change({ from: picked as RepeatRule['from'] }),
        ),
      ),
      makeDiv('repeat-preview', preview()),
      warning(),
    );
  };
  const redraw = () => keepFocus(parts, draw);

  draw();
  let close = () => {};
  const content = makeDiv(
    'repeat-picker',
    buildElement('h2', null, 'Repeat'),
    makeDiv('', typed, error),
    parts,
    makeDiv(
      'field-pop-acts',
      binding.value &&
        makeButton(
          'mini-btn is-start',
          finish(() => binding.set(null)),
          'Remove repeat',
        ),
      makeButton('mini-btn', finish(), 'Cancel'),
      makeButton(
        'mini-btn is-main',
        finish(() => binding.set(rule)),
        'Save',
      ),
    ),
  );
  openFieldPopover(
    anchor,
    (closePicker) => {
      close = closePicker;
      return content;
    },
    'Repeat',
  );
}

/** A small button that shows whether something repeats and lets the person change it. */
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
