import { localDateTimeOf } from './google-event-fields.ts';
import { mapRules } from './repeat-lines.ts';

// A series of timed events ends at a moment. Google writes it in UTC; here it is written as this device's clock shows it,
// so that its first characters name the last day.

const timedUntil = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/;

function mapUntil(lines: readonly string[], change: (until: string) => string): string[] {
  return mapRules(lines, (parts) =>
    parts.map(([key, value]) => {
      if (key !== 'UNTIL' || !timedUntil.test(value)) return [key, value];
      const until = change(value.replace(timedUntil, '$1-$2-$3T$4:$5:$6'));
      return [key, `${until.replace(/[-:]/g, '')}Z`];
    }),
  );
}

/** The lines of a series as Google takes them. */
export function repeatLinesForGoogle(lines: readonly string[]): string[] {
  return mapUntil(lines, (wall) => new Date(wall).toISOString().slice(0, 19));
}

/** The lines of a series at Google as they are read here. */
export function repeatLinesFromGoogle(lines: readonly string[]): string[] {
  return mapUntil(lines, (moment) => {
    const { date, clock } = localDateTimeOf(`${moment}Z`);
    return `${date}T${clock}${moment.slice(16)}`;
  });
}
