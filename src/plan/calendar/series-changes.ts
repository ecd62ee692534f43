import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween } from '#foundation/dates.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { instanceOriginalDate, seriesStartDate } from './event-form.ts';
import type { GoogleEvent } from './google-event.ts';
import { endsByDay, endsByMoment } from './google-repeat-lines.ts';
import type { MovedSeries } from './moved-series.ts';
import { endRuleBefore, parseRepeatForm } from './repeat-lines.ts';
import { copiedFields, type SeriesException } from './series-exceptions.ts';
import {
  cannotMove,
  dayInNewRule,
  firstOfRule,
  isCountable,
  isOnRule,
  movedDay,
  moveSeries,
  restOfLines,
  type SeriesMove,
  type SeriesScope,
} from './series-moves.ts';
import { asMoments, linesOnOtherDays, seriesTimes } from './series-zones.ts';

// A change to several events of a series gives the same events in every calendar, because it is worked out here for all
// of them. Changing an event and the following ones means that these become a series of their own, all of whose events
// then change.

/** A series with what was changed or cancelled in single events of it. */
export interface WholeSeries {
  event: GoogleEvent;
  exceptions: readonly SeriesException[];
}

/** What somebody has changed in one event of a series, and in which others it is to change as well. */
export interface SeriesChange {
  /** The event as it was before. */
  occurrence: GoogleEvent;
  scope: Exclude<SeriesScope, 'this'>;
  /** The fields with other values. */
  changes: GoogleEvent;
  /** The new recurrence lines, on the days of the plan, if there are any. Empty for an event that no longer repeats. */
  rule?: readonly string[] | undefined;
  /** Whether the events go to another calendar, and whether that is the plan's own. */
  goesTo?: 'own' | 'other' | undefined;
}

/** What has become of a series. */
export interface ChangedSeries extends WholeSeries, Pick<MovedSeries, 'taken'> {
  /** The recurrence lines with which the old series ends, if the changed events are a new one now. */
  ended?: string[] | undefined;
  dayAfter: NonNullable<MovedSeries['dayAfter']>;
}

/** A series with its days counted in one time zone, in which its events change. */
interface CountedSeries {
  zone: string;
  firstDay: DayKey;
  /** The day for which the changed event was planned. */
  planned: DayKey;
  /** When an event takes place that wasn't moved by itself. */
  usual: GoogleEvent;
  lines: readonly string[];
  rule: readonly string[] | undefined;
  exceptions: readonly SeriesException[];
}

/**
 * A series repeats on the clock of the time zone in which it was made, and keeps it if possible, also with new times. A
 * new rule was chosen on the plan's days, and is converted. If it comes together with new times, or if no rule says the
 * same there, the series changes to the plan's time zone, as it does in the plan's own calendar. It then has the hours
 * that the changed event has in the plan.
 */
function countedSeries(
  { event, exceptions }: WholeSeries,
  { occurrence, changes, rule, goesTo }: SeriesChange,
): CountedSeries {
  const here = currentTimeZone();
  const zone = event.start?.timeZone || here;
  const [firstDay, planned] = [seriesStartDate(event, zone), instanceOriginalDate(occurrence, zone)];
  const lines = endsByDay(event.recurrence ?? [], event, zone);
  const home = { zone, firstDay, planned, usual: event, lines, rule, exceptions };
  const plannedHere = instanceOriginalDate(occurrence);
  const later = daysBetween(planned, plannedHere);
  // The plan's own calendar would show it on other days.
  if (goesTo === 'own' && !rule && !isCountable(lines)) throw cannotMove(false);
  if (zone === here) return home;
  const now = { ...occurrence, ...(changes.start && { start: changes.start }) };
  const isAsFarNow = later === daysBetween(seriesStartDate(now, zone), seriesStartDate(now));
  const isRetimed = Boolean(changes.start || changes.end);
  if (goesTo !== 'own') {
    // With its new time, an event can be on another weekday there, though not in the plan. The others would stay.
    const { unit, byDay } = parseRepeatForm(lines, planned);
    const wouldPart = isRetimed && !isAsFarNow && (unit === 'MONTHLY' || byDay.length > 1);
    if (!rule && !wouldPart) return home;
    const ruleThere = rule && !isRetimed && isAsFarNow && linesOnOtherDays(rule, plannedHere, -later);
    if (ruleThere) return { ...home, rule: endsByDay(ruleThere, event, zone) };
  }
  const linesHere = linesOnOtherDays(lines, firstDay, later);
  // A series only goes to another calendar as a whole, or from one event on.
  if (!linesHere && !rule) throw cannotMove(!goesTo);
  return {
    zone: here,
    firstDay: addDays(firstDay, later),
    planned: plannedHere,
    usual: asMoments(seriesTimes(planned, event, {}, zone), zone),
    lines: linesHere ?? [],
    rule,
    exceptions: exceptions.map((exception) => ({ ...exception, day: addDays(exception.day, later) })),
  };
}

/**
 * Whether an event that was moved by itself stays where it is when its series changes. With a new rule, it does if the
 * rule has the day for which it was planned. But if the day on which it is now is new in the rule, the series of the
 * following events begins there.
 */
function staysApart(
  { planned, lines, rule, zone }: CountedSeries,
  { occurrence, scope, changes }: SeriesChange,
): boolean {
  if (changes.start || changes.end) return false;
  if (!rule?.length) return !rule;
  const now = seriesStartDate(occurrence, zone);
  const isNewDay = isOnRule(rule, planned, now) && !isOnRule(lines, planned, now);
  return isOnRule(rule, planned, planned) && !(scope === 'following' && isNewDay);
}

