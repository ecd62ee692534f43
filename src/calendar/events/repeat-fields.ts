import { addDays } from '#foundation/dates.ts';
import { type Child, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { numberField, selectControl } from '#foundation/ui/setting-rows.ts';
import { withOwnLimits } from '#plan/calendar/event-draft.ts';
import { asCustomRepeat, type RepeatForm, type RepeatUnit, rruleDays } from '#plan/calendar/repeat-lines.ts';
import { monthModes, type RepeatMenuChoice, repeatMenu } from '#plan/calendar/repeat-menu.ts';
import { ownWeekOrder, weekdayButtons } from '#tasks/pickers/weekday-buttons.ts';
import { keptField } from '#tasks/settled-field.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import type { EventFieldsView } from './fields-view.ts';

const usualEndAfterDays = 90;
const mostTimes = 999;

const units: readonly (readonly [RepeatUnit, string])[] = [
  ['DAILY', 'day'],
  ['WEEKLY', 'week'],
  ['MONTHLY', 'month'],
  ['YEARLY', 'year'],
];

type Change = (changes: Partial<RepeatForm>) => void;

/** The fields for a custom rule. */
function customParts({ draft }: EventFieldsView, change: Change): Child {
  const { interval, unit, byDay, monthMode, startDate } = draft.form;
  const unitChoices = units.map(([id, word]) => ({ id, label: interval > 1 ? `${word}s` : word }));
  const days = ownWeekOrder().filter((weekday) => byDay.includes(rruleDays[weekday] ?? ''));
  const modes = monthModes(startDate).map(([id, label]) => ({ id, label }));
  return [
    makeDiv(
      'ev-line',
      makeSpan('', 'Repeat every'),
      numberField('Repeat every', interval, { min: 1, max: 99, empty: 1 }, (n) => change({ interval: n })),
      selectControl('Unit', unit, unitChoices, (id) => change({ unit: id })),
    ),
    unit === 'WEEKLY' &&
      makeGroup(
        'ev-line',
        'Days',
        makeSpan('', 'Repeat on'),
        weekdayButtons(days, (picked) => {
          // At least one weekday stays selected.
          if (picked.length) change({ byDay: picked.map((weekday) => rruleDays[weekday] ?? '') });
        }),
      ),
    unit === 'MONTHLY' &&
      selectControl('Day of the month', monthMode, modes, (id) => change({ monthMode: id })),
  ];
}

/** The fields for the end of the repetition. */
function endParts({ draft }: EventFieldsView, change: Change): Child {
  const { endsKind, until, count, startDate } = draft.form;
  const choices = [
    { id: 'never', label: 'Never ends' },
    { id: 'on', label: 'Ends on' },
    { id: 'after', label: 'Ends after' },
  ] as const;
  const pick = (id: RepeatForm['endsKind']) =>
    change({
      endsKind: id,
      ...(id === 'on' && !draft.form.until && { until: addDays(startDate, usualEndAfterDays) }),
    });
  const menu = selectControl('Ends', endsKind, choices, pick);
  menu.dataset.keepSelect = '';
  return makeDiv(
    'ev-line',
    menu,
    endsKind === 'on' && keptField('date', until, 'Last day of the series', (day) => change({ until: day })),
    endsKind === 'after' && [
      numberField('How many times', count, { min: 1, max: mostTimes, empty: 1 }, (times) =>
        change({ count: times }),
      ),
      makeSpan('', 'times'),
    ],
  );
}

/** The repetition of an event. */
export function repeatRow(view: EventFieldsView): HTMLElement {
  const { draft, set } = view;
  const { form } = draft;
  const change: Change = (changes) =>
    set({ form: withOwnLimits({ ...draft.form, ...changes }, draft.calendarId), hasNewRepeat: true });
  const pick = (choice: RepeatMenuChoice) =>
    change(
      choice === 'CUSTOM_NEW'
        ? asCustomRepeat({ ...draft.form, interval: 1 }, draft.form.startDate)
        : { freq: choice },
    );
  const menu = selectControl(
    'Repeat',
    form.freq,
    repeatMenu(form).map(([id, label]) => ({ id, label })),
    pick,
  );
  const controls = [
    menu,
    form.freq === 'CUSTOM' && customParts(view, change),
    form.freq && form.freq !== 'KEEP' && endParts(view, change),
  ];
  // On a phone, the seven weekday buttons need the full width.
  return windowRow('Repeat', controls, form.freq === 'CUSTOM' && isPhoneWidth());
}
