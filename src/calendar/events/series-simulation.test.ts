import { beforeAll, expect, test, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { noteUnsentEvent } from '#cloud/google/unsent-events.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, padClock, todayKey, weekdayOf } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { type Breakdown, googleInMemory } from '#kit/google-in-memory.ts';
import { randomFrom } from '#kit/simulated-time.ts';
import { makeStore } from '#kit/stores.ts';
import { calendarEventId, eventsOnDate } from '#plan/calendar/calendar-events.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { draftOfEvent, type EventDraft, onDay } from '#plan/calendar/event-draft.ts';
import { changedEvent, endOf } from '#plan/calendar/event-hours.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { type EventTime, timeOfEvent } from '#plan/calendar/moved-event-times.ts';
import { dayOfEventId, type MovedSeries } from '#plan/calendar/moved-series.ts';
import type { RepeatForm } from '#plan/calendar/repeat-lines.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteFollowing, moveRecurringEvent } from './recurring-events.ts';
import { saveToSeries } from './save-draft.ts';

// The same series is in the plan's own calendar and in a simulated Google calendar, which computes its days with a
// library for recurrence rules. What somebody does with its events is done in both, and both must always show the same.
// What they show is also compared with what the change means: the changed event is as it was made, the others go along
// or stay, and nothing else happens to any event. Google may fail at any request; then everything is as before, and the
// change succeeds the next time. A series that was made in another time zone is only at Google.
//
// One thing differs: in the plan's own calendar, an event that was changed by itself keeps all its fields when its
// series changes; at Google, it keeps those that were changed. So here, such events get a time and texts of their own.
//
// A seed makes a run repeatable: ORVANE_SERIES_SEED=1 ORVANE_SERIES_RUNS=500 tries many.

const { ORVANE_SERIES_SEED: first = 1, ORVANE_SERIES_RUNS: runs = 150 } = process.env;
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
/**
 * Zones in which no series here can begin in an hour that is skipped when the clocks change. One in Auckland
 * in the hour that comes twice, on April 5, may last an hour longer: that is the only difference that is known.
 */
const zonesElsewhere = ['Pacific/Honolulu', 'UTC', 'Asia/Kolkata', 'Asia/Tokyo', 'Pacific/Auckland'];
const codes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

beforeAll(() => {
  // What waits for the connection goes on at once.
  const { setTimeout: wait } = globalThis;
  vi.stubGlobal('setTimeout', (work: () => void, ms?: number) => wait(work, ms === 3000 ? 0 : ms));
});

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

  /** A rule that may be one of those that the application doesn't know. */
  rareRule(start: DayKey): string {
    const rule = this.rule(start, true);
    const last = `BYSETPOS=-1;BYDAY=${codes[weekdayOf(start)]},${codes[weekdayOf(addDays(start, 1))]}`;
    return this.of([rule, rule, `RRULE:FREQ=DAILY;BYDAY=${codes}`, `RRULE:FREQ=MONTHLY;${last}`]);
  }

  /** A series on the clock of a time zone, or of whole days. */
  series(timeZone: string | false, isFromElsewhere = false): GoogleEvent {
    const date = addDays(todayKey(), this.number(-15, 20));
    const { start, end } = this.times();
    const at = (clock: string | null | undefined) =>
      timeZone ? { dateTime: `${date}T${clock}:00`, timeZone } : { date };
    return {
      summary: 'Choir',
      description: 'Bring the book',
      recurrence: [isFromElsewhere ? this.rareRule(date) : this.rule(date, Boolean(timeZone))],
      start: at(start),
      end: timeZone ? at(end) : { date: addDays(date, 1) },
    };
  }

  /** Which change at Google goes wrong, and how. */
  breakdown(): [number: number, kind: Breakdown] | undefined {
    const kind = this.of(['refused', 'not sent', 'not answered'] as const);
    const number = this.number(1, 4);
    return this.number(0, 2) ? undefined : [number, kind];
  }

  /** Something to do with an event of a series, and with others of it. */
  deed(event: CalendarEvent, step: number, isTimed: boolean): Deed {
    const { date, start = null, end = null } = timeOfEvent(event);
    const scope = this.of<SeriesScope>(['this', 'following', 'all']);
    const tellsGuests = this.of([true, false]);
    const day = addDays(date, this.number(-6, 6));
    const texts = { title: `Step ${step}`, description: `Text ${step}` };
    if (scope !== 'all' && this.number(0, 4) === 0)
      return { how: 'delete', scope, to: { date }, tellsGuests };
    if (scope === 'this') {
      const hour = this.number(4, 22);
      const to = { date: day, start: padClock(hour * 60 + 15), end: padClock(hour * 60 + 45) };
      return { how: 'edit', scope, to, ...texts, title: `${alone} ${step}`, tellsGuests };
    }
    const times = isTimed ? this.times() : { start: null, end: null };
    // An event that was changed by itself joins the others again in everything.
    if (isAlone(event)) return { how: 'edit', scope, to: { date: day, ...times }, ...texts, tellsGuests };
    // On another day, the clocks may skip this hour.
    const isSafe = !start || start < '01:00' || start >= '04:00';
    const to = this.of([
      { date, start, end },
      { date: day, ...(isSafe ? { start, end } : times) },
      { date: day, ...times },
    ]);
    if (this.number(0, 2) === 0) return { how: 'drag', scope, to, tellsGuests };
    const until = { endsKind: 'on', until: addDays(to.date, this.number(0, 90)) } as const;
    const freq = this.of(['DAILY', 'WEEKLY', 'WEEKDAYS', 'MONTHLY_NTH', 'YEARLY', '', 'CUSTOM'] as const);
    const byDay = codes.filter(() => this.number(0, 2) === 0);
    const custom = { freq, unit: 'WEEKLY', interval: this.number(1, 3), byDay } as const;
    const rule = { ...(freq === 'CUSTOM' ? custom : { freq }), ...this.of([{}, until]) };
    const { repeat } = this.of([{ repeat: null }, { repeat: null }, { repeat: until }, { repeat: rule }]);
    const { title, description } = texts;
    return {
      how: 'edit',
      scope,
      to,
      ...this.of([{}, texts, { title }, { description }]),
      repeat,
      tellsGuests,
    };
  }
}

