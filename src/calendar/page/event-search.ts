import './event-search.css';
import { calendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, dayTitle, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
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

// What was searched for, and what came of it. Both outlive a redraw; the hits stand until one is pressed.
let query = '';
let isOpen = false;
let found: { query: string; answer: readonly Hit[] | string } | undefined;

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

/** Finds events in all calendars, also those of years that the plan does not hold. */
export function renderEventSearch(store: PlanStore): HTMLElement {
  const results = makeDiv('cal-hits');
  results.role = 'status';
  // What lies under the results is not pressed along with putting them away.
  const onPress = (event: PointerEvent) => {
    if (event.target instanceof Node && search.contains(event.target)) return;
    if (search.isConnected) {
      endPressHere(event);
      clear();
    } else document.removeEventListener('pointerdown', onPress, true);
  };
  const show = (...children: Child[]) => {
    results.hidden = children.length === 0;
    setChildren(results, ...children);
    if (results.hidden) document.removeEventListener('pointerdown', onPress, true);
    else document.addEventListener('pointerdown', onPress, true);
  };
  const clear = () => {
    isOpen = false;
    show();
  };

  const openHit = ({ day }: Hit) => {
    clear();
    showOnCalendar({ cursor: day, ...(calendarState().view === 'month' && { view: 'week' }) });
  };
  const showFound = () => {
    const answer = found?.answer ?? [];
    if (typeof answer === 'string') show(makeDiv('cal-hits-none', answer));
    else if (answer.length === 0) show(makeDiv('cal-hits-none', 'Nothing found'));
    else {
      show(
        hitsShown(answer).map((hit) =>
          makeButton(
            'cal-hit',
            () => openHit(hit),
            makeSpan('cal-hit-when', [dayTitle(hit.day), clockText(hit.time)].filter(Boolean).join(' · ')),
            makeSpan('cal-hit-title', hit.title),
            makeSpan('cal-hit-where', hit.calendar),
          ),
        ),
      );
    }
  };
  const run = async () => {
    const asked = query.trim();
    if (!asked) {
      clear();
      return;
    }
    isOpen = true;
    show(makeDiv('cal-hits-none', 'Searching…'));
    const answer = await searchEvents(store, asked).catch((error: unknown) => googleErrorText(error));
    if (asked !== query.trim()) return;
    found = { query: asked, answer };
    if (isOpen) showFound();
  };

  const field = textInput('Search events', query);
  field.type = 'search';
  field.ariaLabel = 'Search events';
  field.addEventListener('input', () => {
    query = field.value;
    // The cross in the field empties it as well.
    if (!query) clear();
  });
  field.addEventListener('keydown', (event) => {
    if (event.isComposing) return;
    if (event.key === 'Enter') void run();
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    query = '';
    field.value = '';
    clear();
  });

  results.hidden = true;
  const search = buildElement('search', { class: 'cal-search' }, field, results);
  if (isOpen && found?.query === query.trim()) showFound();
  else if (isOpen) setTimeout(run);
  return search;
}
