import { newEventInSpace } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import { repeatRuleToRrule } from '#plan/calendar/repeat-lines.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { anchorForPicker } from '#plan/tasks/repeat-choices.ts';
import { openScreen } from '#shell/openers.ts';
import { captureParts } from './capture-parts.ts';
import { offeredCalendars } from './event-calendars.ts';
import { rememberCalendar } from './last-calendar.ts';
import { newEventTime } from './new-event-time.ts';
import { type NewItem, readTitle } from './new-item.ts';
import type { SavingSheet } from './saving-sheet.ts';
import { showCalendar } from './show-calendar.ts';

/** The fields of a new event, wherever it is created. */
function eventFieldsOf(item: NewItem) {
  const { event } = item;
  const line = readTitle(item);
  const { day, allDay, start, end } = newEventTime(item, line);
  const { notice, pillarIds, boardId } = event;
  const { description } = item.typed;
  return {
    title: line.title || item.typed.title.trim(),
    date: day,
    start: allDay ? null : start,
    end: allDay ? null : end,
    reminders: notice < 0 ? [] : [notice],
    ...(description.trim() && { description }),
    ...(boardId && { boardId }),
    ...(pillarIds && { pillarId: pillarIds[0] ?? null, pillarIds: [...pillarIds] }),
  };
}

async function makeEvent(item: NewItem, fields: ReturnType<typeof eventFieldsOf>): Promise<void> {
  const { store, event, isPinned } = item;
  const { calendarId } = event;
  const finish = (id: string) => {
    if (isPinned) store.setEventPinned(id, true);
    showCalendar(store, calendarId);
  };
  if (isLocalCalendarId(calendarId)) {
    store.batch('Added an event', () => {
      const { id } = store.addLocalEvent(fields);
      trackEvent('event_created', undefined, { type: 'event', id });
      finish(id);
    });
    return;
  }
  event.newId ??= newGoogleEventId();
  const made = await captureParts.createEvent?.(store, calendarId, { ...fields, newId: event.newId });
  if (made) finish(made.id);
}

/**
 * Adds the event from the sheet, or opens the event's own window for more details. Repeating events are always created
 * there.
 */
export async function saveEvent(sheet: SavingSheet, thenOpen: boolean): Promise<void> {
  const { item } = sheet;
  const { store, event } = item;
  const { repeat } = newEventTime(item, readTitle(item));
  const { calendarId } = event;
  const fields = eventFieldsOf(item);
  // With only one calendar, the person didn't choose it. It must not take precedence over calendars that are added
  // later.
  if (offeredCalendars(store.data).length > 1) rememberCalendar(calendarId);
  if (thenOpen || repeat) {
    const seed = {
      ...fields,
      calendarId,
      newId: event.newId,
      ...(repeat && { recurrence: repeatRuleToRrule(anchorForPicker(repeat, fields.date), !fields.start) }),
    };
    openScreen('openEventEditor', store, { seed });
    sheet.finish();
    return;
  }
  sheet.setBusy('Saving…');
  try {
    await makeEvent(item, fields);
  } catch (error) {
    sheet.say(googleErrorText(error));
    return;
  } finally {
    sheet.setBusy(null);
  }
  sheet.finish();
  const isShown = newEventInSpace(store.data, calendarId);
  item.options.toast(isShown ? 'Event added' : 'Event added outside this space');
  if (!isLocalCalendarId(calendarId)) await captureParts.afterWrite?.(store, calendarId);
}