/** The title of an event that was changed by itself begins like this. */
const alone = 'Alone';

const isAlone = ({ title }: CalendarEvent) => title.startsWith(alone);
const plannedDay = ({ id, seriesId, date }: CalendarEvent) => dayOfEventId(id, seriesId ?? '') ?? date;

/** What a person sees of an event. */
const seenOf = (event: CalendarEvent) => {
  const { date, start, title, description } = event;
  return [date, start && `${start}–${endOf(event)}`, title, description].filter(Boolean).join(' ');
};

/** Without what may have come into sight, or gone out of it, at either end. */
const inSight = (seen: readonly string[]) =>
  seen.filter((each) => each >= addDays(todayKey(), -13) && each < addDays(todayKey(), 240));

const allSeen = (events: readonly CalendarEvent[]) => events.map(seenOf).sort();

/** The calendars in which a series is. */
class Calendars {
  readonly store: PlanStore = makeStore();
  readonly #first = addDays(todayKey(), -20);
  /** After all clock changes of the year, and after the days for which the plan stores copies. */
  readonly #last = addDays(todayKey(), 255);

  constructor() {
    client.useLocal(makeLocalCalendarSource(this.store));
  }

  /** The events of the plan's own calendar on a day. */
  near(day: DayKey): CalendarEvent[] {
    // Cloned, because the plan changes its records in place.
    return structuredClone([...eventsOnDate(this.store.data, day)]);
  }

