/*
 * Draws the sync card from made-up facts and checks what its rows say, which of them have a
 * button, and which calls to Google those buttons make. `show` passes the facts through the real
 * card and reads the rows back as lists of texts, together with the mocked functions of Google.
 */
import { expect, test, vi } from 'vitest';
import type { GoogleSync } from '#cloud/engines.ts';
import { press } from '#kit/screen.ts';
import { emptySyncFacts, type SyncFacts } from '#plan/sync/sync-facts.ts';
import { syncCard } from './sync-card.ts';

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
/**
 * The extra half minute keeps the age between 5 and 6 minutes while the test runs, so the text
 * stays "5 min ago".
 */
const on: SyncFacts = {
  ...emptySyncFacts,
  configured: true,
  connected: true,
  lastSyncedAt: minutesAgo(5.5),
};

/** Shows the card, and returns what each row says, with its button. */
function show(orvane: SyncFacts, calendar?: SyncFacts, tasks: SyncFacts = emptySyncFacts) {
  const google = {
    calendarFacts: () => calendar,
    tasksFacts: () => tasks,
    reconnect: vi.fn(),
    syncCalendar: vi.fn(),
    syncTasks: vi.fn(),
  };
  // Without calendar facts the card gets no Google at all, so both of its rows fall back to empty
  // facts.
  const card = syncCard({ facts: orvane }, calendar && (google as unknown as GoogleSync));
  document.body.replaceChildren(card);
  // A button is kept whole, while any other part is replaced by its children. The name and the
  // sentence thus become separate entries, with the button last.
  const rows = [...card.querySelectorAll('.sync-row')].map(({ children }) =>
    [...children].flatMap((part) => (part.matches('button') ? part : [...part.children])),
  );
  return { google, rows: rows.map((row) => row.map(({ textContent }) => textContent)) };
}

test('each channel says how it is, and only a connected one of Google has a button', () => {
  expect(show(emptySyncFacts).rows).toEqual([
    ['Orvane', 'Not signed in.'],
    ['Google Calendar', 'Not connected.'],
    ['Google Tasks', 'No list is linked.'],
  ]);
  const waiting = { ...on, pendingSince: minutesAgo(2), pendingCount: 1 };
  expect(show(waiting, { ...on, lastError: 'Google is closed.' }, on).rows).toEqual([
    ['Orvane', '1 change waiting to sync.'],
    ['Google Calendar', 'Google is closed.', 'Sync now'],
    ['Google Tasks', 'Synced 5 min ago.', 'Sync now'],
  ]);
  const { rows, google } = show({ ...on, offline: true }, { ...on, needsAuth: true }, on);
  expect(rows.slice(0, 2)).toEqual([
    ['Orvane', 'Offline. Everything is saved here; last reached 5 min ago.'],
    ['Google Calendar', 'Needs reconnecting. Last synced 5 min ago.', 'Reconnect Google'],
  ]);
  press('Reconnect Google');
  // Only Google Tasks offers this button here, because the calendar has to be reconnected first.
  press('Sync now');
  expect([google.reconnect, google.syncCalendar, google.syncTasks].map(({ mock }) => mock.calls)).toEqual([
    [[]],
    [],
    [[true]],
  ]);
});
