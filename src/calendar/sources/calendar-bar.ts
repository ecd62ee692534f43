/*
 * Draws the state of the Google Calendar connection with its actions, and below it the list of
 * calendars. The time of the last sync in the plan decides the whole layout: without one there is
 * only an offer to connect, with one there are a status, a refresh and a way to disconnect.
 * Whether this build has a Google client is a separate question, so a plan synced elsewhere still
 * shows its snapshot here. Nothing is kept in this module; each drawing reads the store again.
 */
import './calendar-bar.css';
import '#foundation/ui/connection-row.css';
import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { googleSync } from '#cloud/google/sync-engine.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { googleSources, localCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { calendarSourceRow } from './source-row.ts';
import { taskCalendarRow } from './task-calendar.ts';

/**
 * Twelve hours, or 43,200,000 ms. A sync from 13 hours ago (46,800,000 ms) counts as stale, one
 * from exactly 12 hours ago doesn't yet.
 */
const staleAfterMs = 12 * 3_600_000;
const notBuiltIn = 'This copy was built without a Google client id (GOOGLE_CLIENT_ID)';

const hint = (text: string, title?: string) => buildElement('span', { class: 'cal-bar-hint', title }, text);

/** The state of the connection to Google Calendar, with its actions. */
function connection(store: PlanStore): Child {
  const { connectedAs, lastSyncedAt, lastError } = store.data.calendar;
  const isConfigured = googleClient().isConfigured();
  const sync = () => void syncCalendars(store);
  const status = (state: string, ...says: Child[]) =>
    makeDiv('cal-bar-status', makeSpan(`conn-dot is-${state}`), makeDiv('cal-bar-words', says));

  // A first attempt can fail before anything was synced, so the last error is also shown in this
  // state.
  if (!lastSyncedAt) {
    return [
      status(
        'off',
        'Calendar not connected',
        lastError && makeSpan('cal-bar-hint is-error', lastError),
        !isConfigured && hint('Not switched on in this build.', `${notBuiltIn}.`),
      ),
      isConfigured && makeButton('mini-btn', sync, 'Connect Google Calendar'),
    ];
  }

  const isStale = Date.now() - Date.parse(lastSyncedAt) > staleAfterMs;
  const synced = `synced ${relativeDay(dateKeyOf(lastSyncedAt))}${isStale ? ' — may be out of date' : ''}`;
  const reconnect = () => void googleSync()?.reconnect();
  // An error outranks staleness, both for the dot and for the hint: after a failed sync the error
  // text replaces the time of the last one, and the button reconnects instead of syncing.
  return [
    status(
      lastError ? 'error' : isStale ? 'stale' : 'ok',
      connectedAs || 'Google Calendar',
      hint(lastError || synced),
    ),
    isConfigured &&
      (lastError
        ? makeButton('mini-btn is-main', reconnect, 'Reconnect')
        : makeButton('mini-btn', sync, 'Sync now')),
    !isConfigured &&
      hint(
        'A snapshot. It cannot be refreshed here.',
        `${notBuiltIn}, so it can show what was already synced but not fetch more.`,
      ),
    confirmButton({
      label: 'Disconnect',
      confirm: 'Disconnect Google Calendar',
      title:
        'Removes synced events from Orvane. Your calendar’s Settings are kept for when you reconnect. Nothing in Google is changed.',
      onConfirm: () => {
        const google = googleSync();
        if (google) google.disconnect();
        else store.disconnectCalendar();
      },
    }),
  ];
}

/** The connection to Google Calendar, followed by the list of calendars unless `sources` is false. */
export function calendarBar(store: PlanStore, { sources = true }: { sources?: boolean } = {}): HTMLElement {
  const { data } = store;
  const own = sourceById(data, localCalendarId);
  // Google's calendars are only listed after a sync. The local calendar comes last, and is left
  // out if the plan has none.
  const listed = [...(store.data.calendar.lastSyncedAt ? googleSources(data) : []), ...(own ? [own] : [])];
  return makeDiv(
    'cal-connection',
    makeDiv('cal-bar-line wrap-row', connection(store)),
    sources && [listed.map((source) => calendarSourceRow(store, source)), taskCalendarRow(store)],
  );
}
