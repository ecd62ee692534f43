import ICAL from 'ical.js';
import { momentOnClock } from '#foundation/dates.ts';
import type { GoogleEvent, GoogleEventTime } from '#plan/calendar/google-event.ts';
import type { KeptCalendar, KeptEvent, KeptOccurrence } from './content.ts';
import { lengthOf, momentOfTime, shiftTime, wallOf } from './event-times.ts';
import { merge } from './merge.ts';
import { invalid } from './refusals.ts';

/** How many days or months are tried for one series. Some rules fit no day at all, and would be tried forever. */
const mostSteps = 5000;
const longestInterval = 1000;

/** The turns of a rule, as far as they are found with so many steps. */
class Turns extends ICAL.RecurIterator {
  #steps = 0;

  /** Whether turns may be missing at the end. */
  get isGivenUp(): boolean {
    return this.#steps > mostSteps;
  }

  override check_contracting_rules(): boolean {
    if (++this.#steps > mostSteps) throw new RangeError('This rule hardly ever fits.');
    return super.check_contracting_rules();
  }

  take(): ICAL.Time | null {
    try {
      return this.next();
    } catch (error) {
      if (this.isGivenUp) return null;
      throw error;
    }
  }
}

function turnsOf({ recur }: SeriesRule, first: string): Turns {
  const dtstart = ICAL.Time.fromString(first, undefined);
  // Without an end, the search for a first day would go on for thousands of years.
  recur.until = ICAL.Time.fromData({ year: dtstart.year + 50, month: 1, day: 1 });
  return new Turns({ rule: recur, dtstart });
}

/** The rule of a series without its end. That is a moment in UTC, and is checked separately. */
interface SeriesRule {
  recur: ICAL.Recur;
  until: string;
}

function readRule(lines: readonly string[], start: GoogleEventTime): SeriesRule | undefined {
  const line = lines.find((each) => each.startsWith('RRULE:'))?.slice('RRULE:'.length);
  if (!line) return undefined;
  const parts = line.split(';').filter((part) => !part.startsWith('UNTIL='));
  // The library would move February 29 to March 1 in other years.
  const isPlainYearly = parts.includes('FREQ=YEARLY') && !parts.some((part) => part.startsWith('BY'));
  if (isPlainYearly && start.date?.endsWith('-02-29')) parts.push('BYMONTH=2', 'BYMONTHDAY=29');
  const until = /(?:^|;)UNTIL=([^;]*)/.exec(line)?.[1] ?? '';
  const recur = ICAL.Recur.fromString(parts.join(';'));
  if (!recur.freq || recur.interval > longestInterval || (until && !/^\d{8}(T\d{6}Z)?$/.test(until))) {
    throw new Error('The rule is malformed.');
  }
  return { recur, until };
}

/** Refuses the lines of a series that Google would not accept. */
export function checkRecurrence(lines: unknown, start: GoogleEventTime): void {
  const known = /^(RRULE|EXDATE|RDATE)[:;]/;
  try {
    if (!Array.isArray(lines) || !lines.every((line) => typeof line === 'string' && known.test(line)))
      throw lines;
    const rule = readRule(lines, start);
    const turns = rule && turnsOf(rule, start.date ?? (start.dateTime ?? '').slice(0, 19));
    // The first turn is the start itself, whatever the rule says.
    if (turns?.take() && !turns.take() && turns.isGivenUp) throw lines;
  } catch {
    throw invalid('Invalid recurrence rule.');
  }
}

/** The days or moments in the lines of a kind, in the form that the ids of a series' events use. */
function namedTimes(lines: readonly string[], kind: string, zone: string): string[] {
  return lines
    .filter((line) => line.startsWith(kind))
    .flatMap((line) => {
      const [head = '', values = ''] = line.split(':');
      const named = /TZID=([^;:]+)/.exec(head)?.[1] ?? zone;
      return values
        .split(',')
        .map((value) => (/T\d{6}$/.test(value) ? idTimeOf(fromBasic(value), named) : value));
    });
}

/** Turns "20260304T190000" into "2026-03-04T19:00:00". */
const fromBasic = (text: string): string =>
  text.replace(/^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)$/, '$1-$2-$3T$4:$5:$6');

const toBasic = (text: string): string => text.replace(/[-:]|\.\d+/g, '');

const idTimeOf = (wall: string, zone: string): string => toBasic(momentOnClock(wall, zone).toISOString());

