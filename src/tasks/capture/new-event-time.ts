import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  dateRangeLabel,
  daysBetween,
  minutesNow,
  minutesOf,
  padClock,
  shortDayOrYear,
  todayKey,
  yearIfFar,
} from '#foundation/dates.ts';
import { laterDay } from '#plan/calendar/event-form.ts';
import { firstRepeatDayFrom } from '#plan/tasks/repeat-rules.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import { type NewItem, newRepeat } from './new-item.ts';
import { namesDay } from './typed-task.ts';

const latestDefaultStart = 23 * 60;
const startOnOtherDays: ClockTime = '09:00';
const defaultEventMinutes = 60;

/** The time of a new event. */
export interface NewEventTime {
  day: DayKey;
  /** After `day` only if the event lasts all day on several days. */
  lastDay: DayKey;
  allDay: boolean;
  start: ClockTime;
  /** In hours since the day began, as it can be on the next day. */
  end: ClockTime;
  minutes: number;
}

/** The next half hour, but no later than 11 p.m. */
function nextHalfHour(now: number = minutesNow()): ClockTime {
  return padClock(Math.min(latestDefaultStart, Math.ceil((now + 1) / 30) * 30));
}

/** The last day that a line names. If the event was moved to another day, it still lasts as long, or until that day. */
function typedLastDay({ scheduledFor, lastDay, saysDay }: SmartAddResult, day: DayKey): DayKey {
  if (!scheduledFor || !lastDay) return day;
  return saysDay ? addDays(day, daysBetween(scheduledFor, lastDay)) : lastDay;
}

/** The time of a new event: the chosen one, else the typed one, else the one for which the sheet was opened. */
export function newEventTime({ event }: Pick<NewItem, 'event'>, line: SmartAddResult): NewEventTime {
  const { place } = event;
  const givenStart = event.start ?? line.scheduledStart ?? place?.start;
  const minutes = event.minutes ?? line.estimateMin ?? place?.minutes ?? defaultEventMinutes;
  // If only a time is typed, it means the pressed day, not today.
  const typedDay = namesDay(line) || !place ? line.scheduledFor : null;
  const wanted = event.day ?? typedDay ?? place?.day ?? todayKey();
  // A repeating event begins on one of its own days.
  const repeat = newRepeat(event, line);
  const day = (repeat && firstRepeatDayFrom({ ...repeat, n: 1 }, wanted)) ?? wanted;
  const start = givenStart ?? (day === todayKey() ? nextHalfHour() : startOnOtherDays);
  // Whoever names a day but no time, as for a birthday, means all of it.
  const fillsDay = !givenStart && !line.estimateMin && (place?.allDay === true || typedDay !== null);
  const allDay = event.allDay ?? (line.allDay || fillsDay);
  return {
    day,
    lastDay: allDay && !repeat ? laterDay(day, event.lastDay ?? typedLastDay(line, day)) : day,
    allDay,
    start,
    minutes,
    end: padClock(minutesOf(start) + minutes),
  };
}

/** The days of a new event in words. */
export function eventDaysText({ day, lastDay }: Pick<NewEventTime, 'day' | 'lastDay'>): string {
  return lastDay > day ? dateRangeLabel(day, lastDay) + yearIfFar(lastDay) : shortDayOrYear(day);
}
