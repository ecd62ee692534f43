import type { ClockTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { swatchRow } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { calendarName, calendarSources, isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import {
  endingAt,
  inCalendar,
  lastingUntil,
  onDay,
  startingAt,
  withOwnLimits,
} from '#plan/calendar/event-draft.ts';
import { googleEventColors } from '#plan/calendar/google-event-fields.ts';
import { dayPickBar } from '#tasks/pickers/day-pick-bar.ts';
import { keptField } from '#tasks/settled-field.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import { canChangeEvents } from './can-change.ts';
import { calendarOf, type EventFieldsView, namedCheck } from './fields-view.ts';
import { guestRow, videoRow } from './guest-fields.ts';
import { linksRow } from './link-fields.ts';
import { noticesRow } from './notification-fields.ts';
import { repeatRow } from './repeat-fields.ts';

function timesRow({ draft, change }: EventFieldsView): HTMLElement {
  const { form, calendarId } = draft;
  const { allDay, startDate, startTime, endDate, endTime, freq } = form;
  const endDay = () => keptField('date', endDate, 'Last day', (day) => change(lastingUntil(draft.form, day)));
  const whole = namedCheck('All day', allDay, (on) =>
    change(withOwnLimits({ ...draft.form, allDay: on }, calendarId)),
  );
  if (allDay) {
    // In the plan's own calendar, what repeats all day lasts a single day.
    const isOneDay = isLocalCalendarId(calendarId) && freq !== '';
    return windowRow('Time', makeDiv('ev-times', !isOneDay && [makeSpan('', 'Ends'), endDay()], whole));
  }
  const clockField = (label: string, value: ClockTime, withClock: typeof endingAt) =>
    keptField('time', value, label, (clock) => change(withClock(draft.form, clock)));
  return windowRow(
    'Time',
    makeDiv(
      'ev-times',
      clockField('Start', startTime, startingAt),
      makeSpan('', 'to'),
      clockField('End', endTime, endingAt),
      endDate !== startDate && endDay(),
      whole,
    ),
  );
}

function calendarRow(view: EventFieldsView): HTMLElement {
  const { store, draft, set } = view;
  const { calendarId } = draft;
  const offered = calendarSources(store.data).filter(
    ({ id }) => id === calendarId || canChangeEvents(store, id),
  );
  const choices = offered.map((source) => ({ id: source.id, label: calendarName(source) }));
  if (!recordById(offered, calendarId)) choices.push({ id: calendarId, label: calendarId });
  const select = selectControl('Calendar', calendarId, choices, (id) =>
    set({ calendarId: id, form: inCalendar(draft, id, calendarOf(view)?.defaultReminders) }),
  );
  // Google names a calendar after the person's address, which would be too long for a button on a phone.
  select.dataset.keepSelect = '';
  return windowRow('Calendar', select);
}

function textRow(
  name: string,
  { draft, note }: EventFieldsView,
  field: 'location' | 'description',
): HTMLElement {
  const placeholder = `Add ${field}`;
  const value = draft.form[field];
  const input =
    field === 'location'
      ? textInput(placeholder, value)
      : buildElement('textarea', {
          class: 'cmp-input ev-description',
          rows: 4,
          placeholder,
          defaultValue: value,
        });
  input.ariaLabel = name;
  input.addEventListener('input', () => note({ [field]: input.value }));
  return windowRow(name, input);
}

const colourNames: Readonly<Record<string, string>> = {
  1: 'Lavender',
  2: 'Sage',
  3: 'Grape',
  4: 'Flamingo',
  5: 'Banana',
  6: 'Tangerine',
  7: 'Peacock',
  8: 'Graphite',
  9: 'Blueberry',
  10: 'Basil',
  11: 'Tomato',
};

function showAsRow({ draft, change }: EventFieldsView): HTMLElement {
  const { free, visibility } = draft.form;
  const busy = [
    { id: 'busy', label: 'Busy' },
    { id: 'free', label: 'Free' },
  ];
  const seenBy = [
    { id: 'default', label: 'Default visibility' },
    { id: 'public', label: 'Public' },
    { id: 'private', label: 'Private' },
  ];
  const seenMenu = selectControl('Visibility', visibility, seenBy, (id) => change({ visibility: id }));
  // The names of the options are too long for buttons on a phone.
  seenMenu.dataset.keepSelect = '';
  return windowRow('Show as', [
    selectControl('Show as', free ? 'free' : 'busy', busy, (id) => change({ free: id === 'free' })),
    seenMenu,
  ]);
}

function colourRow({ draft, change }: EventFieldsView): HTMLElement {
  const options = Object.entries(googleEventColors).map(([id, color]) => ({
    id,
    color,
    label: colourNames[id] ?? id,
  }));
  const pick = (id: string | null) => change({ colorId: id ?? '' });
  const row = swatchRow({ options, value: draft.form.colorId || null, none: 'Calendar color', onPick: pick });
  return windowRow('Color', row);
}

/** All fields of an event, from its times to its links. */
export function eventFields(view: EventFieldsView): Child[] {
  const { draft, change } = view;
  const { calendarId, form } = draft;
  // The plan's own calendar has neither guests nor event colours, and is only visible to the person.
  const isShared = !isLocalCalendarId(calendarId);
  return [
    windowRow(
      'Day',
      dayPickBar(form.startDate, (day) => change(onDay(draft.form, day))),
    ),
    timesRow(view),
    repeatRow(view),
    calendarRow(view),
    textRow('Location', view, 'location'),
    isShared && guestRow(view),
    videoRow(view),
    textRow('Description', view, 'description'),
    noticesRow(view),
    isShared && [showAsRow(view), colourRow(view)],
    linksRow(view),
  ];
}
