import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, momentOnClock } from '#foundation/dates.ts';
import type { GoogleEvent } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { mapRules } from './repeat-lines.ts';

// On which days "every second week on Monday and Sunday" falls depends on the weekday on which a week begins. If a rule
// doesn't name it, that is Sunday in this application, and Monday elsewhere.

// A series of timed events ends at a moment. Google writes that moment in UTC. Here it is written in the
// plan's time, so that its first characters name the last day.

const timedUntil = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/;

function mapTimedUntil(lines: readonly string[], change: (until: string) => string): string[] {
  return mapRules(lines, (parts) =>
    parts.map(([key, value]) => {
      const isTimed = key === 'UNTIL' && timedUntil.test(value);
      return [key, isTimed ? change(value.replace(timedUntil, '$1-$2-$3T$4:$5:$6')) : value];
    }),
  );
}

const mapUntil = (lines: readonly string[], change: (until: string) => string) =>
  mapTimedUntil(lines, (until) => `${change(until).replace(/[-:]/g, '')}Z`);

const basicDay = (day: DayKey) => day.replaceAll('-', '');

/** Adds the first weekday of the week to rules that skip weeks and don't name it. */
function nameWeekStart(lines: readonly string[], code: string): string[] {
  return mapRules(lines, (parts) => {
    const rule = new Map(parts);
    const skipsWeeks = rule.get('FREQ') === 'WEEKLY' && Number(rule.get('INTERVAL')) > 1;
    return skipsWeeks && !rule.has('WKST') ? [...parts, ['WKST', code]] : parts;
  });
}

/** The lines of a series in the form that Google takes. */
export function repeatLinesForGoogle(lines: readonly string[]): string[] {
  return mapUntil(nameWeekStart(lines, 'SU'), (wall) =>
    momentOnClock(wall, currentTimeZone()).toISOString().slice(0, 19),
  );
}

/** The lines of a series from Google, in the form that is used here. */
export function repeatLinesFromGoogle(lines: readonly string[]): string[] {
  return mapUntil(nameWeekStart(lines, 'MO'), (moment) => {
    const { date, clock } = localDateTimeOf(`${moment}Z`);
    return `${date}T${clock}${moment.slice(16)}`;
  });
}

/**
 * The lines of a series whose end, so far a moment on the plan's clock, becomes a day in the time zone of the
 * series. If an event begins later on that day than the moment, the series ends on the day before.
 */
export function endsByDay(lines: readonly string[], { start }: GoogleEvent, zone: string): string[] {
  const begins = start?.dateTime ? localDateTimeOf(start.dateTime, zone).clock : '00:00';
  return mapTimedUntil(lines, (wall) => {
    const { date, clock } = localDateTimeOf(wall, zone);
    return basicDay(clock < begins ? addDays(date, -1) : date);
  });
}

/** The lines of a series whose end, so far a day in a time zone, becomes the moment at which that day is over there. */
export function endsByMoment(lines: readonly string[], zone: string): string[] {
  return mapRules(lines, (parts) =>
    parts.map(([key, value]) => {
      if (key !== 'UNTIL' || !/^\d{8}$/.test(value)) return [key, value];
      const day = value.replace(/(....)(..)(..)/, '$1-$2-$3');
      const { date, clock } = localDateTimeOf(momentOnClock(`${day}T23:59:59`, zone).toISOString());
      return [key, `${basicDay(date)}T${clock.replace(':', '')}59Z`];
    }),
  );
}
