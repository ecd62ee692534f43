/*
 * Builds the row that ties a board to one calendar. It offers the usable sources, or a link for
 * connecting Google Calendar if there are none, and names the other boards tied to the same
 * calendar. A pick goes straight to the store.
 */
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import type { BoardFields } from '#plan/document/board-types.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import { linkedCalendarId, listBoards } from '#plan/lists/board-reads.ts';
import type { PlanStore } from '#store/plan-store.ts';

const label = 'Linked calendar';

/**
 * Not being synced takes precedence: a disabled source that is also read-only shows just "(not
 * synced)".
 */
function sourceLabel(source: CalendarSource): string {
  if (!source.enabled) return `${calendarName(source)} (not synced)`;
  return source.writable ? calendarName(source) : `${calendarName(source)} (read-only)`;
}

/** The setting for the calendar whose events belong to a board. */
export function boardCalendarRow(store: PlanStore, board: BoardIdentity, record: BoardFields): HTMLElement {
  const linked = linkedCalendarId(record);
  // A disabled source stays in the menu if it is the linked one, or the current choice would have
  // no option to show. With A enabled, B disabled and C disabled but linked, the menu offers A and
  // C.
  const sources = store.data.calendar.sources.filter(({ id, enabled }) => enabled || id === linked);
  if (sources.length === 0) {
    return settingsRow(
      label,
      buildElement('a', { class: 'mini-btn', href: '#calendar' }, 'Connect Google Calendar'),
      { blurb: 'Connect Google Calendar first, then pick which calendar this list belongs with.' },
    );
  }
  const choices = [
    { id: '', label: 'None' },
    ...sources.map((source) => ({ id: source.id, label: sourceLabel(source) })),
  ];
  // Without the test of `linked`, a board with no calendar would match the others that have none,
  // as undefined equals undefined. Hidden boards are counted too.
  const sharers = listBoards(store.data, { includeHidden: true })
    .filter(({ id, calendarId }) => linked && id !== board.id && calendarId === linked)
    .map(({ name }) => name);
  // The menu stands for no calendar with an empty string, the store with null.
  const select = selectControl(label, linked ?? '', choices, (picked) =>
    store.setBoardCalendar(board.kind, board.id, picked || null),
  );
  const control = [
    select,
    sharers.length > 0 && makeDiv('feature-note', `Also linked: ${sharers.join(', ')}.`),
  ];
  return settingsRow(label, control, {
    blurb:
      'Its events show in this list’s Events block, and events you add there go to it. One calendar per list; several lists can share one.',
  });
}
