import { plural } from '#foundation/text.ts';
import './sync-status.css';
import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import {
  type ChannelState,
  channelState,
  channelTone,
  emptySyncFacts,
  type SyncChannel,
  type SyncFacts,
} from '#plan/sync/sync-facts.ts';
import { type SyncSummary, summarizeSyncStatus, timeAgo } from '#plan/sync/sync-summary.ts';
import { registerFramePieces, type SyncBadge } from '#shell/frame-pieces.ts';

type SyncSource = Pick<AccountSync, 'facts'>;
type GoogleSource = Pick<GoogleSync, 'calendarFacts' | 'tasksFacts'>;

function summaryOf({ facts }: SyncSource, google: GoogleSource | undefined): SyncSummary {
  const now = new Date();
  return summarizeSyncStatus(
    {
      orvane: facts,
      calendar: google?.calendarFacts(now) ?? emptySyncFacts,
      tasks: google?.tasksFacts(now) ?? emptySyncFacts,
    },
    now,
  );
}

const waiting = (count: number) => `${plural(count, 'change')} waiting to sync.`;

const sentences: Readonly<Record<ChannelState, (facts: SyncFacts, ago: string | null) => string>> = {
  off: () => 'Not signed in.',
  working: () => 'Syncing now…',
  'needs-auth': (_facts, ago) => (ago ? `Needs reconnecting. Last synced ${ago}.` : 'Needs reconnecting.'),
  error: ({ lastError }) => lastError || 'Stopped, and it did not say why.',
  offline: (_facts, ago) =>
    ago ? `Offline. Everything is saved here; last reached ${ago}.` : 'Offline. Everything is saved here.',
  pending: ({ pendingCount }) => waiting(pendingCount),
  idle: (_facts, ago) => (ago ? `Synced ${ago}.` : 'Synced.'),
};

/** Describes a sync state in a sentence. By default, this is the sync with the account. */
export function syncSentence(facts: SyncFacts, now = new Date(), channel: SyncChannel = 'orvane'): string {
  const { lastSyncedAt } = facts;
  return sentences[channelState(channel, facts, now)](facts, lastSyncedAt && timeAgo(lastSyncedAt, now));
}

/** A text about syncing, beside a dot in the colour of the state. */
export function syncLine(
  { facts }: SyncSource,
  text?: string,
  channel: SyncChannel = 'orvane',
): HTMLSpanElement {
  const now = new Date();
  const tone = channelTone(channelState(channel, facts, now));
  return makeSpan('sync-line', makeSpan(`sync-dot is-${tone}`), text ?? syncSentence(facts, now, channel));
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
