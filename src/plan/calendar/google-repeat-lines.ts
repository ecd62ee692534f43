import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, momentOnClock } from '#foundation/dates.ts';
import type { GoogleEvent } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { mapRules } from './repeat-lines.ts';

// Which days "every second week on Monday and Sunday" means depends on the weekday on which a week begins. A rule that
// doesn't name it means Sunday here, and Monday elsewhere.

// A series of timed events ends at a moment. Google writes it in UTC; here it is written as this device's clock shows it,
// so that its first characters name the last day.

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

/** The lines with the first weekday named where a rule skips weeks and doesn't say it. */
function nameWeekStart(lines: readonly string[], code: string): string[] {
  return mapRules(lines, (parts) => {
    const rule = new Map(parts);
    const skipsWeeks = rule.get('FREQ') === 'WEEKLY' && Number(rule.get('INTERVAL')) > 1;
    return skipsWeeks && !rule.has('WKST') ? [...parts, ['WKST', code]] : parts;
  });
}

/** The lines of a series as Google takes them. */
export function repeatLinesForGoogle(lines: readonly string[]): string[] {
  return mapUntil(nameWeekStart(lines, 'SU'), (wall) => new Date(wall).toISOString().slice(0, 19));
}

/** The lines of a series at Google as they are read here. */
export function repeatLinesFromGoogle(lines: readonly string[]): string[] {
  return mapUntil(nameWeekStart(lines, 'MO'), (moment) => {
    const { date, clock } = localDateTimeOf(`${moment}Z`);
    return `${date}T${clock}${moment.slice(16)}`;
  });
}

/**
 * The lines of a series that ends with a day of the zone in which it takes place, not with a moment as this device's clock
 * shows it. What begins later on that day than the moment is no part of the series.
 */
export function endsByDay(lines: readonly string[], { start }: GoogleEvent, zone: string): string[] {
  const begins = start?.dateTime ? localDateTimeOf(start.dateTime, zone).clock : '00:00';
  return mapTimedUntil(lines, (wall) => {
    const { date, clock } = localDateTimeOf(wall, zone);
    return basicDay(clock < begins ? addDays(date, -1) : date);
  });
}

/** The lines of a series that ends with a day of a zone, with the moment at which that is over there. */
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
