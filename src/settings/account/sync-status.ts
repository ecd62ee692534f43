import './sync-status.css';
import type { AccountSync } from '#cloud/engines.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import {
  type ChannelState,
  channelState,
  channelTone,
  emptySyncFacts,
  type SyncFacts,
} from '#plan/calendar/sync-facts.ts';
import { type SyncSummary, summarizeSyncStatus, timeAgo } from '#plan/calendar/sync-summary.ts';
import { registerFramePieces, type SyncBadge } from '#shell/frame-pieces.ts';

type SyncSource = Pick<AccountSync, 'facts'>;

function summaryOf({ facts }: SyncSource): SyncSummary {
  return summarizeSyncStatus({ orvane: facts, calendar: emptySyncFacts, tasks: emptySyncFacts });
}

const waiting = (count: number) => `${count} ${count === 1 ? 'change' : 'changes'} waiting to sync.`;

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

/** Says in a sentence how the plan and the account stand. */
export function syncSentence(facts: SyncFacts, now = new Date()): string {
  const { lastSyncedAt } = facts;
  return sentences[channelState('orvane', facts, now)](facts, lastSyncedAt && timeAgo(lastSyncedAt, now));
}

/** Says something about syncing beside a dot in the colour of how it stands. */
export function syncLine({ facts }: SyncSource, text = syncSentence(facts)): HTMLSpanElement {
  const tone = channelTone(channelState('orvane', facts));
  return makeSpan('sync-line', makeSpan(`sync-dot is-${tone}`), text);
}

/** How syncing stands, as menus tell it. */
export function syncStatusBadge(sync: SyncSource): SyncBadge {
  const { tone: state, label, detail } = summaryOf(sync);
  return { state, label, detail };
}

/** The line on syncing at the foot of the sidebar, which leads to more about it. */
export function renderSyncFoot(sync: SyncSource): HTMLElement {
  const { tone, label, detail } = summaryOf(sync);
  return buildElement(
    'a',
    { class: `sync-line sync-foot is-${tone}`, href: '#settings?q=connections', title: detail },
    makeSpan(`sync-dot is-${tone}`),
    label,
  );
}

registerFramePieces({ syncStatusBadge, renderSyncFoot });
