import type { ClockTime, DayKey, MinuteStamp, Weekday } from './basic-types.ts';
import { surroundings, Trigger, track } from './signals.ts';
import { plural } from './text.ts';

const dayMs = 86_400_000;

export const shortDayNames = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const;
export const longDayNames = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const;
/** All weekdays, from Sunday on. */
export const everyWeekday: readonly Weekday[] = [0, 1, 2, 3, 4, 5, 6];

const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const;

/** Zones to choose from if the platform has no list. */
export const fallbackTimeZones: readonly string[] = [
  'UTC',
  'America/Los_Angeles',
  'America/Denver',
  'America/Phoenix',
  'America/Chicago',
  'America/New_York',
  'America/Toronto',
  'America/Vancouver',
  'America/Sao_Paulo',
  'Europe/London',
  'Europe/Dublin',
  'Europe/Paris',
  'Europe/Berlin',
  'Europe/Madrid',
  'Europe/Rome',
  'Europe/Warsaw',
  'Europe/Athens',
  'Europe/Moscow',
  'Asia/Dubai',
  'Asia/Kolkata',
  'Asia/Bangkok',
  'Asia/Singapore',
  'Asia/Hong_Kong',
  'Asia/Shanghai',
  'Asia/Tokyo',
  'Asia/Seoul',
  'Australia/Perth',
  'Australia/Sydney',
  'Pacific/Auckland',
];

// Preferences of the open plan. All functions here use them.
let chosenZone: string | undefined;
let twelveHours = true;
let firstWeekday: 0 | 1 = 1;

// Cache of the day of each stored time in the chosen zone, because every redraw asks for the same ones.
const dayOfMoment = new Map<string, DayKey>();
const mostMoments = 100_000;
const daysNearChange = new Map<DayKey, boolean>();

/** Sets the zone, the 12- or 24-hour clock and the first day of the week for all functions here. */
export function setClockPrefs(
  zone?: string | null,
  clock?: string | null,
  weekStartsOn?: number | null,
): void {
  chosenZone = zone && isValidTimeZone(zone) ? zone : undefined;
  twelveHours = clock !== '24h';
  firstWeekday = weekStartsOn === 0 ? 0 : 1;
  keptMinute = Number.NaN;
  dayOfMoment.clear();
  daysNearChange.clear();
  surroundings.note();
}

/** The first day of the week: 0 Sunday or 1 Monday. */
export function weekStartDay(): 0 | 1 {
  return firstWeekday;
}

/** Whether times are written on the 12-hour clock. */
export function isClock12h(): boolean {
  return twelveHours;
}

/** The zone that today and the current time are in: the plan's zone, or else that of the device. */
export function currentTimeZone(): string {
  return chosenZone ?? deviceTimeZone();
}

/** The zone that the device reports, or "UTC". */
export function deviceTimeZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
  } catch {
    return 'UTC';
  }
}

// Cached by zone, because creating a formatter is far more expensive than using it.
const formatters = new Map<string, Intl.DateTimeFormat>();

