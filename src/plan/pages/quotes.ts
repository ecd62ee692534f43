import { daysBetween } from '#foundation/dates.ts';
import { deviceDay } from './device-days.ts';

const minuteMs = 60_000;

/** The quotes of a quotes block: one in each line that is not blank. */
export function quoteLines(lines: unknown): string[] {
  return typeof lines === 'string' ? lines.split('\n').flatMap((line) => line.trim() || []) : [];
}

/** The index of the quote to show. It changes every `everyMinutes` minutes, or every day if that is 0. */
export function quoteIndex(count: number, everyMinutes: number, now: Date = new Date()): number {
  const periods =
    everyMinutes > 0
      ? Math.floor(now.getTime() / (everyMinutes * minuteMs))
      : daysBetween('1970-01-01', deviceDay(now));
  return periods % count;
}
