import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, dayNumber, everyWeekday, longDayNames, ordinalText, weekdayOf } from '#foundation/dates.ts';
import {
  type Attributes,
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeGroup,
  makeSpan,
} from '#foundation/ui/element.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import {
  monthWeeks,
  pickerDayText,
  type RepeatShape,
  repeatPresets,
  shapeOfUnit,
} from '#plan/tasks/repeat-choices.ts';
import { comingDays, type Occurrence } from '#plan/tasks/task-series.ts';
import { choiceMenu } from './choice-menu.ts';
import { weekdayButtons } from './weekday-buttons.ts';

/** The state of the repeat editor, for an item on a day. */
export interface RuleEditor {
  /** The current rule. */
  readonly rule: RepeatRule;
  readonly day: DayKey;
  readonly isEvent: boolean;
  /** Changes fields of the rule. */
  change(changes: Partial<RepeatRule>): void;
  /** Changes fields while the person is typing. The control isn't redrawn, because it already shows the change. */
  note(changes: Partial<RepeatRule>): void;
  /**
   * Changes the shape of the rule. The end is kept, and so is the setting `from`, unless the new shape includes one.
   */
  reshape(shape: RepeatShape & { from?: RepeatRule['from'] }): void;
}

const units = ['day', 'week', 'month', 'year'] as const;
const usualCount = 12;
const usualEndAfterDays = 90;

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
    onInput: () => onPick(Math.max(1, Math.round(Number(field.value) || 1))),
  } satisfies Attributes);
  return field;
}

function row(label: string, ...content: Child[]): HTMLElement {
  return makeDiv('repeat-row', makeSpan('repeat-label', label), makeDiv('repeat-parts', content));
}

function presets({ rule, day, reshape }: RuleEditor): HTMLElement {
  const chips = repeatPresets(day).map(({ label, shape, isChosen }) => {
    const isOn = isChosen(rule);
    const chip = makeButton(isOn ? 'mini-btn on' : 'mini-btn', () => reshape(shape), label);
    chip.ariaPressed = String(isOn);
    return chip;
  });
  return makeGroup('repeat-presets', 'How often', chips);
}

function dateLabel(dayOfMonth: number): string {
  return `date: the ${ordinalText(dayOfMonth)}`;
}

/** The menu for the day of the month: a weekday in a certain week, the last day, or the date. */
function monthDay(editor: RuleEditor): Child {
  const { rule, day, change, note, reshape } = editor;
  const pick = (value: string) => {
    const month = { unit: 'month', n: editor.rule.n, fixed: true } as const;
    const { dayOfMonth = dayNumber(day), weekday = weekdayOf(day) } = editor.rule;
    if (value === 'lastDay') reshape({ ...month, monthMode: 'lastDay' });
    else if (value === 'date') reshape({ ...month, monthMode: 'date', dayOfMonth });
    else reshape({ ...month, monthMode: 'weekday', weekOfMonth: Number(value), weekday });
  };
  const mode = rule.monthMode ?? 'date';
  const choices = [
    ...monthWeeks.map((word, index) => [index + 1, word] as const),
    ['lastDay', 'last day of the month'] as const,
    ['date', dateLabel(rule.dayOfMonth ?? dayNumber(day))] as const,
  ];
  const which = choiceMenu('Which', choices, mode === 'weekday' ? (rule.weekOfMonth ?? 1) : mode, pick);
  const setDate = (typed: number) => {
    const dayOfMonth = Math.min(31, typed);
    note({ fixed: true, monthMode: 'date', dayOfMonth });
    const [chosen] = which.selectedOptions;
    if (chosen) chosen.text = dateLabel(dayOfMonth);
  };
  return [
    'on the',
    which,
    mode === 'weekday' &&
      choiceMenu(
        'Weekday',
        everyWeekday.map((weekday) => [weekday, longDayNames[weekday] ?? '']),
        rule.weekday ?? 0,
        (weekday) => change({ weekday: Number(weekday) as Weekday }),
      ),
    mode === 'date' && numberField('Day of the month', rule.dayOfMonth ?? 1, [1, 31], setDate),
  ];
}

function every(editor: RuleEditor): HTMLElement {
  const { rule, day, note, reshape } = editor;
  const unitLabel = (unit: string, n: number) => (n === 1 ? unit : `${unit}s`);
  const unit = choiceMenu(
    'Unit',
    units.map((each) => [each, unitLabel(each, rule.n)]),
    rule.unit,
    (picked) => reshape(shapeOfUnit(picked as RepeatRule['unit'], editor.rule.n, day)),
  );
  const setCount = (n: number) => {
    note({ n });
    for (const option of unit.options) option.text = unitLabel(option.value, n);
  };
  return row(
    'Every',
    numberField('Every how many', rule.n, [1, 99], setCount),
    unit,
    rule.unit === 'month' && monthDay(editor),
  );
}

function ends(editor: RuleEditor): HTMLElement {
  const { day, change, note } = editor;
  const { until, count } = editor.rule;
  const end = count ? 'after' : until ? 'date' : 'never';
  const choices = [
    ['never', 'Never'],
    ['date', 'On a date'],
    ['after', 'After'],
  ] as const;
  const pick = (picked: string) =>
    change({
      count: picked === 'after' ? (count ?? usualCount) : null,
      until: picked === 'date' ? (until ?? addDays(day, usualEndAfterDays)) : null,
    });
  const lastDay: HTMLInputElement = buildElement('input', {
    class: 'cmp-input',
    type: 'date',
    value: until,
    'aria-label': 'Ends on',
    onInput: () => note({ until: lastDay.value || null }),
  });
  return row(
    'Ends',
    choiceMenu('Ends', choices, end, pick),
    end === 'date' && lastDay,
    end === 'after' && [
      numberField('How many times', count ?? usualCount, [1, 999], (times) => note({ count: times })),
      'times',
    ],
  );
}

function countFrom({ rule, change }: RuleEditor): HTMLElement {
  const choices = [
    ['scheduled', 'Scheduled date'],
    ['completed', 'When I finish it'],
  ] as const;
  const pick = (from: string) => change({ from: from as RepeatRule['from'] });
  return row('Count from', choiceMenu('Count from', choices, rule.from, pick));
}

/** The next days on which a task comes, or that it is the last one. */
export function repeatPreview(task: Occurrence): HTMLElement {
  const [next, ...later] = comingDays(task).map((each) => pickerDayText(each));
  const { repeat, seriesDone: done } = task;
  const soFar = repeat?.count && done ? `${done} ${done === 1 ? 'is' : 'are'} done. ` : '';
  return makeDiv(
    'repeat-preview',
    next
      ? ['Next: ', buildElement('b', null, next), later.length > 0 && `, then ${later.join(', ')}`]
      : `${soFar}This one is the last.`,
  );
}

/** The controls for all parts of a rule. */
export function repeatParts(editor: RuleEditor): HTMLElement[] {
  const { rule, change } = editor;
  return [
    presets(editor),
    every(editor),
    ...(rule.unit === 'week'
      ? [
          makeDiv(
            'repeat-row',
            makeSpan('repeat-label', 'On'),
            makeGroup(
              'repeat-parts',
              'On',
              weekdayButtons(rule.days ?? [], (days) => change({ days })),
            ),
          ),
        ]
      : []),
    ends(editor),
    ...(editor.isEvent ? [] : [countFrom(editor)]),
  ];
}