function formatterOf(zone: string): Intl.DateTimeFormat {
  const known = formatters.get(zone);
  if (known) return known;
  const made = new Intl.DateTimeFormat('en-CA', {
    timeZone: zone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
  formatters.set(zone, made);
  return made;
}

/** Whether the time-zone database knows a zone. */
export function isValidTimeZone(zone: string): boolean {
  try {
    formatterOf(zone);
    return true;
  } catch {
    return false;
  }
}

interface WallClock {
  year: number;
  month: number;
  day: number;
  hour: number;
  minute: number;
}

function wallClockIn(zone: string, moment: Date): WallClock {
  const clock: WallClock = { year: 0, month: 0, day: 0, hour: 0, minute: 0 };
  for (const { type, value } of formatterOf(zone).formatToParts(moment)) {
    if (type in clock) clock[type as keyof WallClock] = Number(value);
  }
  clock.hour %= 24;
  return clock;
}

function wallClock(moment: Date): WallClock {
  if (chosenZone) {
    try {
      return wallClockIn(chosenZone, moment);
    } catch {
      // Formatting fails for moments out of range. The device's clock can still convert them.
    }
  }
  return {
    year: moment.getFullYear(),
    month: moment.getMonth() + 1,
    day: moment.getDate(),
    hour: moment.getHours(),
    minute: moment.getMinutes(),
  };
}

/** By how many minutes the wall clock of a zone is ahead of UTC at a moment. */
export function zoneOffsetMinutes(zone: string, moment: Date = new Date()): number {
  const { year, month, day, hour, minute } = wallClockIn(zone, moment);
  const wall = Date.UTC(year, month - 1, day, hour, minute);
  return Math.round((wall - Math.floor(moment.getTime() / 60_000) * 60_000) / 60_000);
}

/** The moment at which the clocks of a zone show a time. `wall` is written like "2026-03-04T19:00:00". */
export function momentOnClock(wall: string, zone: string): Date {
  const shown = Date.parse(`${wall}Z`);
  const momentAt = (offset: number) => new Date(shown - offset * 60_000);
  // The offset of the first guess can be wrong if the clocks change between the guess and the moment itself.
  const guess = momentAt(zoneOffsetMinutes(zone, new Date(shown)));
  return momentAt(zoneOffsetMinutes(zone, guess));
}

/** Whether two zones show different times at a moment. */
export function zonesDiffer(
  zone: string | null | undefined,
  other: string,
  moment: Date = new Date(),
): boolean {
  if (!zone || zone === other || !isValidTimeZone(zone) || !isValidTimeZone(other)) return false;
  return zoneOffsetMinutes(zone, moment) !== zoneOffsetMinutes(other, moment);
}

/** The city that a zone is named for. */
export function zoneCityName(zone: string): string {
  return zone.slice(zone.lastIndexOf('/') + 1).replaceAll('_', ' ');
}

/** All zones that can be chosen. The current one is included even if the platform doesn't list it. */
export function timeZoneList(current?: string | null): string[] {
  let zones: readonly string[] = [];
  try {
    zones = Intl.supportedValuesOf('timeZone');
  } catch {
    // Older platforms don't have this function.
  }
  if (!zones.length) zones = fallbackTimeZones;
  return current && !zones.includes(current) ? [current, ...zones] : [...zones];
}

const two = (value: number) => String(value).padStart(2, '0');

function keyOfParts(year: number, month: number, day: number): DayKey {
  return `${String(year).padStart(4, '0')}-${two(month)}-${two(day)}`;
}

/** The day of a moment on the plan's wall clock. */
export function localDateKey(moment: Date): DayKey {
  const { year, month, day } = wallClock(moment);
  return keyOfParts(year, month, day);
}

let keptMinute = Number.NaN;
let keptToday: DayKey = '';
const newDays = new Trigger();

/** Today in the plan's zone. */
export function todayKey(): DayKey {
  const now = Date.now();
  const minute = Math.floor(now / 60_000);
  if (minute !== keptMinute) {
    const today = localDateKey(new Date(now));
    // For whoever asks first, the day isn't a new one.
    if (keptToday && today !== keptToday) newDays.note();
    keptToday = today;
    keptMinute = minute;
  }
  track(newDays);
  return keptToday;
}

let keptHour = Number.NaN;
const newHours = new Trigger();

/** The beginning of the current hour on the plan's clock. What is drawn from it is redrawn in the next hour. */
export function thisHour(): Date {
  const minute = Math.floor(Date.now() / 60_000);
  const hour = (minute - wallClock(new Date(minute * 60_000)).minute) * 60_000;
  if (keptHour && hour !== keptHour) newHours.note();
  keptHour = hour;
  track(newHours);
  return new Date(hour);
}

/** The day of a stored value, which is either a day or an ISO time. */
export function dateKeyOf(value: string): DayKey {
  if (!value.includes('T')) return value.slice(0, 10);
  const known = dayOfMoment.get(value);
  if (known) return known;
  const moment = new Date(value);
  const day = Number.isNaN(moment.getTime()) ? value.slice(0, 10) : localDateKey(moment);
  // Without a chosen zone nothing is cached, because the device may travel to another zone while the page is open.
  if (chosenZone && dayOfMoment.size < mostMoments) dayOfMoment.set(value, day);
  return day;
}

/** Whether a day is today. */
export function isToday(day: DayKey): boolean {
  return day === todayKey();
}

/** The UTC midnight of a day. */
export function utcDateOfKey(day: DayKey): Date {
  return new Date(`${day}T00:00:00.000Z`);
}

/** The day of a date at UTC midnight. */
export function keyOfUtcDate(date: Date): DayKey {
  return keyOfParts(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate());
}

/** The midnight of a day in the device's own zone. */
export function localDateOfKey(day: DayKey): Date {
  const date = new Date(2000, 0, 1);
  date.setFullYear(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, Number(day.slice(8, 10)));
  return date;
}

/** The day n days later; n may be negative. */
export function addDays(day: DayKey, n: number): DayKey {
  return keyOfUtcDate(new Date(utcDateOfKey(day).getTime() + n * dayMs));
}

/** Whole days from a to b, positive when a is earlier. */
export function daysBetween(a: DayKey, b: DayKey = todayKey()): number {
  return Math.round((utcDateOfKey(b).getTime() - utcDateOfKey(a).getTime()) / dayMs);
}

/** 0 Sunday to 6 Saturday. */
export function weekdayOf(day: DayKey): Weekday {
  return utcDateOfKey(day).getUTCDay();
}

/**
 * The first day of the week that contains `day`. Weeks start on the day that the person has set, unless `first` says
 * otherwise.
 */
export function weekStart(day: DayKey = todayKey(), first: 0 | 1 = firstWeekday): DayKey {
  return addDays(day, -((weekdayOf(day) - first + 7) % 7));
}

/** The seven days from `start` on. */
export function weekDates(start: DayKey = weekStart()): DayKey[] {
  return Array.from({ length: 7 }, (_, index) => addDays(start, index));
}

/** The initials of the weekdays, starting with the first day of the week. */
export function weekdayInitials(): string[] {
  return shortDayNames.map((_, index) => (shortDayNames[(index + firstWeekday) % 7] ?? '').charAt(0));
}

/** The first day of a day's month. */
export function monthStart(day: DayKey = todayKey()): DayKey {
  return `${day.slice(0, 7)}-01`;
}

/** The number of days in a day's month. */
export function daysInMonth(day: DayKey = todayKey()): number {
  return lengthOfMonth(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1);
}

function lengthOfMonth(year: number, monthIndex: number): number {
  const date = new Date(0);
  date.setUTCFullYear(year, monthIndex + 1, 0);
  return date.getUTCDate();
}

/** The last day of a day's month. */
export function monthEnd(day: DayKey = todayKey()): DayKey {
  return `${day.slice(0, 7)}-${two(daysInMonth(day))}`;
}

/** The day n months later, on the same day of the month or on `dayOfMonth`. In a shorter month it is the last day. */
export function addMonths(day: DayKey, n: number, dayOfMonth: number = dayNumber(day)): DayKey {
  const index = Number(day.slice(5, 7)) - 1 + n;
  const year = Number(day.slice(0, 4)) + Math.floor(index / 12);
  const month = ((index % 12) + 12) % 12;
  return keyOfParts(year, month + 1, Math.min(dayOfMonth, lengthOfMonth(year, month)));
}

/** The Saturday on or after a day. */
export function thisWeekendDay(day: DayKey = todayKey()): DayKey {
  return addDays(day, 6 - weekdayOf(day));
}

/** Minutes after midnight on the plan's wall clock. */
export function minutesNow(moment: Date = new Date()): number {
  const { hour, minute } = wallClock(moment);
  return hour * 60 + minute;
}

/** Hour and minute of a moment on the plan's wall clock. */
export function zoneClockParts(moment: Date): { hour: number; minute: number } {
  const { hour, minute } = wallClock(moment);
  return { hour, minute };
}

/** A moment as a minute on the plan's wall clock. */
export function nowStamp(moment: Date = new Date()): MinuteStamp {
  return stampOf(localDateKey(moment), minutesNow(moment));
}

/**
 * The moment at which the plan's wall clock shows a minute. If the clock shows that minute twice, this is the first
 * time, and if it skips the minute, the next one that it shows. For any other text it is now.
 */
export function stampToLocalDate(stamp: MinuteStamp): Date {
  const wall = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/.test(stamp) ? Date.parse(`${stamp}:00Z`) : Number.NaN;
  if (Number.isNaN(wall)) return new Date();
  const zone = currentTimeZone();
  // The clock may change around that day, so the offsets of the day before and the day after are tried.
  const offsets = [-dayMs, dayMs].map((away) => zoneOffsetMinutes(zone, new Date(wall + away)));
  const moments = offsets.map((offset) => new Date(wall - offset * 60_000));
  const shown = moments.find((moment) => nowStamp(moment) === stamp);
  if (shown) return shown;
  let next = Math.min(...moments.map(Number));
  while (nowStamp(new Date(next)) < stamp) next += 60_000;
  return new Date(next);
}

/** Whether the plan's wall clock changes around a day, for example to daylight saving time. */
function isNearClockChange(day: DayKey): boolean {
  const known = daysNearChange.get(day);
  if (known !== undefined) return known;
  const zone = currentTimeZone();
  const noon = utcDateOfKey(day).getTime() + dayMs / 2;
  const [before, after] = [-dayMs, dayMs].map((away) => zoneOffsetMinutes(zone, new Date(noon + away)));
  daysNearChange.set(day, before !== after);
  return before !== after;
}

/** Returns a minute of a day as the plan's wall clock shows it. If the clock skips that minute, it is a later one. */
export function minuteOnClock(day: DayKey, minute: number): number {
  return isNearClockChange(day) ? minutesNow(stampToLocalDate(stampOf(day, minute))) : minute;
}

/**
 * A day and minutes after midnight as a minute stamp. The time wraps around at midnight, but the day stays the same.
 */
export function stampOf(day: DayKey, minutes: number): MinuteStamp {
  return `${day}T${padClock(((minutes % 1440) + 1440) % 1440)}`;
}

/** Moves a minute stamp by some minutes, to another day if needed. Any other text is returned unchanged. */
export function shiftStamp(stamp: MinuteStamp, minutes: number): MinuteStamp {
  const parts = /^(\d{4}-\d{2}-\d{2})T(\d{2}):(\d{2})/.exec(stamp);
  if (!parts) return stamp;
  const [, day = '', hour, minute] = parts;
  const total = Number(hour) * 60 + Number(minute) + minutes;
  return stampOf(addDays(day, Math.floor(total / 1440)), total);
}

/**
 * The minute that lies some minutes before another one. Whole days before it have the same time of day, while hours and
 * minutes are as long as they really are, even if the clock changes in between.
 */
export function stampBefore(stamp: MinuteStamp, minutes: number): MinuteStamp {
  const wall = shiftStamp(stamp, -minutes);
  const rest = minutes % 1440;
  if (!rest || ![stamp, wall].some((each) => isNearClockChange(each.slice(0, 10)))) return wall;
  const sameClock = stampToLocalDate(shiftStamp(stamp, rest - minutes));
  return nowStamp(new Date(sameClock.getTime() - rest * 60_000));
}

/** A clock time as minutes after midnight. */
export function minutesOf(clock: ClockTime): number {
  const [hour, minute] = clock.split(':');
  return (Number(hour) || 0) * 60 + (Number(minute) || 0);
}

/** Minutes after midnight as a clock time, rounded and never below 0. Hours don't wrap, so 1500 is "25:00". */
export function clockOf(minutes: number): ClockTime {
  return padClock(Math.max(0, Math.round(minutes)));
}

/** Whole minutes after midnight as a clock time. */
export function padClock(minutes: number): ClockTime {
  return `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;
}

/** A clock time as hours with a fraction. */
export function hoursOf(clock: ClockTime): number {
  return minutesOf(clock) / 60;
}

/** Mon */
export function dayNameShort(day: DayKey): string {
  return shortDayNames[weekdayOf(day)] ?? '';
}

/** Monday */
export function dayNameLong(day: DayKey): string {
  return longDayNames[weekdayOf(day)] ?? '';
}

/** 1 to 31 */
export function dayNumber(day: DayKey): number {
  return Number(day.slice(8, 10));
}

/** January */
export function monthName(day: DayKey): string {
  return monthNames[Number(day.slice(5, 7)) - 1] ?? '';
}

const shortMonth = (day: DayKey) => monthName(day).slice(0, 3);

/** Jan 5 */
export function shortDateLabel(day: DayKey): string {
  return `${shortMonth(day)} ${dayNumber(day)}`;
}

const halfYearDays = 183;
const tenMonthsDays = 305;

/**
 * Whether a day can be shown without its year: it is less than half a year away, or in the current year. In January,
 * however, "Dec 31" means the one that has just passed, and in December, "Jan 5" the one to come.
 */
function isClearWithoutYear(day: DayKey, today: DayKey): boolean {
  const distance = Math.abs(daysBetween(today, day));
  return distance < halfYearDays || (day.slice(0, 4) === today.slice(0, 4) && distance < tenMonthsDays);
}

/** What follows a day without a year: nothing if the day is clear without it, otherwise " 2030". */
export function yearIfFar(day: DayKey, today: DayKey = todayKey()): string {
  return isClearWithoutYear(day, today) ? '' : ` ${day.slice(0, 4)}`;
}

/** Jan 5 if the day is clear without its year, otherwise Jan 2030. */
export function monthDayOrYear(day: DayKey, today: DayKey = todayKey()): string {
  return isClearWithoutYear(day, today) ? shortDateLabel(day) : `${shortMonth(day)} ${day.slice(0, 4)}`;
}

/** Mon Jan 5 */
export function shortDayLabel(day: DayKey): string {
  return `${dayNameShort(day)} ${shortDateLabel(day)}`;
}

/** Mon Jan 5 if the day is clear without its year, otherwise Sat Jan 5 2030. */
export function shortDayOrYear(day: DayKey, today: DayKey = todayKey()): string {
  return shortDayLabel(day) + yearIfFar(day, today);
}

/** 1st, 2nd, 3rd, 11th */
export function ordinalText(n: number): string {
  const ending = { 1: 'st', 2: 'nd', 3: 'rd' }[n % 10] ?? 'th';
  return `${n}${n % 100 >= 11 && n % 100 <= 13 ? 'th' : ending}`;
}

/** Monday Jan 5th */
export function longDateLabel(day: DayKey): string {
  return `${dayNameLong(day)} ${shortMonth(day)} ${ordinalText(dayNumber(day))}`;
}

/** Monday Jan 5th if the day is clear without its year, otherwise Saturday Jan 5th 2030. */
export function longDayOrYear(day: DayKey, today: DayKey = todayKey()): string {
  return longDateLabel(day) + yearIfFar(day, today);
}

/** Jan 5–9, or Jan 30 – Feb 2 */
export function dateRangeLabel(from: DayKey, to: DayKey): string {
  const sameMonth = from.slice(0, 7) === to.slice(0, 7);
  return shortDateLabel(from) + (sameMonth ? `–${dayNumber(to)}` : ` – ${shortDateLabel(to)}`);
}

// From how many days on a unit is used, and how many days the unit has. Largest unit first.
const relativeUnits: readonly [from: number, days: number, unit: string][] = [
  [365, 365, 'year'],
  [30, 30, 'month'],
  [14, 7, 'week'],
  [0, 1, 'day'],
];

/** How far a day is from today or another day: today, 3 days ago, in 2 weeks. */
export function relativeDay(day: DayKey, from?: DayKey): string {
  const past = daysBetween(day, from);
  if (past === 0) return 'today';
  if (past === 1) return 'yesterday';
  if (past === -1) return 'tomorrow';
  const distance = Math.abs(past);
  const [, days, unit] = relativeUnits.find(([from]) => distance >= from) ?? [0, 1, 'day'];
  const count = Math.round(distance / days);
  const text = plural(count, unit);
  return past > 0 ? `${text} ago` : `in ${text}`;
}

/** 45m, 2h, 2h 15m */
export function durationLabel(minutes: number): string {
  if (minutes < 60) return `${minutes}m`;
  const hours = `${Math.floor(minutes / 60)}h`;
  return minutes % 60 ? `${hours} ${minutes % 60}m` : hours;
}

/** Hours with a fraction as a time in the person's format: 9 AM, 9:30 PM, 09:30. */
export function clockTextOfHours(hours: number): string {
  const minutes = Math.round(hours * 60);
  if (!twelveHours) return padClock(minutes);
  const hour = Math.floor(minutes / 60);
  const minute = minutes % 60;
  return `${hour % 12 || 12}${minute ? `:${two(minute)}` : ''} ${hour % 24 < 12 ? 'AM' : 'PM'}`;
}

/**
 * A clock time in the person's format. The midnight at the end of a day, "24:00", is written like any other. Other
 * texts are returned unchanged.
 */
export function clockText(clock: ClockTime | null | undefined): string {
  if (!clock) return '';
  if (clock === '24:00') return clockText('00:00');
  const parts = /^(\d{1,2}):(\d{2})$/.exec(clock.trim());
  if (!parts || Number(parts[1]) > 23 || Number(parts[2]) > 59) return clock;
  return clockTextOfHours(Number(parts[1]) + Number(parts[2]) / 60);
}

/** The time of a moment in the person's format, or an empty text if the value isn't a valid date. */
export function clockTextOfMoment(value: Date | string | number): string {
  const moment = new Date(value);
  if (Number.isNaN(moment.getTime())) return '';
  const { hour, minute } = zoneClockParts(moment);
  return clockTextOfHours(hour + minute / 60);
}

/** 9 AM–10:30 AM */
export function clockRange(start: ClockTime, end: ClockTime): string {
  return `${clockText(start)}–${clockText(end)}`;
}
