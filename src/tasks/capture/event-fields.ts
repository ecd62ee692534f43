import type { ClockTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { calendarName, isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { endDayText } from '#plan/calendar/event-draft.ts';
import { dayClockOf, endClock } from '#plan/calendar/event-hours.ts';
import { minutesUntil } from '#plan/calendar/event-timing.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { ringOfEvent } from '#plan/reminders/ring-obstacles.ts';
import { choiceMenu } from '#tasks/pickers/choice-menu.ts';
import { dayPickBar } from '#tasks/pickers/day-pick-bar.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import { settledField } from '#tasks/settled-field.ts';
import { offeredCalendars } from './event-calendars.ts';
import { type FieldsView, fieldRow, whereRow } from './field-row.ts';
import { linkedToRow } from './linked-to.ts';
import { newEventTime } from './new-event-time.ts';
import { chooseRepeat, type NewEvent } from './new-item.ts';
import { type NewRepeatField, newRepeatRow, repeatAdder } from './repeat-field.ts';
import { descriptionField } from './task-fields.ts';

const notices: readonly [minutes: number, label: string][] = [
  [-1, 'No notification'],
  [0, 'At its time'],
  [5, '5 minutes before'],
  [10, '10 minutes before'],
  [15, '15 minutes before'],
  [30, '30 minutes before'],
  [60, '1 hour before'],
  [1440, '1 day before'],
];

/** The fields of a new event. */
export function newEventFields(view: FieldsView): Child[] {
  const { item, line } = view;
  const { store, event } = item;
  const { data } = store;
  const { wanted, day, allDay, start, end, minutes, repeat } = newEventTime(item, line);
  const { notice } = event;
  const calendars = offeredCalendars(data).map((source) => [source.id, calendarName(source)] as const);

  // Changing the start also moves the end, so that the length stays the same.
  const startingAt = (clock: ClockTime) => ({ start: clock, minutes });
  const endingAt = (clock: ClockTime) => ({ minutes: minutesUntil(start, clock) });
  const hint = makeDiv('newitem-hint');
  hint.role = 'status';
  const showHint = (changes: Partial<NewEvent>) => {
    const { date, clock } = dayClockOf(day, newEventTime({ event: { ...event, ...changes } }, line).end);
    hint.textContent = endDayText(day, date, clock);
  };
  showHint({});
  const clockField = (
    label: string,
    value: ClockTime,
    withClock: (clock: ClockTime) => Partial<NewEvent>,
  ) => {
    const set = (clock: string | null) => {
      if (clock) Object.assign(event, withClock(clock));
      return clock !== null;
    };
    const field = settledField('time', value, label, set);
    // The hint updates while the person types, so that it is there before they press Save.
    field.addEventListener('input', () => {
      if (field.value) showHint(withClock(field.value));
    });
    return field;
  };
  const repeatField: NewRepeatField = {
    rule: repeat,
    day,
    isEvent: true,
    set: (rule) => {
      // Another rule goes on from the day to which the last one has moved the event, as its picker has shown.
      if (rule && day !== wanted) event.day = day;
      chooseRepeat(event, rule, day);
    },
    move: (picked, rule) => {
      event.day = picked;
      chooseRepeat(event, rule, picked);
    },
  };
  const calendarMenu = choiceMenu('Calendar', calendars, event.calendarId, (id) => {
    event.calendarId = id;
  });
  // Calendars are often named after a full mail address, which is too long for a row of buttons.
  calendarMenu.dataset.keepSelect = '';
  return [
    whereRow('Calendar', calendarMenu),
    fieldRow(
      'Day',
      dayPickBar(day, (picked) => {
        // A chosen rule follows the event from the day that it has now, which can be a later one than was asked for.
        if (event.repeat) chooseRepeat(event, repeat, day);
        event.day = picked;
      }),
    ),
    !allDay &&
      fieldRow(
        'Time',
        makeDiv(
          'newitem-times',
          clockField('Start', start, startingAt),
          makeSpan('', 'to'),
          clockField('End', endClock({ end }) ?? '', endingAt),
        ),
        hint,
      ),
    fieldRow(
      'All day',
      buildSwitchSelect({
        label: 'All day',
        on: allDay,
        flip: () => {
          event.allDay = !allDay;
        },
      }),
    ),
    fieldRow(
      'Notification',
      choiceMenu('Notification', notices, notice, (picked) => {
        event.notice = Number(picked);
      }),
      isLocalCalendarId(event.calendarId) &&
        notice >= 0 &&
        ringLine(store, ringOfEvent(day, allDay ? null : start, [notice], repeat !== null)),
    ),
    newRepeatRow(repeatField),
    !repeat && makeDiv('newitem-adders', repeatAdder(repeatField)),
    // Only a task that has become an event has one here.
    item.typed.description.trim() !== '' && descriptionField(view, 'Description'),
    linkedToRow(view, {
      pillarsNow: () => event.pillarIds ?? [],
      setPillars: (ids) => {
        event.pillarIds = ids;
      },
      inherited: event.pillarIds
        ? undefined
        : {
            ids: pillarIdsOf(recordById(data.calendar.sources, event.calendarId)),
            from: 'From the calendar',
          },
    }),
  ];
}
