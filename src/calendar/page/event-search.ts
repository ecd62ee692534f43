import './event-search.css';
import { calendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { focusEvent } from '#calendar/events/focus-event.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, daysBetween, longDateLabel, todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

const mostHits = 40;

/** An event that was found. */
interface Hit {
  day: DayKey;
  time: ClockTime | undefined;
  title: string;
  calendar: string;
}

/** The text in the search field. */
let query = '';
/** The results, or a text about the state of the search. Undefined if no results are shown. */
const found = new Signal<readonly Hit[] | string | undefined>(undefined);

/** Converts a found event, with the time at which the calendar shows it. */
function hitOf({ status, start, summary }: GoogleEvent, calendar: string): Hit | undefined {
  if (status === 'cancelled') return undefined;
  const title = summary || '(no title)';
  if (start?.date) return { day: start.date, time: undefined, title, calendar };
  if (!start?.dateTime) return undefined;
  const { date, clock } = localDateTimeOf(start.dateTime);
  return { day: date, time: clock, title, calendar };
}

/** Searches all visible calendars. One that can't be reached has no results. */
async function searchEvents(store: PlanStore, text: string): Promise<Hit[]> {
  const asked = store.data.calendar.sources.filter(({ enabled, hidden }) => enabled && !hidden);
  const answers = await Promise.all(
    asked.map((source) =>
      googleClient()
        .searchEvents(source.id, text)
        .then(
          (events) => events.flatMap((event) => hitOf(event, calendarName(source)) ?? []),
          () => [],
        ),
    ),
  );
  const key = ({ day, time = '' }: Hit) => day + time;
  return answers.flat().sort((a, b) => compareKeys(key(a), key(b)));
}

/** Searches for the typed text and shows the results. */
async function search(store: PlanStore): Promise<void> {
  const asked = query.trim();
  found.value = asked ? 'Searching…' : undefined;
  if (!asked) return;
  const hits = await searchEvents(store, asked).catch((error: unknown) => googleErrorText(error));
  // In the meantime, another search may have started, or the results may have been closed.
  if (asked === query.trim() && found.value !== undefined) found.value = hits.length ? hits : 'Nothing found';
}

function openHit({ day, title }: Hit): void {
  found.value = undefined;
  showOnCalendar({ cursor: day, ...(calendarState().view === 'month' && { view: 'week' }) });
  // It may be at an hour that is out of sight.
  focusEvent(day, title);
}

/** The date and time of a result, with the year if it isn't the current one. */
function whenText({ day, time }: Hit): string {
  const year = day.slice(0, 4);
  const date = todayKey().startsWith(year) ? longDateLabel(day) : `${longDateLabel(day)}, ${year}`;
  return [date, clockText(time)].filter(Boolean).join(' · ');
}

function hitButton(hit: Hit): HTMLElement {
  return makeButton(
    'cal-hit',
    () => openHit(hit),
    makeSpan('cal-hit-when', whenText(hit)),
    makeSpan('cal-hit-title', hit.title),
    makeSpan('cal-hit-where one-line', hit.calendar),
  );
}

/** The results that are closest to today, in the order of their days. */
function hitRows(hits: readonly Hit[]): HTMLElement[] {
  const today = todayKey();
  const distance = ({ day }: Hit) => Math.abs(daysBetween(today, day));
  const closest = new Set(sortedBy(hits, distance, compareKeys).slice(0, mostHits));
  const rows = hits.filter((hit) => closest.has(hit)).map(hitButton);
  const more = hits.length - rows.length;
  return more > 0 ? [...rows, makeDiv('cal-hits-none', `and ${more} more, further from today`)] : rows;
}

function renderFound(): HTMLElement {
  const { value: shown = [] } = found;
  const results = standingDiv(
    'cal-hits',
    typeof shown === 'string' ? [makeDiv('cal-hits-none', shown)] : hitRows(shown),
    (made) => {
      made.role = 'status';
    },
  );
  results.hidden = shown.length === 0;
  return results;
}

/** A field that searches the events of all calendars, including those of years that the plan doesn't store. */
export function renderEventSearch(store: PlanStore): HTMLElement {
  const field = textInput('Search events', query);
  field.type = 'search';
  field.ariaLabel = 'Search events';
  field.addEventListener('input', () => {
    query = field.value;
    // The browser's clear button in the field also triggers this event.
    if (!query) found.value = undefined;
  });
  field.addEventListener('keydown', (event) => {
    if (event.isComposing) return;
    if (event.key === 'Enter') void search(store);
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    query = '';
    field.value = '';
    found.value = undefined;
  });
  return buildElement('search', { class: 'cal-search' }, field, part('found', renderFound));
}
