import './date-picker.css';
import {
  addDays,
  addMonths,
  dayNumber,
  monthEnd,
  monthName,
  monthStart,
  todayKey,
  weekdayInitials,
  weekStart,
} from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import type { ClockTime, DayKey } from '#store/model/basic-types.ts';

/** What a date picker offers beside the days. */
export interface DatePickerOptions {
  /** Leaves out the time. */
  dateOnly?: boolean;
  /** Takes the day off. */
  clear?: (() => void) | undefined;
  /** Looks for a free time by itself. */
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

/** The days of the weeks that a month touches. */
function daysAround(month: DayKey): DayKey[] {
  const days: DayKey[] = [];
  const last = addDays(weekStart(monthEnd(month)), 6);
  for (let day = weekStart(monthStart(month)); day <= last; day = addDays(day, 1)) days.push(day);
  return days;
}

/**
 * Lets the person choose a day and a time beside the control that shows them. A press elsewhere keeps what was
 * changed; Escape does not.
 */
export function openDatePicker(
  anchor: HTMLElement,
  { date, time }: { date: DayKey | null | undefined; time?: ClockTime | null | undefined },
  onSave: (day: DayKey, time: ClockTime | null) => void,
  { dateOnly = false, clear, find }: DatePickerOptions = {},
): void {
  const today = todayKey();
  let selected = date ?? today;
  let shown = monthStart(selected);
  let isTouched = false;

  const title = makeDiv('date-title');
  title.ariaLive = 'polite';
  const grid = makeDiv('date-grid');
  const clock = buildElement('input', {
    class: 'cmp-input',
    type: 'time',
    value: time ?? '',
    'aria-label': 'Time (optional)',
    onInput: () => {
      isTouched = true;
    },
    onKeyDown: (event) => {
      if (event.key === 'Enter') saveAndClose();
    },
  });

  const save = () => onSave(selected, dateOnly ? null : clock.value || null);
  const saveAndClose = () => {
    close();
    save();
  };
  const select = (day: DayKey) => {
    selected = day;
    shown = monthStart(day);
    isTouched = true;
    draw();
    grid.querySelector<HTMLElement>('.on')?.focus();
  };
  const draw = () => {
    title.textContent = `${monthName(shown)} ${shown.slice(0, 4)}`;
    const days = daysAround(shown);
    // Where the selected day is not in sight, the first of the month takes the Tab key.
    const stop = days.includes(selected) ? selected : shown;
    setChildren(
      grid,
      weekdayInitials().map((initial) => {
        const head = makeSpan('date-weekday', initial);
        head.ariaHidden = 'true';
        return head;
      }),
      days.map((day) =>
        buildElement('button', {
          class: [
            'date-day',
            day.slice(0, 7) !== shown.slice(0, 7) && 'is-outside',
            day < today && 'is-past',
            day === today && 'is-today',
            day === selected && 'on',
          ]
            .filter(Boolean)
            .join(' '),
          type: 'button',
          value: day,
          'aria-label': day,
          'aria-pressed': String(day === selected),
          'aria-current': day === today && 'date',
          tabIndex: day === stop ? 0 : -1,
          // Shown by the style sheet: the name is the whole date.
          dataset: { number: dayNumber(day) },
          onClick: () => select(day),
        }),
      ),
    );
  };
  grid.addEventListener('keydown', (event) => {
    const day = event.target instanceof HTMLButtonElement ? event.target.value : '';
    const step = stepByKey[event.key];
    if (!day || (!step && event.key !== 'Enter')) return;
    event.preventDefault();
    if (step) select(step(day));
    else {
      selected = day;
      saveAndClose();
    }
  });

  const turnMonth = (label: string, sign: string, by: number) => {
    const turn = () => {
      shown = addMonths(shown, by);
      draw();
    };
    const button = makeButton('icon-btn', turn, sign);
    button.ariaLabel = label;
    return button;
  };
  const noTime = makeButton(
    'icon-btn',
    () => {
      clock.value = '';
    },
    '×',
  );
  noTime.ariaLabel = 'No time';

  let close = () => {};
  const closing = (action: () => void) => () => {
    close();
    action();
  };
  const offers = [clear && { label: 'No date', run: clear }, find && { label: 'Find a time', run: find }];
  const content = makeDiv(
    'date-picker',
    makeDiv('date-head', turnMonth('Previous month', '‹', -1), title, turnMonth('Next month', '›', 1)),
    grid,
    !dateOnly && makeDiv('date-time', clock, noTime),
    makeDiv(
      'field-pop-acts',
      makeDiv(
        'is-start',
        offers.map((offer) => offer && makeButton('mini-btn', closing(offer.run), offer.label)),
      ),
      makeButton('mini-btn', () => close(), 'Cancel'),
      makeButton('mini-btn is-main', saveAndClose, 'Save'),
    ),
  );
  draw();
  openFieldPopover(
    anchor,
    (closePicker) => {
      close = closePicker;
      return content;
    },
    'Choose a date and time',
    'left',
    () => {
      if (isTouched) save();
    },
  );
  grid.querySelector<HTMLElement>('.on')?.focus({ preventScroll: true });
}
