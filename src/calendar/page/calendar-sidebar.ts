import './calendar-sidebar.css';
import { calendarCursorDay, setCalendarCursor } from '#calendar/calendar-state.ts';
import { calendarSourceRow } from '#calendar/sources/source-row.ts';
import { taskCalendarRow } from '#calendar/sources/task-calendar.ts';
import { zonesSidebarSection } from '#calendar/zones/zones-sidebar-section.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { googleSources, icsSources, localCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { FramePieces } from '#shell/frame-pieces.ts';
import { sideHeading } from '#shell/sidebar/section.ts';
import { renderMiniMonth } from './mini-month.ts';

type SidebarOptions = Parameters<FramePieces['renderCalendarSidebar']>[0];

/** The sidebar of the calendar: a mini month, and the list of calendars. */
export function renderCalendarSidebar({ store, go, sync, month }: SidebarOptions): HTMLElement {
  const { data } = store;
  const { lastSyncedAt, lastError } = store.data.calendar;
  const own = sourceById(data, localCalendarId);
  const sources = [...googleSources(data), ...(own ? [own] : []), ...icsSources(data)];
  const note = (text: string) => buildElement('p', { class: 'cal-side-note' }, text);
  const canSync = googleClient().isConfigured();
  const ending: Child = lastSyncedAt
    ? [
        sideHeading('This calendar'),
        note(lastError || `Synced ${relativeDay(dateKeyOf(lastSyncedAt))}.`),
        canSync && makeButton('mini-btn', sync, 'Sync now'),
      ]
    : [lastError && note(lastError), canSync && makeButton('mini-btn', sync, 'Connect Google Calendar')];
  return makeDiv(
    'cal-side',
    month &&
      part('month', () =>
        renderMiniMonth({
          data,
          selected: calendarCursorDay(),
          open: (day) => {
            setCalendarCursor(day);
            go('calendar');
          },
        }),
      ),
    sideHeading('Calendars'),
    makeDiv(
      'cal-side-rows',
      sources.map((source) => calendarSourceRow(store, source)),
      taskCalendarRow(store),
      zonesSidebarSection(store),
    ),
    ending,
  );
}
