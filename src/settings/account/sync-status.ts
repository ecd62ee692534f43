import './sync-status.css';
import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { emptySyncFacts, type SyncChannel, type SyncFacts, type SyncTone } from '#plan/sync/sync-facts.ts';
import { type SyncSummary, summarizeSyncStatus } from '#plan/sync/sync-summary.ts';
import { registerFramePieces, type SyncBadge } from '#shell/frame-pieces.ts';

type SyncSource = Pick<AccountSync, 'facts'>;
type GoogleSource = Pick<GoogleSync, 'calendarFacts' | 'tasksFacts'>;

/** What all channels report about themselves at a moment. */
export function gatherSyncFacts(
  { facts }: SyncSource,
  google: GoogleSource | undefined,
  now: Date,
): Record<SyncChannel, SyncFacts> {
  return {
    orvane: facts,
    calendar: google?.calendarFacts(now) ?? emptySyncFacts,
    tasks: google?.tasksFacts(now) ?? emptySyncFacts,
  };
}

function summaryOf(sync: SyncSource, google: GoogleSource | undefined): SyncSummary {
  const now = new Date();
  return summarizeSyncStatus(gatherSyncFacts(sync, google, now), now);
}

/** A text about syncing, beside a dot in the colour of the state. */
export function syncLine(tone: SyncTone, text: string): HTMLSpanElement {
  return makeSpan('sync-line', makeSpan(`sync-dot is-${tone}`), text);
}

/** The sync state for menus. */
export function syncStatusBadge(sync: SyncSource, google?: GoogleSource): SyncBadge {
  const { tone: state, label, detail } = summaryOf(sync, google);
  return { state, label, detail };
}

/** The line about syncing at the bottom of the sidebar, which links to the details. */
export function renderSyncFoot(sync: SyncSource, google?: GoogleSource): HTMLElement {
  const { tone, label, detail } = summaryOf(sync, google);
  return buildElement(
    'a',
    { class: `sync-line sync-foot is-${tone}`, href: '#settings?q=connections', title: detail },
    makeSpan(`sync-dot is-${tone}`),
    label,
  );
}

registerFramePieces({ syncStatusBadge, renderSyncFoot });