/** The times of a series up to a moment, each with the part of an id that stands for it. */
function* timesOf(
  series: KeptEvent,
  until: number,
  calendarZone: string,
): Generator<[string, GoogleEventTime]> {
  const { start = {}, recurrence = [] } = series;
  const zone = start.timeZone ?? calendarZone;
  const rule = readRule(recurrence, start);
  const left = new Set(namedTimes(recurrence, 'EXDATE', zone));
  const single = rule ? [] : [toBasic(start.date ?? start.dateTime ?? '')];
  for (const name of [...single, ...namedTimes(recurrence, 'RDATE', zone)]) {
    const moment = momentOfId(`_${name}`, calendarZone);
    if (left.has(name) || moment >= until) continue;
    // The rule may give the same time, which must not come twice.
    left.add(name);
    const time = start.date ? { date: wallOf(new Date(moment), calendarZone).slice(0, 10) } : undefined;
    yield [name, time ?? { ...start, dateTime: new Date(moment).toISOString() }];
  }
  const first = start.date ?? wallOf(new Date(start.dateTime ?? ''), zone);
  const turns = rule && turnsOf(rule, first);
  for (let next = turns?.take()?.toString(); next; next = turns?.take()?.toString()) {
    const time: GoogleEventTime = start.date
      ? { date: next }
      : { ...start, dateTime: momentOnClock(next, zone).toISOString() };
    const name = toBasic(time.date ?? time.dateTime ?? '');
    if (momentOfTime(time, calendarZone) >= until || isPast(name, rule?.until)) return;
    if (!left.has(name)) yield [name, time];
  }
}

function isPast(name: string, until: string | undefined): boolean {
  if (!until) return false;
  // If only one of the two has a time of day, only the days are compared.
  const length = Math.min(name.length, until.length);
  return name.slice(0, length) > until.slice(0, length);
}

/** The events of a series that begin before a moment. Changed and cancelled ones are as they are now. */
export function occurrencesOf(calendar: KeptCalendar, series: KeptEvent, until: number): KeptEvent[] {
  const changed = Object.values(calendar.occurrences).filter((each) => each.recurringEventId === series.id);
  // An event that was brought forward may begin before the moment, although it was planned for later.
  const lastOwn = Math.max(until, ...changed.map((each) => momentOfId(each.id, calendar.timeZone) + 1));
  const all = [...timesOf(series, lastOwn, calendar.timeZone)].map(([name, time]) =>
    occurrenceAt(series, `${series.id}_${name}`, time, calendar),
  );
  return all.filter(({ start = {} }) => momentOfTime(start, calendar.timeZone) < until);
}

function occurrenceAt(
  series: KeptEvent,
  id: string,
  time: GoogleEventTime,
  { occurrences }: KeptCalendar,
): KeptEvent {
  const { recurrence: _, start = {}, end = {}, ...common } = series;
  const usual = {
    ...common,
    id,
    recurringEventId: series.id,
    originalStartTime: time,
    start: time,
    end: {
      ...end,
      ...shiftTime(time, lengthOf(start, end)),
      ...(end.timeZone && { timeZone: end.timeZone }),
    },
  };
  return withChange(usual, occurrences[id]);
}

function withChange(usual: KeptEvent, change: KeptOccurrence | undefined): KeptEvent {
  // Nothing is left of a deleted series, even if events in it were changed before.
  if (!change || usual.status === 'cancelled') return usual;
  const { start, end, ...fields } = change;
  return { ...merge(usual, fields), ...(start && { start }), ...(end && { end }) };
}

function momentOfId(id: string, zone: string): number {
  const [, year, month, day, time = ''] = /_(\d{4})(\d\d)(\d\d)(T\d{6}Z)?$/.exec(id) ?? [];
  const date = `${year}-${month}-${day}`;
  if (!time) return momentOnClock(`${date}T00:00:00`, zone).getTime();
  return Date.parse(`${date}${time.replace(/T(\d\d)(\d\d)(\d\d)Z/, 'T$1:$2:$3Z')}`);
}

/** One event of a series by its id; undefined when the series has no event at that time. */
export function occurrenceById(calendar: KeptCalendar, id: string): KeptEvent | undefined {
  const seriesId = /^(.+)_\d{8}(?:T\d{6}Z)?$/.exec(id)?.[1];
  const series = seriesId ? calendar.events[seriesId] : undefined;
  if (!series?.recurrence) return undefined;
  for (const [name, time] of timesOf(series, momentOfId(id, calendar.timeZone) + 1, calendar.timeZone)) {
    if (id === `${series.id}_${name}`) return occurrenceAt(series, id, time, calendar);
  }
  return undefined;
}

/** Whether an event repeats. */
export function isSeries({ recurrence }: GoogleEvent): boolean {
  return Boolean(recurrence?.length);
}
