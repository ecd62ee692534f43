import type { ClockTime, Weekday } from '#foundation/basic-types.ts';
import { weekdayOf } from '#foundation/dates.ts';
import type { TimeBlock, ZoneWindow } from '#plan/document/calendar-types.ts';
import { occurrenceKey, weekOrderKey } from './zones.ts';

/** Hours that a zone has on some weekdays. */
export interface ZoneHours {
  days: Weekday[];
  start: ClockTime;
  end: ClockTime;
}

/** The weekly windows of a zone. A zone without stored windows has its hours on each of its days. */
export function zoneWindows({ windows, repeat, date, start, end }: TimeBlock): ZoneWindow[] {
  const days = repeat?.length ? repeat : [weekdayOf(date)];
  return windows ?? days.map((day) => ({ id: `w${day}`, day, start, end }));
}

const inWeekOrder = (windows: readonly ZoneWindow[]) =>
  [...windows].sort((a, b) => weekOrderKey(a) - weekOrderKey(b));

/** Windows by their hours, from Monday on. */
export function groupZoneWindows(windows: readonly ZoneWindow[]): ZoneHours[] {
  const groups = new Map<string, ZoneHours>();
  for (const { day, start, end } of inWeekOrder(windows)) {
    const key = `${start}–${end}`;
    const group = groups.get(key) ?? { days: [], start, end };
    groups.set(key, { ...group, days: [...group.days, day] });
  }
  return [...groups.values()];
}

/**
 * The windows for some hours. A window that existed before keeps its id even if its hours have changed, because its
 * moved and skipped days are stored under that id.
 */
export function windowsOfHours(
  groups: readonly ZoneHours[],
  before: readonly ZoneWindow[],
  makeId: () => string,
): ZoneWindow[] {
  const wanted = new Map<string, Omit<ZoneWindow, 'id'>>();
  for (const { days, start, end } of groups) {
    if (!start || !end || start === end) continue;
    for (const day of days) wanted.set(`${day} ${start}–${end}`, { day, start, end });
  }
  const free = new Set(before);
  const take = (isLike: (window: ZoneWindow) => boolean) => {
    const found = [...free].find(isLike);
    if (found) free.delete(found);
    return found?.id;
  };
  const exact = [...wanted.values()].map((hours) => ({
    hours,
    id: take(({ day, start, end }) => day === hours.day && start === hours.start && end === hours.end),
  }));
  const windows = exact.map(({ hours, id }) => ({
    id: id ?? take(({ day }) => day === hours.day) ?? makeId(),
    ...hours,
  }));
  return inWeekOrder(windows);
}

type MovedDays = NonNullable<TimeBlock['moved']>;

/**
 * The moved days of a zone, stored under keys that name the window. The keys of a zone without windows only name the
 * day.
 */
export function movedByWindow(moved: MovedDays): MovedDays {
  return Object.fromEntries(
    Object.entries(moved).map(([key, to]) => [
      key.includes('#') ? key : occurrenceKey(key, `w${weekdayOf(key)}`),
      to,
    ]),
  );
}

/** The moved days of a zone, without those of windows that it no longer has. */
export function movedOfWindows(moved: MovedDays, windows: readonly ZoneWindow[]): MovedDays {
  const ids = new Set(windows.map(({ id }) => id));
  return Object.fromEntries(
    Object.entries(movedByWindow(moved)).filter(([key]) => ids.has(key.slice(key.indexOf('#') + 1))),
  );
}
