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
import { type NewItem, namesDay, newRepeat } from './new-item.ts';

const latestDefaultStart = 23 * 60;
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

/** The time of a new event: the chosen one, else the typed one, else the one for which the sheet was opened. */
export function newEventTime({ event }: Pick<NewItem, 'event'>, line: SmartAddResult): NewEventTime {
  const { place } = event;
  const start = event.start ?? line.scheduledStart ?? place?.start ?? nextHalfHour();
  const minutes = event.minutes ?? line.estimateMin ?? place?.minutes ?? defaultEventMinutes;
  // If only a time is typed, it means the pressed day, not today.
  const typedDay = namesDay(line) || !place ? line.scheduledFor : null;
  const wanted = event.day ?? typedDay ?? place?.day ?? todayKey();
  // A repeating event begins on one of its own days.
  const repeat = newRepeat(event, line);
  const day = (repeat && firstRepeatDayFrom({ ...repeat, n: 1 }, wanted)) ?? wanted;
  const allDay = event.allDay ?? (line.allDay || (place?.allDay === true && !line.scheduledStart));
  const typedDays = line.lastDay && line.scheduledFor ? daysBetween(line.scheduledFor, line.lastDay) : 0;
  return {
    day,
    lastDay: allDay && !repeat ? laterDay(day, event.lastDay ?? addDays(day, typedDays)) : day,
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
