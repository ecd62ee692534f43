/*
 * Builds the fields that can be changed in a dedicated zone, after reducing its windows or its
 * single start and end to one set of days and hours. A zone whose hours differ between days offers
 * its name at most. The readers look at the whole answer, since emptying the days of a weekly zone
 * changes which day and end are valid.
 */
import type { Weekday } from '#foundation/basic-types.ts';
import { withCapital } from '#foundation/text.ts';
import { lastMinuteOfDay } from '#plan/calendar/event-hours.ts';
import { groupZoneWindows, type ZoneHours } from '#plan/calendar/zone-hours.ts';
import { isOvernight } from '#plan/calendar/zones.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import { type ChangeableField, dayWords, endAsAsked, textOf, timeWords } from './changeable-fields.ts';
import { dayText, timeText, weekdayList } from './proposal-fields.ts';
import { dayListText } from './proposal-words.ts';

/** The days and hours of a zone; undefined when its hours differ between days. */
export function zoneHoursOf({ windows, repeat = [], start, end }: TimeBlock): ZoneHours | undefined {
  if (!windows) return { days: repeat, start, end };
  const [hours, ...others] = groupZoneWindows(windows);
  return others.length ? undefined : hours;
}

/** What can be changed in a dedicated zone. */
export function zoneFields(zone: TimeBlock): ChangeableField[] {
  const name = { asked: 'name', label: 'Name', now: zone.name, read: textOf(80) };
  const named = zone.dns ? [] : [name];
  const hours = zoneHoursOf(zone);
  if (!hours) return named;
  // Weekly hours have no first day, and may run past midnight.
  const isWeekly = Boolean(zone.windows);
  const runsOver = isWeekly && isOvernight(hours);
  // Only an empty list ends the repeat; leaving the days out does not.
  const endsRepeat = (days: unknown) => Array.isArray(days) && !days.length && !zone.dns;
  return [
    ...named,
    {
      asked: 'date',
      label: 'Day',
      now: isWeekly ? null : zone.date,
      read: (value, { days }) => (isWeekly && !endsRepeat(days) ? undefined : dayText(value)),
      words: dayWords,
    },
    { asked: 'start', label: 'Start', now: hours.start, read: timeText, words: timeWords },
    {
      asked: 'end',
      label: 'End',
      now: hours.end,
      read: (value, asked) => {
        // With `false`, a zone from 09:00 to 12:00 that now starts at 10:00 still ends at 12:00.
        if (!runsOver) return endAsAsked(hours, asked, false);
        const end = timeText(value);
        if (!endsRepeat(asked.days)) return end;
        // A zone that is held only once has to end on its day.
        const last = end ?? hours.end;
        // For 22:00 to 06:00, the end is not after the start, so the day's last minute is used.
        return last > (timeText(asked.start) ?? hours.start) ? last : lastMinuteOfDay;
      },
      words: timeWords,
    },
    {
      asked: 'days',
      field: 'repeat',
      label: 'Repeats',
      now: hours.days,
      read: (days) => {
        const chosen = weekdayList(days);
        // A list without a valid day is rejected, not taken as an empty one.
        return chosen.length || endsRepeat(days) ? chosen : undefined;
      },
      words: (days) => withCapital(dayListText(days as Weekday[])) || 'No',
    },
  ];
}