/**
 * How a series continues with a rule that was chosen for one of its events. It takes place on the day of that event,
 * and starts with the first such day from `earliest` on. Without a rule, only that event is left.
 */
function ruledAnew(rule: readonly string[], from: DayKey, to: DayKey, earliest: DayKey): SeriesMove {
  const firstDay = rule.length ? firstOfRule(rule, to, earliest) : to;
  return { firstDay, lines: [...rule], days: daysBetween(from, to) };
}

/** The plan's day on which the event begins that a series has on a day of its own time zone. */
function dayHere(day: DayKey, series: GoogleEvent, zone: string): DayKey {
  return seriesStartDate(asMoments(seriesTimes(day, series, {}, zone), zone));
}

/** The fields of an event without some of them. */
function without(event: GoogleEvent, names: readonly string[]): GoogleEvent {
  return Object.fromEntries(Object.entries(event).filter(([name]) => !names.includes(name)));
}

const isAllDay = ({ start }: GoogleEvent) => Boolean(start?.date);

/** The recurrence lines of a series that ends before one of its events. Undefined if nothing is left of it then. */
export function linesBefore(series: GoogleEvent, occurrence: GoogleEvent): string[] | undefined {
  const zone = series.start?.timeZone || currentTimeZone();
  const planned = instanceOriginalDate(occurrence, zone);
  if (planned <= seriesStartDate(series, zone)) return undefined;
  const lines = endRuleBefore(series.recurrence ?? [], planned, true);
  return isAllDay(series) ? lines : endsByMoment(lines, zone);
}

/**
 * Changes several events of a series. Throws if no rule that is known here could describe them afterwards, so that
 * nothing is changed then.
 */
export function changeSeries(whole: WholeSeries, change: SeriesChange): ChangedSeries {
  const { occurrence, scope, goesTo } = change;
  const { recurrence: _, start, end, ...texts } = change.changes;
  const series = countedSeries(whole, change);
  const { zone, planned, usual, rule } = series;
  const ended = scope === 'following' ? linesBefore(whole.event, occurrence) : undefined;
  const from = ended ? planned : series.firstDay;
  const lines = ended ? restOfLines(series.lines, series.firstDay) : series.lines;

  const isApart = staysApart(series, change);
  const to = isApart ? planned : seriesStartDate({ ...occurrence, ...(start && { start }) }, zone);
  const move = rule
    ? ruledAnew(rule, planned, to, addDays(from, daysBetween(planned, to)))
    : moveSeries(lines, from, planned, to);
  const { firstDay, days, taken, extraDays = [] } = move;
  // If only the repetition of all events was changed, they keep their hours, even if this one has others.
  const takesHours = Boolean(start || end) || (!isApart && (scope === 'following' || !rule?.length));
  const times = seriesTimes(firstDay, takesHours ? occurrence : usual, change.changes, zone);
  const isAsBefore =
    !rule &&
    !days &&
    !goesTo &&
    !Object.keys(texts).length &&
    sameJson(times, seriesTimes(from, usual, {}, zone));
  const isSplit = Boolean(ended) && !isAsBefore;

  const nextDay = (day: DayKey): DayKey | undefined => {
    if (!rule) return movedDay(day, move);
    const isThere = day === planned && isOnRule(rule, firstDay, to);
    return isThere ? to : dayInNewRule(rule, firstDay, day, days);
  };
  const replaced = [...Object.keys(texts), ...(takesHours ? ['start', 'end'] : [])];
  const exceptions = new Map<DayKey, SeriesException>();
  for (const exception of rule?.length === 0 ? [] : series.exceptions) {
    if (isSplit && exception.day < planned) continue;
    const day = nextDay(exception.day);
    // What somebody has changed in a single event would be lost.
    if (!day && !rule && exception.changes) throw cannotMove(!goesTo);
    // What was changed now is no longer different in this event.
    const changes =
      exception.changes && without(exception.changes, exception.day === planned ? replaced : []);
    if (!day || (changes && !Object.keys(changes).length)) continue;
    // With a new rule, two may get to the same day. What somebody has changed counts more than what was cancelled.
    if (!exceptions.get(day)?.changes) exceptions.set(day, { ...exception, day, changes });
  }
  for (const day of extraDays) if (!exceptions.has(day)) exceptions.set(day, { day, changes: undefined });

  const now = asMoments(times, zone);
  const changed = {
    exceptions: [...exceptions.values()],
    dayAfter: (day: DayKey) => {
      const before =
        [0, -1, 1].map((by) => addDays(day, by)).find((each) => dayHere(each, usual, zone) === day) ?? day;
      if (isSplit && before < planned) return undefined;
      return dayHere(nextDay(before) ?? addDays(before, days), now, zone);
    },
    taken,
  };
  if (isAsBefore) return { event: { ...whole.event, ...copiedFields(whole.event) }, ...changed };

  // What stays the same keeps the form in which its calendar has it.
  const { start: oldStart, end: oldEnd, recurrence: oldLines } = whole.event;
  const isSameTime =
    zone === (oldStart?.timeZone || currentTimeZone()) &&
    sameJson(times, seriesTimes(series.firstDay, whole.event, {}, zone));
  // A series ends at a moment, after which an event with a later hour would be lost.
  const isSameRule = isSameTime && sameJson(move.lines, series.lines);
  const event = {
    ...copiedFields(rule?.length === 0 ? occurrence : whole.event),
    ...texts,
    ...(isSameTime ? { start: oldStart, end: oldEnd } : times),
    recurrence: isSameRule ? oldLines : isAllDay(times) ? move.lines : endsByMoment(move.lines, zone),
  } as GoogleEvent;
  return { event, ...(isSplit && { ended }), ...changed };
}
