import './event-search.css';
import { calendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, dayTitle, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import { endPressHere } from '#foundation/ui/pointer-press.ts';
import { eachEventOnce, eventSays } from '#plan/calendar/calendar-events.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const mostHits = 40;

/** An event that a search has found. */
interface Hit {
  day: DayKey;
  time: ClockTime | undefined;
  title: string;
  calendar: string;
}

/** What is typed to be searched for. */
let query = '';
/** What came of the search, or how it stands; nothing once that was put away. */
const found = new Remembered<readonly Hit[] | string | undefined>(undefined);

/** A found event, at the time at which the calendar shows it. */
function hitOf({ status, start, summary }: GoogleEvent, calendar: string): Hit | undefined {
  if (status === 'cancelled') return undefined;
  const title = summary || '(no title)';
  if (start?.date) return { day: start.date, time: undefined, title, calendar };
  if (!start?.dateTime) return undefined;
  const { date, clock } = localDateTimeOf(start.dateTime);
  return { day: date, time: clock, title, calendar };
}

/** What the plan itself holds of a calendar. */
function hitsInPlan({ events }: PlanStore, source: CalendarSource, text: string): Hit[] {
  const found = events.filter((event) => event.sourceId === source.id && eventSays(event, text));
  return eachEventOnce(found).map(({ date, allDay, start, title }) => ({
    day: date,
    time: (!allDay && start) || undefined,
    title: title || '(no title)',
    calendar: calendarName(source),
  }));
}

/** Asks every calendar that is shown. Of one that can't be reached, the plan tells what it knows. */
async function searchEvents(store: PlanStore, text: string): Promise<Hit[]> {
  const asked = store.calendar.sources.filter(({ enabled, hidden }) => enabled && !hidden);
  const answers = await Promise.all(
    asked.map((source) =>
      googleClient()
        .searchEvents(source.id, text)
        .then(
          (events) => events.flatMap((event) => hitOf(event, calendarName(source)) ?? []),
          () => hitsInPlan(store, source, text),
        ),
    ),
  );
  const key = ({ day, time = '' }: Hit) => day + time;
  return answers.flat().sort((a, b) => compareKeys(key(a), key(b)));
}

/** Those that there is room for, in the order of time; what is long past gives way to what is to come. */
function hitsShown(hits: readonly Hit[]): readonly Hit[] {
  const today = todayKey();
  const coming = hits.filter(({ day }) => day >= today).length;
  const first = Math.max(0, hits.length - Math.max(coming, mostHits));
  return hits.slice(first, first + mostHits);
}

/** Searches for what is typed, and shows what comes of it. */
async function search(store: PlanStore): Promise<void> {
  const asked = query.trim();
  found.value = asked ? 'Searching…' : undefined;
  if (!asked) return;
  const hits = await searchEvents(store, asked).catch((error: unknown) => googleErrorText(error));
  // Another search may have begun, or this one was put away.
  if (asked === query.trim() && found.value !== undefined) found.value = hits.length ? hits : 'Nothing found';
}

function openHit({ day }: Hit): void {
  found.value = undefined;
  showOnCalendar({ cursor: day, ...(calendarState().view === 'month' && { view: 'week' }) });
}

/** When an event is. Its year is told where it is not this one. */
function whenText({ day, time }: Hit): string {
  const year = day.slice(0, 4);
  const date = todayKey().startsWith(year) ? dayTitle(day) : `${dayTitle(day)}, ${year}`;
  return [date, clockText(time)].filter(Boolean).join(' · ');
}

function hitButton(hit: Hit): HTMLElement {
  return makeButton(
    'cal-hit',
    () => openHit(hit),
    makeSpan('cal-hit-when', whenText(hit)),
    makeSpan('cal-hit-title', hit.title),
    makeSpan('cal-hit-where', hit.calendar),
  );
}

function renderFound(): HTMLElement {
  const { value: shown = [] } = found;
  const results = standingDiv(
    'cal-hits',
    typeof shown === 'string' ? [makeDiv('cal-hits-none', shown)] : hitsShown(shown).map(hitButton),
    (made) => {
      made.role = 'status';
    },
  );
  results.hidden = shown.length === 0;
  return results;
}

// What lies under the results is not pressed along with putting them away.
document.addEventListener(
  'pointerdown',
  (event) => {
    const place = document.querySelector('.cal-search');
    if (!found.value || !place || (event.target instanceof Node && place.contains(event.target))) return;
    endPressHere(event);
    found.value = undefined;
  },
  true,
);

/** Finds events in all calendars, also those of years that the plan does not hold. */
export function renderEventSearch(store: PlanStore): HTMLElement {
  const field = textInput('Search events', query);
  field.type = 'search';
  field.ariaLabel = 'Search events';
  field.addEventListener('input', () => {
    query = field.value;
    // The cross in the field empties it as well.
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
