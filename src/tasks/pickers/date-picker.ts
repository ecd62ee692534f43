import './date-picker.css';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  longDateLabel,
  monthEnd,
  monthName,
  monthStart,
  todayKey,
  weekdayInitials,
  weekStart,
} from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { fieldPopoverFoot, openFieldPopover } from '#foundation/ui/field-popover.ts';
import { effect } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** What a date picker offers in addition to the days. */
export interface DatePickerOptions {
  /** Hides the field for the time. */
  dateOnly?: boolean;
  /** Removes the day. */
  clear?: (() => void) | undefined;
  /** Searches for free time. */
  find?: (() => void) | undefined;
}

const stepByKey: Readonly<Record<string, (day: DayKey) => DayKey>> = {
  ArrowLeft: (day) => addDays(day, -1),
  ArrowRight: (day) => addDays(day, 1),
  ArrowUp: (day) => addDays(day, -7),
  ArrowDown: (day) => addDays(day, 7),
  PageUp: (day) => addMonths(day, -1),
  PageDown: (day) => addMonths(day, 1),
};

/** All days of the weeks that overlap a month. */
function daysAround(month: DayKey): DayKey[] {
  const days: DayKey[] = [];
  const last = addDays(weekStart(monthEnd(month)), 6);
  for (let day = weekStart(monthStart(month)); day <= last; day = addDays(day, 1)) days.push(day);
  return days;
}

/** A month in which one day can be selected, by pointer or by the arrow keys. */
class MonthGrid {
  readonly element: HTMLElement;
  readonly #selected: Signal<DayKey>;
  readonly #shown: Signal<DayKey>;
  readonly #onSelect: () => void;
  readonly #title = makeDiv('date-title');
  readonly #days = makeDiv('date-grid');

  /** `onEnter` is called when Enter has selected a day, after `onSelect`. */
  constructor(selected: DayKey, onSelect: () => void, onEnter: () => void) {
    this.#selected = new Signal(selected);
    this.#shown = new Signal(monthStart(selected));
    this.#onSelect = onSelect;
    this.#title.ariaLive = 'polite';
    this.#days.addEventListener('keydown', (event) => {
      const day = event.target instanceof HTMLButtonElement ? event.target.value : '';
      const step = stepByKey[event.key];
      if (!day || (!step && event.key !== 'Enter')) return;
      event.preventDefault();
      this.#select(step ? step(day) : day);
      if (!step) onEnter();
    });
    this.element = makeDiv(
      'date-month',
      makeDiv(
        'date-head',
        this.#turnButton('Previous month', '‹', -1),
        this.#title,
        this.#turnButton('Next month', '›', 1),
      ),
      this.#days,
    );
    effect(this.#title, () => {
      this.#title.textContent = `${monthName(this.#shown.value)} ${this.#shown.value.slice(0, 4)}`;
    });
    effect(this.#days, () => this.#drawDays());
  }

  get selected(): DayKey {
    return this.#selected.value;
  }

  focus(): void {
    this.#days.querySelector<HTMLElement>('.on')?.focus({ preventScroll: true });
  }

  #turnButton(label: string, sign: string, by: number): HTMLButtonElement {
    const turn = () => {
      this.#shown.value = addMonths(this.#shown.value, by);
    };
    const button = makeButton('icon-btn', turn, sign);
    button.ariaLabel = label;
    return button;
  }

  #select(day: DayKey): void {
    this.#selected.value = day;
    this.#shown.value = monthStart(day);
    drawNow();
    this.focus();
    this.#onSelect();
  }

  #drawDays(): void {
    const shown = this.#shown.value;
    const initials = weekdayInitials().map((initial) => makeSpan('date-weekday', initial));
    for (const initial of initials) initial.ariaHidden = 'true';
    const days = daysAround(shown);
    // If the selected day is not in this month, the Tab key stops at the first day.
    const stop = days.includes(this.selected) ? this.selected : shown;
    const buttons = days.map((day) => this.#dayButton(day, day === stop));
    setChildren(this.#days, initials, buttons);
  }

  #dayButton(day: DayKey, isTabStop: boolean): HTMLButtonElement {
    const today = todayKey();
    const marks = [
      'date-day',
      day.slice(0, 7) !== this.#shown.value.slice(0, 7) && 'is-outside',
      day < today && 'is-past',
      day === today && 'is-today',
      day === this.selected && 'on',
    ];
    return buildElement('button', {
      class: marks.filter(Boolean).join(' '),
      type: 'button',
      value: day,
      'aria-label': `${longDateLabel(day)}, ${day.slice(0, 4)}`,
      'aria-pressed': String(day === this.selected),
      'aria-current': day === today && 'date',
      tabIndex: isTabStop ? 0 : -1,
      // The style sheet shows the number, because the accessible name is the whole date.
      dataset: { number: dayNumber(day) },
      onClick: () => this.#select(day),
    });
  }
}

/** Opens a picker for a day and a time beside a control. A press outside saves changes, and Escape discards them. */
export function openDatePicker(
  anchor: HTMLElement,
  { date, time }: { date: DayKey | null | undefined; time?: ClockTime | null | undefined },
  onSave: (day: DayKey, time: ClockTime | null) => void,
  { dateOnly = false, clear, find }: DatePickerOptions = {},
): void {
  let isTouched = false;
  const touch = () => {
    isTouched = true;
  };
  const save = () => onSave(month.selected, dateOnly ? null : clock.value || null);
  let close = () => {};
  const closing = (action: () => void) => () => {
    close();
    action();
  };

  const finish = () => {
    if (clock.reportValidity()) closing(save)();
  };

  const month = new MonthGrid(date ?? todayKey(), touch, finish);
  const clock = buildElement('input', {
    class: 'cmp-input',
    type: 'time',
    value: time ?? '',
    'aria-label': 'Time (optional)',
    onInput: touch,
    onKeyDown: (event) => {
      if (event.key !== 'Enter') return;
      // The same key would also press the button that gets the focus.
      event.preventDefault();
      finish();
    },
  });
  const noTime = makeButton(
    'icon-btn',
    () => {
      clock.value = '';
    },
    '×',
  );
  noTime.ariaLabel = 'No time';

  const build = (closePicker: () => void) => {
    close = closePicker;
    return makeDiv(
      'date-picker',
      month.element,
      !dateOnly && makeDiv('date-time', clock, noTime),
      fieldPopoverFoot(
        { cancel: closePicker, save: finish },
        clear && makeButton('mini-btn', closing(clear), 'No date'),
        find && makeButton('mini-btn', closing(find), 'Find a time'),
      ),
    );
  };
  const onPressBeside = () => {
    if (isTouched) save();
  };
  openFieldPopover(anchor, build, 'Choose a date and time', 'left', onPressBeside);
  month.focus();
}