  async events(calendarId: string): Promise<CalendarEvent[]> {
    if (calendarId !== google) {
      const days = Array.from({ length: 276 }, (_, ahead) => addDays(this.#first, ahead));
      return days.flatMap((day) => eventsOnDate(this.store.data, day));
    }
    const events = await client.listEvents(google, this.#first, this.#last);
    const shown = events.flatMap((event) => importGoogleEvent(event, google, ''));
    return shown.filter(({ date }) => date >= this.#first && date <= this.#last);
  }
}

/** What somebody does with an event of a series. */
interface Deed {
  how: 'delete' | 'drag' | 'edit';
  scope: SeriesScope;
  /** When the event is to take place. */
  to: EventTime;
  title?: string;
  description?: string;
  repeat?: Partial<RepeatForm> | null;
  tellsGuests: boolean;
  toCalendar?: string | undefined;
}

function editedDraft(opened: EventDraft, deed: Deed): EventDraft {
  const { to, title, description, repeat, tellsGuests, toCalendar = opened.calendarId } = deed;
  const isSameTime = !opened.form.allDay && opened.form.startTime === to.start;
  const hours = to.start
    ? { allDay: false, startTime: to.start, endTime: to.end ?? '', endDate: to.date }
    : { allDay: true };
  const form = {
    ...onDay(opened.form, to.date),
    ...(!isSameTime && hours),
    ...(title && { title }),
    ...(description && { description }),
    ...repeat,
  };
  return { ...opened, calendarId: toCalendar, form, hasNewRepeat: Boolean(repeat), tellsGuests };
}

/** What has moved, or why a change was refused. */
type Result = MovedSeries | string | undefined;

/** Does something with an event in its calendar. */
async function act(store: PlanStore, event: CalendarEvent, deed: Deed): Promise<Result> {
  const { sourceId } = event;
  const { how, scope, to } = deed;
  const id = calendarEventId(event);
  try {
    if (how === 'drag') {
      const moved = await moveRecurringEvent(event, scope, to);
      if (moved) store.succeedSeries(moved);
      return moved;
    }
    if (how === 'delete' && scope === 'this') await client.deleteEventNotify(sourceId, id, false);
    const stored = how === 'delete' && scope === 'this' ? undefined : await client.getEvent(sourceId, id);
    if (!stored) return undefined;
    if (how === 'delete') {
      await deleteFollowing(sourceId, stored, false);
      return undefined;
    }
    const series = await client.getEvent(sourceId, stored.recurringEventId ?? '');
    const opened = draftOfEvent(stored, sourceId, series);
    const drafts = { draft: editedDraft(opened, deed), opened };
    const unsent = noteUnsentEvent({ event: { ...event }, firstDay: event.date, scope, drafts });
    return await saveToSeries(store, unsent, drafts);
  } catch (error) {
    return (error as Error).message;
  }
}

/** What is expected after something was done with an event, apart from events whose hours or days can't be told. */
function expectedAfter(
  before: readonly CalendarEvent[],
  event: CalendarEvent,
  { how, scope, to, title, description }: Deed,
  { moved, isUneven }: { moved: MovedSeries | undefined; isUneven: boolean },
): { seen: string[]; isAll: boolean } {
  const since = plannedDay(event);
  const { date, start = null, end = null } = timeOfEvent(event);
  const isRetimed = !sameJson([to.date, to.start, to.end], [date, start, end]);
  const isMeant = (each: CalendarEvent) =>
    each.id === event.id ||
    (scope !== 'this' && each.seriesId === event.seriesId && (scope === 'all' || plannedDay(each) >= since));
  const events = before.flatMap((each): CalendarEvent[] => {
    const isIt = each.id === event.id;
    if (!isMeant(each)) return [each];
    if (how === 'delete') return [];
    if (!isIt && isAlone(each)) return [each];
    if (isUneven && isRetimed && !(isIt && moved?.taken === undefined)) return [];
    const texts = {
      title: title || each.title,
      description: description || each.description || null,
    };
    const date = isIt && moved?.taken === undefined ? to.date : moved?.dayAfter?.(plannedDay(each));
    const { start, end } = isRetimed ? to : timeOfEvent(each);
    return [changedEvent({ ...each, ...texts }, { date: date ?? each.date, start, end })];
  });
  return {
    seen: events.map(seenOf).sort(),
    isAll: !isUneven || !isRetimed || how === 'delete' || scope === 'this',
  };
}

test.each(seeds)('the same change gives the same events in every calendar (seed %i)', async (seed) => {
  const chance = new Chance(seed);
  const zone = chance.of(zones);
  // The plan's zone counts, wherever the device is.
  setClock('2026-03-02T12:00:00Z', zone);
  const calendars = new Calendars();
  const isTimed = chance.number(0, 3) > 0;
  const isFromElsewhere = isTimed && chance.number(0, 3) === 0;
  const series = chance.series(
    isTimed && (isFromElsewhere ? chance.of(zonesElsewhere) : zone),
    isFromElsewhere,
  );
  const attendees = [{ email: 'bea@example.com' }];
  await client.saveRaw(google, null, { ...structuredClone(series), attendees });
  if (!isFromElsewhere) await client.saveRaw(localCalendarId, null, structuredClone(series));
  const story = [`${zone}: ${JSON.stringify(series)}`];
  const told = () => story.join('\n');

  let before = await calendars.events(google);
  for (let step = 1; step <= 5; step++) {
    setClock(`2026-03-02T12:0${step}:00Z`, zone);
    const repeating = before.filter(({ seriesId }) => seriesId);
    if (!repeating.length) return;
    const event = chance.of(repeating);
    const isSame = (other: CalendarEvent) => seenOf(other) === seenOf(event);
    // If two events look the same, it isn't clear which of them corresponds to this one.
    if (before.filter(isSame).length > 1) continue;
    const { recurrence = [] } = await client.getEvent(google, event.seriesId ?? '');
    const isUneven = isFromElsewhere || /MONTHLY|YEARLY/.test(recurrence.join());
    const deed = chance.deed(event, step, isTimed);
    const breakdown = chance.breakdown();
    story.push(`${seenOf(event)}: ${JSON.stringify(deed)}${breakdown ? `, first ${breakdown.join()}` : ''}`);

    const seenBefore = allSeen(before);
    googleInMemory.told = 0;
    let result: Result;
    if (breakdown) {
      const [number, kind] = breakdown;
      let changes = 0;
      googleInMemory.breakdown = () => (++changes === number ? kind : undefined);
      result = await act(calendars.store, event, deed);
      googleInMemory.breakdown = () => undefined;
    }
    const seen = breakdown && allSeen(await calendars.events(google));
    const isThrough =
      breakdown && (typeof result !== 'string' || (deed.how === 'delete' && !sameJson(seen, seenBefore)));
    if (breakdown && !isThrough && deed.scope !== 'this') expect(seen, told()).toEqual(seenBefore);
    if (!isThrough) result = await act(calendars.store, event, deed);

    const there = await calendars.events(google);
    const after = allSeen(there);
    if (!isFromElsewhere) {
      const same = calendars.near(event.date).find(isSame);
      const own = same && (await act(calendars.store, same, deed));
      if (!isThrough && (typeof result === 'string' || typeof own === 'string')) {
        expect(own, told()).toBe(result);
      }
      expect(allSeen(await calendars.events(localCalendarId)), told()).toEqual(after);
    }
    const isRefused = typeof result === 'string' && !isThrough;
    if (isRefused) expect(after, told()).toEqual(seenBefore);
    const mayTell = deed.how === 'edit' && deed.tellsGuests;
    // A new end may lie between two events, so that nobody sees it here.
    const isSure = !deed.repeat || !sameJson(after, seenBefore);
    if (!breakdown && deed.scope !== 'this' && (isSure || !mayTell)) {
      expect(googleInMemory.told, told()).toBe(mayTell && !sameJson(after, seenBefore) ? 1 : 0);
    }
    if (!isRefused && !deed.repeat) {
      const moved = typeof result === 'string' ? undefined : result;
      const expected = expectedAfter(before, event, deed, { moved, isUneven });
      if (expected.isAll) expect(inSight(after), told()).toEqual(inSight(expected.seen));
      else expect(after, told()).toEqual(expect.arrayContaining(inSight(expected.seen)));
    }
    before = there;
  }
});

test.each(seeds)(
  'a series that goes to another calendar is there once, as it was (seed %i)',
  async (seed) => {
    const chance = new Chance(seed);
    const zone = chance.of(zones);
    setClock('2026-03-02T12:00:00Z', zone);
    const calendars = new Calendars();
    const isTimed = chance.number(0, 3) > 0;
    const series = chance.series(isTimed && zone);
    await client.saveRaw(google, null, structuredClone(series));
    const story = [`${zone}: ${JSON.stringify(series)}`];
    const told = () => story.join('\n');
    const isUneven = /MONTHLY|YEARLY/.test(String(series.recurrence));
    const everywhere = async () => [
      ...structuredClone(await calendars.events(google)),
      ...structuredClone(await calendars.events(localCalendarId)),
    ];

    for (const [step, [from, to]] of [
      [google, google] as const,
      [google, localCalendarId] as const,
      [localCalendarId, google] as const,
    ].entries()) {
      setClock(`2026-03-02T12:0${step}:00Z`, zone);
      const before = await everywhere();
      const repeating = before.filter(({ seriesId, sourceId }) => seriesId && sourceId === from);
      if (!repeating.length) return;
      const event = chance.of(repeating);
      const deed = chance.deed(event, step, isTimed);
      if (from === to ? deed.scope !== 'this' : deed.scope === 'this' || deed.how !== 'edit') continue;
      Object.assign(deed, { toCalendar: to, repeat: null });
      const [number, kind] = chance.breakdown() ?? [0];
      story.push(`${seenOf(event)}: ${JSON.stringify(deed)}${kind ? `, first ${number},${kind}` : ''}`);
      let changes = 0;
      googleInMemory.breakdown = () => (++changes === number ? kind : undefined);
      let moved = await act(calendars.store, event, deed);
      googleInMemory.breakdown = () => undefined;
      if (typeof moved === 'string') {
        if (from !== to) expect(allSeen(await everywhere()), told()).toEqual(allSeen(before));
        moved = await act(calendars.store, event, deed);
      }
      if (typeof moved === 'string') return;
      const after = await everywhere();
      const expected = expectedAfter(before, event, deed, { moved, isUneven });
      if (expected.isAll) expect(inSight(allSeen(after)), told()).toEqual(inSight(expected.seen));
      else expect(allSeen(after), told()).toEqual(expect.arrayContaining(inSight(expected.seen)));
      const left = after.filter(({ sourceId }) => from !== to && sourceId === from);
      const stays = (each: CalendarEvent) =>
        deed.scope === 'following' && plannedDay(each) < plannedDay(event);
      if (from !== to) expect(allSeen(left), told()).toEqual(allSeen(repeating.filter(stays)));
    }
  },
);
