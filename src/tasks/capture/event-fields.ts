import { minutesOf } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { canOpen } from '#shell/openers.ts';
import { dayPickBar } from '#tasks/pickers/day-pick-bar.ts';
import { settledField } from '#tasks/settled-field.ts';
import { choiceMenu } from './choice-menu.ts';
import { offeredCalendars } from './event-calendars.ts';
import { type FieldsView, fieldRow, whereRow } from './field-row.ts';
import { linkedToRow } from './linked-to.ts';
import { newEventTime, newRepeat } from './new-item.ts';
import { type NewRepeatField, repeatAdder, repeatRow } from './repeat-field.ts';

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

const minutesOfDay = 24 * 60;
const longestNight = 12 * 60;

/** The fields of a new event. */
export function eventFields(view: FieldsView): Child[] {
  const { item, line } = view;
  const { store, event } = item;
  const { data } = store;
  const { day, allDay, start, end, minutes } = newEventTime(item, line);
  const calendars = offeredCalendars(data).map((source) => [source.id, calendarName(source)] as const);

  const setStart = (clock: string | null) => {
    // The length stays: the end moves along.
    if (clock) Object.assign(event, { start: clock, minutes });
    return clock !== null;
  };
  const setEnd = (clock: string | null) => {
    const length = clock ? minutesOf(clock) - minutesOf(start) : 0;
    // The end of an evening lies after midnight; whoever is taking all of it to an earlier time has yet to say so.
    const isNextDay = length < 0 && length + minutesOfDay <= longestNight;
    const next = isNextDay ? length + minutesOfDay : length;
    if (next <= 0 || next === minutes) return false;
    event.minutes = next;
    return true;
  };
  const isCut = minutesOf(start) + minutes > minutesOfDay;
  const repeatField: NewRepeatField = {
    rule: newRepeat(event, line),
    day,
    set: (rule) => {
      event.repeat = rule;
    },
    move: (picked, rule) => {
      Object.assign(event, { day: picked, repeat: rule });
    },
  };
  const calendarMenu = choiceMenu('Calendar', calendars, event.calendarId, (id) => {
    event.calendarId = id;
  });
  // Many are named by a whole mail address, for which a row of buttons has no room.
  calendarMenu.dataset.keepSelect = '';
  return [
    whereRow('Calendar', calendarMenu),
    fieldRow(
      'Day',
      dayPickBar(day, (picked) => {
        event.day = picked;
      }),
    ),
    !allDay &&
      fieldRow(
        'Time',
        makeDiv(
          'newitem-times',
          settledField('time', start, 'Start', setStart),
          makeSpan('', 'to'),
          settledField('time', end, 'End', setEnd),
        ),
        isCut && makeDiv('newitem-hint', 'This calendar shows it until midnight'),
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
      choiceMenu('Notification', notices, event.notice, (picked) => {
        event.notice = Number(picked);
      }),
    ),
    repeatRow(repeatField),
    // Only the event's own window can make it repeat.
    canOpen('openEventEditor') && !repeatField.rule && makeDiv('newitem-adders', repeatAdder(repeatField)),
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
