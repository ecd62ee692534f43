import { localDateTimeOf } from './google-event-fields.ts';
import { mapRules } from './repeat-lines.ts';

// Here a series of timed events ends with a day, written YYYYMMDDT235959Z whatever the zone. Google takes such a time
// for a moment in UTC.

const timedUntil = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/;

function mapUntil(lines: readonly string[], change: (until: string[]) => string): string[] {
  return mapRules(lines, (parts) =>
    parts.map(([key, value]) => {
      const until = key === 'UNTIL' && timedUntil.exec(value);
      return [key, until ? change(until.slice(1)) : value];
    }),
  );
}

/** The lines of a series as Google takes them: it ends with the last second of its last day on this device. */
export function repeatLinesForGoogle(lines: readonly string[]): string[] {
  return mapUntil(lines, ([year, month, day]) => {
    const end = new Date(`${year}-${month}-${day}T23:59:59`);
    return end.toISOString().replace(/[-:]|\.\d+/g, '');
  });
}

/** The lines of a series at Google, with the last day on this device on which it can take place. */
export function repeatLinesFromGoogle(lines: readonly string[]): string[] {
  return mapUntil(lines, ([year, month, day, hour, minute, second]) => {
    const { date } = localDateTimeOf(`${year}-${month}-${day}T${hour}:${minute}:${second}Z`);
    return `${date.replaceAll('-', '')}T235959Z`;
  });
}
