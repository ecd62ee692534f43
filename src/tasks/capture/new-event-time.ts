import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { minutesNow, minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { firstRepeatDayFrom } from '#plan/tasks/repeat-rules.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import { type NewItem, newRepeat } from './new-item.ts';
import { namesDay } from './typed-task.ts';

const latestDefaultStart = 23 * 60;
const defaultEventMinutes = 60;

/** When a new event is, and how it repeats. */
export interface NewEventTime {
  /** The day that was asked for. */
  wanted: DayKey;
  /** That day, or the next one of its rule. */
  day: DayKey;
  allDay: boolean;
  start: ClockTime;
  /** In hours since the day began, as it can be on the next day. */
  end: ClockTime;
  minutes: number;
  repeat: RepeatRule | null;
}

/** The next half hour, but no later than 11 p.m. */
function nextHalfHour(now: number = minutesNow()): ClockTime {
  return padClock(Math.min(latestDefaultStart, Math.ceil((now + 1) / 30) * 30));
}

/** The day on which a repeating event begins: the first one of its own. */
const firstDayOf = (repeat: RepeatRule, from: DayKey): DayKey =>
  firstRepeatDayFrom({ ...repeat, n: 1 }, from) ?? from;

/** The time of a new event: the chosen one, else the typed one, else the one for which the sheet was opened. */
export function newEventTime({ event }: Pick<NewItem, 'event'>, line: SmartAddResult): NewEventTime {
  const { place } = event;
  const start = event.start ?? line.scheduledStart ?? place?.start ?? nextHalfHour();
  const minutes = event.minutes ?? line.estimateMin ?? place?.minutes ?? defaultEventMinutes;
  // If only a time is typed, it means the pressed day, not today.
  const typedDay = namesDay(line) || !place ? line.scheduledFor : null;
  const wanted = event.day ?? typedDay ?? place?.day ?? todayKey();
  const repeat = newRepeat(event, line, wanted);
  return {
    wanted,
    day: repeat ? firstDayOf(repeat, wanted) : wanted,
    allDay: event.allDay ?? (place?.allDay === true && !line.scheduledStart),
    start,
    minutes,
    repeat,
    end: padClock(minutesOf(start) + minutes),
  };
}
