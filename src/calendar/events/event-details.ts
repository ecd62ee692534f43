import { googleClient } from '#cloud/google/calendar-client.ts';
import { clockText, longDayOrYear } from '#foundation/dates.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { calendarEventId, eventTypeWhy, wholeEventId } from '#plan/calendar/calendar-events.ts';
import { calendarName, isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import { plainDescriptionText } from '#plan/calendar/event-form.ts';
import { noticeText } from '#plan/calendar/event-notifications.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { rruleSummary } from '#plan/calendar/repeat-lines.ts';
import { repeatLinesHere } from '#plan/calendar/series-zones.ts';
import type { CalendarEvent, EventType } from '#plan/document/calendar-types.ts';
import { eventTypeOptions } from '#plan/document/plan-constants.ts';
import { eventTasksSection } from './event-tasks-section.ts';
import type { EventView } from './event-view.ts';
import { responseDot } from './guest-fields.ts';

const mostGuests = 8;

/** A detail of an event with its icon. Screen readers read out `name` for the icon. */
function detailRow(name: string, icon: string, ...value: Child[]): HTMLElement {
  const mark = buildElement(
    'span',
    { class: 'ep-icon', title: name, 'aria-hidden': 'true' },
    buildIcon(icon, 16),
  );
  return buildElement(
    'div',
    { class: 'ep-row', role: 'group', 'aria-label': name },
    mark,
    makeDiv('', value),
  );
}

function controlRow(name: string, icon: string, ...control: Child[]): HTMLElement {
  const row = detailRow(name, icon, control);
  row.classList.add('is-control');
  return row;
}

function webLink(address: string, text: string): HTMLElement {
  return buildElement('a', { class: 'ev-link', href: address, target: '_blank', rel: 'noopener' }, text);
}

/** The address for opening the place of an event: the place itself if it is a web address, else a search on a map. */
function placeAddress(place: string): string {
  return safeLink(place) ?? `https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(place)}`;
}

function guestList({ attendees = [] }: CalendarEvent): Child {
  const going = attendees.filter(({ response }) => response === 'accepted').length;
  const count = attendees.length;
  return [
    makeDiv('', plural(count, 'guest'), going > 0 && ` · ${going} yes`),
    attendees
      .slice(0, mostGuests)
      .map(({ name, email, response, self, organizer }) =>
        makeDiv(
          'ev-guest',
          responseDot(response),
          makeSpan('one-line', `${(name || email || '').trim()}${self ? ' (you)' : ''}`),
          organizer && makeSpan('ev-tag', 'organizer'),
        ),
      ),
    count > mostGuests && makeDiv('ep-soft', `and ${count - mostGuests} more`),
  ];
}

/** A menu for the type of an event, such as work. The choice applies to the whole series. */
function typeChoice({ store, event, leave }: EventView): HTMLElement {
  const { data } = store;
  const key = wholeEventId(event);
  const types = () => data.settings.eventTypes ?? {};
  const { [key]: chosen, ...others } = types();
  const { type: _, ...plain } = event;
  const byItself = eventTypeWhy({ ...data, settings: { ...data.settings, eventTypes: others } }, plain);
  const labelOf = (type: EventType) => eventTypeOptions.find(({ id }) => id === type)?.label ?? type;
  const choices = [{ id: '' as const, label: `Automatic: ${labelOf(byItself.type)}` }, ...eventTypeOptions];
  const select = selectControl('Type', chosen ?? '', choices, (picked) => {
    leave();
    const { [key]: _, ...others } = types();
    store.batch('Changed the type of the event', () =>
      store.updateSettings({ eventTypes: picked ? { ...others, [key]: picked } : others }),
    );
  });
  for (const option of select.options) {
    option.title = eventTypeOptions.find(({ id }) => id === option.value)?.hint ?? '';
  }
  const { why, reason } = eventTypeWhy(data, event);
  if (why === 'guess') select.title = `Auto: ${reason}`;
  else if (why === 'calendar') select.title = 'Auto: the calendar’s default';
  else if (event.seriesId) select.title = 'Every event in this series';
  return select;
}

/** When an event with times ends that goes on past midnight. Empty for any other one. */
function laterEndText({ start, end }: GoogleEvent): string {
  if (!start?.dateTime || !end?.dateTime) return '';
  const { date, clock } = localDateTimeOf(end.dateTime);
  return date > localDateTimeOf(start.dateTime).date
    ? `Until ${longDayOrYear(date)}, ${clockText(clock)}`
    : '';
}

/** Details that only the event's calendar knows. */
export interface FetchedDetails {
  endLine: HTMLElement;
  repeatLine: HTMLElement;
  noticesRow: HTMLElement;
}

/**
 * When an event ends that goes on past midnight, how it repeats, and when its reminders are. These details come from
 * its calendar: they appear as soon as they have been loaded, and stay empty if that fails.
 */
export function fetchedDetails({ store, event, isOpen }: EventView): FetchedDetails {
  const { sourceId, date } = event;
  const endLine = makeDiv('ep-soft');
  const repeatLine = makeDiv('ep-soft');
  const notices = makeDiv('');
  const noticesRow = detailRow('Notifications', iconPaths.bell, notices);
  endLine.hidden = repeatLine.hidden = noticesRow.hidden = true;

  const fetchThem = async () => {
    const client = googleClient();
    const stored = await client.getEvent(sourceId, calendarEventId(event), false);
    if (!isOpen()) return;
    const { recurringEventId, reminders } = stored;
    endLine.textContent = laterEndText(stored);
    endLine.hidden = !endLine.textContent;
    const ofCalendar = sourceById(store.data, sourceId)?.defaultReminders ?? [];
    const all =
      reminders?.useDefault === false
        ? (reminders.overrides ?? [])
        : ofCalendar.map((minutes) => ({ minutes, method: 'popup' }));
    const texts = all.toSorted((a, b) => a.minutes - b.minutes).map(noticeText);
    setChildren(
      notices,
      texts.map((text) => makeDiv('', text)),
    );
    // The plan's own calendar says this in its editor.
    noticesRow.hidden = !texts.length || isLocalCalendarId(sourceId);

    if (!recurringEventId) return;
    const series = await client.getEvent(sourceId, recurringEventId, false);
    repeatLine.textContent = rruleSummary(repeatLinesHere(series, stored), date);
    repeatLine.hidden = !repeatLine.textContent;
  };
  fetchThem().catch(() => {});
  return { endLine, repeatLine, noticesRow };
}

/** All details of an event except for its time. */
export function eventDetails(view: EventView, noticesRow: HTMLElement): Child {
  const { store, event } = view;
  const { location, meetLink, attendees, description, sourceId } = event;
  const meeting = safeLink(meetLink);
  const about = plainDescriptionText(description);
  const source = sourceById(store.data, sourceId);
  return [
    location?.trim() &&
      detailRow('Location', iconPaths.pin, webLink(placeAddress(location.trim()), location)),
    meeting && detailRow('Video', iconPaths.link, webLink(meeting, 'Join the meeting')),
    Boolean(attendees?.length) && detailRow('Guests', iconPaths.people, guestList(event)),
    noticesRow,
    about && detailRow('Description', iconPaths.text, makeDiv('ep-about', about)),
    source && detailRow('Calendar', iconPaths.today, calendarName(source)),
    store.tasksOfEvent(event.id).length
      ? detailRow('Tasks', iconPaths.task, eventTasksSection(view))
      : controlRow('Tasks', iconPaths.task, eventTasksSection(view)),
    controlRow('Type', iconPaths.flag, typeChoice(view)),
  ];
}
