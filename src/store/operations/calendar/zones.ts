import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey, weekdayOf } from '#foundation/dates.ts';
import { sameContent } from '#foundation/plain-values.ts';
import { recordById } from '#foundation/records.ts';
import { groupZoneWindows, zoneWindows } from '#plan/calendar/zone-hours.ts';
import { occurrenceKey, type ZoneTime } from '#plan/calendar/zones.ts';
import type { TimeBlock, ZoneWindow } from '#plan/document/calendar-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Dedicated zones: hours kept for some lists, pillars or habits. */
export const zoneOperations = {
  addTimeBlock(this: PlanStore, fields: Omit<TimeBlock, 'id' | 'hue'> & { hue?: number }): TimeBlock {
    this.checkpoint('Made a dedicated zone');
    const zone: TimeBlock = { hue: 160, ...withoutAbsent(fields), id: this.id('tb') };
    this.data.timeBlocks ??= [];
    this.data.timeBlocks.push(zone);
    return zone;
  },

  updateTimeBlock(this: PlanStore, id: string, changes: Changes<TimeBlock>): void {
    const zone = this.edit('timeBlocks', id);
    if (!zone) return;
    this.checkpoint('Changed a dedicated zone');
    const hours = groupZoneWindows(zoneWindows(zone));
    assignChanges(zone, changes);
    // Whoever gives new hours to a zone that has ended wants it to be held again.
    const hasNewHours = !sameContent(hours, groupZoneWindows(zoneWindows(zone)));
    if (hasNewHours && zone.until && zone.until < todayKey()) delete zone.until;
  },

  /** Moves a zone that is held on a day, or one of its windows, to another day and time: always or only once. */
  moveTimeBlock(
    this: PlanStore,
    id: string,
    from: DayKey,
    to: ZoneTime,
    scope: 'all' | 'one',
    windowId?: string,
  ): void {
    const zone = this.edit('timeBlocks', id);
    if (!zone) return;
    this.checkpoint('Moved a dedicated zone');
    const { date, start, end } = to;
    const window = recordById(zone.windows, windowId);
    const moved = window ?? zone;
    const key = window ? occurrenceKey(from, window.id) : from;
    if (scope !== 'all' && (window || zone.repeat?.length)) {
      zone.moved = { ...zone.moved, [key]: { date, start, end } };
    } else {
      Object.assign(moved, { start, end });
      // It had been moved on this day only; now it moves with the others.
      delete zone.moved?.[key];
      if (date !== from) {
        if (window || zone.repeat?.length) takeOccurrencesAlong(zone, daysBetween(from, date), window);
        if (window) window.day = weekdayOf(date);
        else if (zone.repeat?.length) zone.repeat = shiftWeekdays(zone.repeat, from, date);
      }
      if (!window && !zone.repeat?.length) zone.date = date;
    }
  },

  /** Deletes a zone, or leaves it out on one day; the built-in zone can only be left out. */
  deleteTimeBlock(this: PlanStore, id: string, day?: DayKey, windowId?: string): void {
    const zone = this.edit('timeBlocks', id);
    if (!zone || (zone.dns && !day)) return;
    this.deletion('Deleted a dedicated zone');
    if (day && (zone.windows || zone.repeat?.length)) {
      const key = zone.windows && windowId ? occurrenceKey(day, windowId) : day;
      zone.skip = [...new Set([...(zone.skip ?? []), key])];
      if (!zone.windows) delete zone.moved?.[day];
    } else this.data.timeBlocks = this.data.timeBlocks?.filter((other) => other !== zone) ?? [];
  },
};

/**
 * Moves the exceptions of a zone, or of one of its windows, along to its new days: what was moved or left out on single
 * days.
 */
function takeOccurrencesAlong(zone: TimeBlock, days: number, window: ZoneWindow | undefined): void {
  const keyAfter = (key: string) => {
    const [day = '', windowId] = key.split('#');
    if (!window) return addDays(day, days);
    return windowId === window.id ? occurrenceKey(addDays(day, days), windowId) : key;
  };
  if (zone.moved) {
    zone.moved = Object.fromEntries(Object.entries(zone.moved).map(([key, to]) => [keyAfter(key), to]));
  }
  // Where a day was left out as a whole, it stays left out for the other windows.
  const wholeDays = (zone.skip ?? []).flatMap((key) =>
    window && !key.includes('#') && weekdayOf(key) === window.day
      ? [occurrenceKey(addDays(key, days), window.id)]
      : [],
  );
  if (zone.skip) zone.skip = [...new Set([...zone.skip.map(keyAfter), ...wholeDays])];
}

function shiftWeekdays(days: readonly Weekday[], from: DayKey, to: DayKey): Weekday[] {
  const ahead = weekdayOf(to) - weekdayOf(from) + 7;
  return [...new Set(days.map((day) => ((day + ahead) % 7) as Weekday))].sort((a, b) => a - b);
}
