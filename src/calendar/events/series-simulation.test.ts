import { expect, test } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, padClock, todayKey, weekdayOf } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import '#kit/google-account.ts';
import { randomFrom } from '#kit/simulated-time.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { calendarEventId, eventsOnDate } from '#plan/calendar/calendar-events.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { EventTime } from '#plan/calendar/moved-event-times.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { MovedSeries } from '#store/operations/calendar/changed-event-ids.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteFollowing, moveRecurringEvent } from './recurring-events.ts';

// The same series is in the plan's own calendar and in a simulated Google calendar, which computes its days with a
// library for recurrence rules. Its events are moved and deleted in both. Both must always show the same: the moved
// event at its new time, and the others either in place or moved by the same distance.
//
// A seed makes a run repeatable: ORVANE_SERIES_SEED=1 ORVANE_SERIES_RUNS=500 tries many.

const { ORVANE_SERIES_SEED: first = 1, ORVANE_SERIES_RUNS: runs = 12 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

const google = 'primary';
const client = googleClient();

const zones = [
  'Pacific/Honolulu',
  'America/Los_Angeles',
  'America/St_Johns',
  'UTC',
  'Europe/Zurich',
  'Asia/Kolkata',
  'Asia/Tokyo',
  'Pacific/Auckland',
];
const codes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** A source of random choices that are determined by a seed. */
class Chance {
  readonly #random: () => number;

  constructor(seed: number) {
    this.#random = randomFrom(seed);
  }

  number(least: number, most: number): number {
    return least + Math.floor(this.#random() * (most - least + 1));
  }

  of<Item>(items: readonly Item[]): Item {
    const item = items[this.number(0, items.length - 1)];
    if (item === undefined) throw new Error('The list to choose from is empty.');
    return item;
  }

  times(): Pick<EventTime, 'start' | 'end'> {
    // Avoids times that are skipped when the clocks change.
    const start = this.of([0, this.number(4 * 2, 22 * 2)]) * 30;
    return { start: padClock(start), end: padClock(start + 60) };
  }

  rule(start: DayKey, isTimed: boolean): string {
    const unit = this.of(['DAILY', 'WEEKLY', 'WEEKLY', 'WEEKLY', 'MONTHLY', 'MONTHLY', 'YEARLY']);
    const parts = [`FREQ=${unit}`];
    const interval = this.of([1, 1, 2, 2, 3]);
    if (interval > 1) parts.push(`INTERVAL=${interval}`);
    const code = codes[weekdayOf(start)] ?? '';
    const week = Math.ceil(Number(start.slice(8)) / 7);
    if (unit === 'WEEKLY' && this.of([true, true, false])) {
      const days = codes.filter((each) => each === code || this.number(0, 3) === 0);
      parts.push(`BYDAY=${days}`);
      if (this.number(0, 2) === 0) parts.push(`WKST=${this.of(codes)}`);
    }
    if (unit === 'MONTHLY') {
      const isLast = addDays(start, 7).slice(0, 7) !== start.slice(0, 7);
      parts.push(
        this.of([
          `BYMONTHDAY=${Number(start.slice(8))}`,
          `BYDAY=${isLast ? -1 : week}${code}`,
          `BYDAY=${week}${code}`,
        ]),
      );
    }
    const end = this.of(['never', 'count', 'until']);
    if (end === 'count') parts.push(`COUNT=${this.number(2, 12)}`);
    if (end === 'until') {
      const until = addDays(start, this.number(1, 120)).replaceAll('-', '');
      parts.push(`UNTIL=${until}${isTimed ? 'T235959Z' : ''}`);
    }
    return `RRULE:${parts.join(';')}`;
  }
}

const atOf = ({ date, start }: EventTime) => `${date} ${start ?? ''}`.trim();
const inOrder = (events: readonly CalendarEvent[]) =>
  events.toSorted((a, b) => (atOf(a) < atOf(b) ? -1 : atOf(a) > atOf(b) ? 1 : 0));

/** The same series in both calendars. */
class Twins {
  readonly store: PlanStore = makeStore();
  readonly #first = addDays(todayKey(), -20);
  /** After all clock changes of the year, and after the days for which the plan stores copies. */
  readonly #last = addDays(todayKey(), 360);

  constructor() {
    client.useLocal(makeLocalCalendarSource(this.store));
  }

  async make(body: GoogleEvent): Promise<void> {
    await client.saveRaw(localCalendarId, null, structuredClone(body));
    await client.saveRaw(google, null, body);
  }

  here(): CalendarEvent[] {
    const days = Array.from({ length: 381 }, (_, ahead) => addDays(this.#first, ahead));
    // Cloned, because the plan changes its records in place.
    return inOrder(structuredClone(days.flatMap((day) => eventsOnDate(this.store.data, day))));
  }

  async there(): Promise<CalendarEvent[]> {
    const events = await client.listEvents(google, this.#first, this.#last);
    return inOrder(
      events
        .flatMap((event) => importGoogleEvent(event, google, ''))
        .filter(({ date }) => date >= this.#first && date <= this.#last),
    );
  }
}

/** A change to one event of a series, in either calendar. */
interface Change {
  scope: SeriesScope;
  /** The new time, or undefined to delete the event. */
  to: EventTime | undefined;
}

/** Applies a change. Returns which events moved along, or the reason why it was refused. */
async function change(
  event: CalendarEvent,
  { scope, to }: Change,
): Promise<MovedSeries | string | undefined> {
  const { sourceId } = event;
  const id = calendarEventId(event);
  try {
    if (to) return await moveRecurringEvent(event, scope, to);
    if (scope === 'this') await client.deleteEventNotify(sourceId, id, false);
    else await deleteFollowing(sourceId, await client.getEvent(sourceId, id), false);
    return undefined;
  } catch (error) {
    return (error as Error).message;
  }
}

/** The expected days of a series after one of its events was changed. */
function daysAfterwards(
  before: readonly CalendarEvent[],
  event: CalendarEvent,
  { scope, to }: Change,
  moved: MovedSeries | undefined,
  changed: readonly CalendarEvent[],
): string[] {
  const isSame = ({ seriesId }: CalendarEvent) => seriesId === event.seriesId;
  return before
    .flatMap((each): string[] => {
      const { date } = each;
      if (each.id === event.id) return to ? [atOf(to)] : [];
      const isChanged = to && changed.some(({ id }) => id === each.id);
      if (!isSame(each) || scope === 'this' || isChanged) return [atOf(each)];
      const isEarlier = scope === 'following' && date < event.date;
      if (!to || !moved) return isEarlier ? [atOf(each)] : [];
      if (isEarlier && date < to.date) return [atOf(each)];
      const isMoved = moved.only === undefined || weekdayOf(date) === moved.only;
      // The rest of the series now starts earlier, and replaces the events that were there.
      if (isEarlier && isMoved) return [];
      return [atOf({ date: isMoved ? addDays(date, moved.days) : date, start: to.start ?? null })];
    })
    .sort();
}

test.each(seeds)('a series takes place on the same days here and at Google (seed %i)', async (seed) => {
  const chance = new Chance(seed);
  const zone = chance.of(zones);
  // The plan's zone counts, wherever the device is.
  setClock('2026-03-02T12:00:00Z', zone);
  const twins = new Twins();
  const date = addDays(todayKey(), chance.number(-15, 20));
  const isTimed = chance.number(0, 3) > 0;
  const { start, end } = chance.times();
  const rule = chance.rule(date, isTimed);
  const at = (clock: string | null | undefined) => ({ dateTime: `${date}T${clock}:00`, timeZone: zone });
  await twins.make({
    summary: 'Choir',
    recurrence: [rule],
    start: isTimed ? at(start) : { date },
    end: isTimed ? at(end) : { date: addDays(date, 1) },
  });
  const story = [`${zone}: ${rule} from ${date} ${isTimed ? start : ''}`];
  const expectSame = async () => {
    const [here, there] = [twins.here(), await twins.there()];
    expect(here.map(atOf), story.join('\n')).toEqual(there.map(atOf));
    return [here, there] as const;
  };

  let isOneChanged = false;
  let isOver = false;
  for (let step = 1; step <= 4 && !isOver; step++) {
    setClock(`2026-03-02T12:0${step}:00Z`, zone);
    const [before, there] = await expectSame();
    if (!before.length) return;
    const event = chance.of(before);
    const [same, another] = there.filter((other) => atOf(other) === atOf(event));
    if (!same) throw new Error('The event is missing at Google.');
    // If two events are at the same time, it isn't clear which of them corresponds to this one.
    if (another) continue;
    const times = chance.of([{ start: event.start, end: event.end }, chance.times()]);
    const to: EventTime = {
      date: addDays(event.date, chance.number(-6, 6)),
      ...(isTimed ? times : { start: null }),
    };
    const isDeleted = chance.number(0, 5) === 0;
    // Google identifies single changes by their originally planned times, and in a daily series every day is such a time
    // both before and after a move.
    const canChangeOne = !rule.includes('DAILY');
    const others = isDeleted ? (['following'] as const) : (['all', 'following'] as const);
    const scope = chance.of<SeriesScope>(canChangeOne ? ['this', ...others] : others);
    if (scope === 'this' && !isDeleted && atOf(to) === atOf(event)) continue;
    // If a changed event returned to a time that it had before, Google would identify it by that time again.
    isOver = isOneChanged && scope !== 'this';
    isOneChanged ||= scope === 'this';
    const what: Change = { scope, to: isDeleted ? undefined : to };
    story.push(`${atOf(event)} ${isDeleted ? 'deleted' : `to ${atOf(to)}`} with ${scope}`);

    const changed = twins.store.changedCopies(event.seriesId).filter(({ id }) => id !== event.id);
    const [own, other] = [await change(event, what), await change(same, what)];
    const told = story.join('\n');
    if (typeof own === 'string' || typeof other === 'string') {
      expect(own, told).toBe(other);
      story.push('  refused');
      continue;
    }
    if (own) twins.store.succeedSeries(own, scope === 'this' ? undefined : changed);
    // The series already has events on that weekday.
    if (own?.taken !== undefined) {
      if (event.seriesOwn) return;
      continue;
    }
    const [firstSeen, lastSeen] = [addDays(todayKey(), -13), addDays(todayKey(), 350)];
    const isInSight = (each: string) => each >= firstSeen && each < lastSeen;
    const after = twins.here().map(atOf).filter(isInSight);
    if (!isDeleted && isInSight(to.date)) expect(after, told).toContain(atOf(to));
    // The originally planned day decides which other events move along.
    if (event.seriesOwn || (isDeleted && changed.length)) continue;
    // In a monthly series, the other events move to the same weekday or the same day of their month.
    if (scope !== 'this' && !isDeleted && /MONTHLY|YEARLY/.test(rule)) continue;
    const expected = daysAfterwards(before, event, what, own, changed).filter(isInSight);
    // After the events of one weekday have moved, they may come before or after the others for the first time.
    if (own?.only === undefined) expect(after, told).toEqual(expected);
    else expect(after, told).toEqual(expect.arrayContaining(expected.slice(4, -4)));
  }
  await expectSame();
});

test.each(seeds)(
  'a series that changes its calendar keeps its days, and is there once (seed %i)',
  async (seed) => {
    const chance = new Chance(seed);
    const zone = chance.of(zones);
    setClock('2026-03-02T12:00:00Z', zone);
    const twins = new Twins();
    const date = addDays(todayKey(), chance.number(-15, 20));
    const { start, end } = chance.times();
    const rule = chance.rule(date, true);
    const at = (clock: string | null | undefined) => ({ dateTime: `${date}T${clock}:00`, timeZone: zone });
    let { id } = await client.saveRaw(google, null, {
      summary: 'Choir',
      recurrence: [rule],
      start: at(start),
      end: at(end),
    });
    const events = await twins.there();
    if (events.length > 1) await client.deleteEvent(google, chance.of(events).id);

    const days = async () => ({
      [localCalendarId]: twins.here().map(atOf),
      [google]: (await twins.there()).map(atOf),
    });
    const told = `${zone}: ${rule} from ${date} ${start}`;
    let before = await days();
    for (const [from, to] of [
      [google, localCalendarId],
      [localCalendarId, google],
    ] as const) {
      standIn.faults.add({
        fault: 500,
        at: 'googleCalendar',
        method: chance.of(['DELETE', 'POST']),
        times: 1,
      });
      const move = async () => {
        id = (await client.moveEvent(from, id, to)).id;
      };
      await move().catch(async () => {
        expect(await days(), told).toEqual(before);
        await move();
      });
      standIn.faults.clear();
      const after = await days();
      expect(after, told).toEqual({ [to]: before[from], [from]: [] });
      before = after;
    }
  },
);
