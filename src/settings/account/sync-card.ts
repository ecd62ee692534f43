/*
 * Builds the settings card about syncing from the facts of the account and, if present, Google.
 * For each channel the facts are reduced to a state, and that state picks the tone, the sentence
 * and the button of the row. Nothing is kept between calls, so the card shows the moment at which
 * it was made.
 */
import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { configSectionHead } from '#foundation/ui/setting-rows.ts';
import {
  type ChannelState,
  channelState,
  channelTone,
  type SyncChannel,
  type SyncFacts,
  syncChannelNames,
  syncChannels,
  wrongClockText,
} from '#plan/sync/sync-facts.ts';
import { timeAgo } from '#plan/sync/sync-summary.ts';
import { settingsCard } from '#settings/settings-card.ts';
import { gatherSyncFacts, syncLine } from './sync-status.ts';

const whenOff: Readonly<Record<SyncChannel, string>> = {
  orvane: 'Not signed in.',
  calendar: 'Not connected.',
  tasks: 'No list is linked.',
};

/** What a row says. `ago` is when the channel was last synced. */
const sentences: Readonly<
  Record<ChannelState, (channel: SyncChannel, facts: SyncFacts, ago: string | null) => string>
> = {
  // Each channel is switched on in its own way, so this state alone needs a wording per channel.
  off: (channel) => whenOff[channel],
  working: () => 'Syncing now…',
  'needs-auth': (_channel, _facts, ago) =>
    ago ? `Needs reconnecting. Last synced ${ago}.` : 'Needs reconnecting.',
  // An empty error text also gets the fallback, which `??` would let through as a blank line.
  error: (_channel, { lastError }) => lastError || 'Stopped, and it did not say why.',
  'wrong-clock': (_channel, facts) => wrongClockText(facts),
  offline: (_channel, _facts, ago) =>
    ago ? `Offline. Everything is saved here; last reached ${ago}.` : 'Offline. Everything is saved here.',
  // With a `pendingCount` of 1 this reads "1 change waiting to sync."
  pending: (_channel, { pendingCount }) => `${plural(pendingCount, 'change')} waiting to sync.`,
  idle: (_channel, _facts, ago) => (ago ? `Synced ${ago}.` : 'Synced.'),
};

/** The button of a channel. The account has none, because it syncs by itself. */
function action(
  channel: SyncChannel,
  state: ChannelState,
  google: GoogleSync | undefined,
): HTMLElement | undefined {
  // A channel that is off has nothing to sync or reconnect, so its row stays without a button even
  // when Google is there.
  if (!google || channel === 'orvane' || state === 'off') return undefined;
  if (state === 'needs-auth') {
    return makeButton('mini-btn is-main', () => void google.reconnect(), 'Reconnect Google');
  }
  const sync = () => void (channel === 'calendar' ? google.syncCalendar(true) : google.syncTasks(true));
  return makeButton('mini-btn', sync, 'Sync now');
}

/** The card that says for each channel whether it is in sync, with a row for each. */
export function syncCard(sync: Pick<AccountSync, 'facts'>, google?: GoogleSync): HTMLElement {
  // Facts, states and ages are all worked out from this one moment, so that the rows agree with
  // each other.
  const now = new Date();
  const facts = gatherSyncFacts(sync, google, now);
  const rows = syncChannels.map((channel) => {
    const state = channelState(channel, facts[channel], now);
    const tone = channelTone(state);
    const { lastSyncedAt } = facts[channel];
    // A channel that has never synced passes its empty `lastSyncedAt` on in place of an age, and
    // the sentence then leaves out the time.
    const says = sentences[state](channel, facts[channel], lastSyncedAt && timeAgo(lastSyncedAt, now));
    return makeDiv(
      `sw-row sync-row is-${tone}`,
      makeDiv(
        'gs-words',
        syncLine(tone, syncChannelNames[channel]),
        buildElement('p', { class: 'gs-blurb' }, says),
      ),
      action(channel, state, google),
    );
  });
  return settingsCard(configSectionHead('Sync'), rows);
}
