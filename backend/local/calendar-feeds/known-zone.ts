import ICAL from 'ical.js';
import { isValidTimeZone, zoneOffsetMinutes } from '#foundation/dates.ts';

const dayMs = 86_400_000;
const weekMs = 7 * dayMs;

/** A zone of the time-zone database. Calendars should describe every zone that they name, but many don't. */
export class KnownZone extends ICAL.Timezone {
  /** Minutes ahead of UTC, by the moments that were already asked about. */
  readonly #offsets = new Map<number, number>();

  constructor(name: string) {
    super({ tzid: name });
  }

  #offsetAt(moment: number): number {
    const known = this.#offsets.get(moment);
    if (known !== undefined) return known;
    const offset = zoneOffsetMinutes(this.tzid, new Date(moment));
    this.#offsets.set(moment, offset);
    return offset;
  }

  /** How many seconds the zone is ahead of UTC when its clocks show a given time. */
  override utcOffset({ year, month, day, hour, minute }: ICAL.Time): number {
    const wall = Date.UTC(year, month - 1, day, hour, minute);
    // A long series asks for this thousands of times, and the clocks change in very few weeks. So a whole week is
    // checked at once.
    const week = Math.floor(wall / weekMs) * weekMs;
    const before = this.#offsetAt(week - dayMs);
    if (before === this.#offsetAt(week + weekMs + dayMs)) return before * 60;
    return this.#offsetAt(wall - this.#offsetAt(wall) * 60_000) * 60;
  }
}

/** Makes it possible to read times in zones that a calendar names without describing them. */
export function registerNamedZones(calendar: string): void {
  for (const [, name = ''] of calendar.matchAll(/;TZID="?([^":;\r\n]+)/g)) {
    if (!ICAL.TimezoneService.has(name) && isValidTimeZone(name)) {
      ICAL.TimezoneService.register(new KnownZone(name), name);
    }
  }
}
