import type { IsoTime } from '#foundation/basic-types.ts';
import { plural } from '#foundation/text.ts';
import {
  type ChannelState,
  channelState,
  channelTone,
  type SyncChannel,
  type SyncFacts,
  type SyncTone,
  syncChannelNames,
  syncChannels,
  toneRank,
  wrongClockText,
} from './sync-facts.ts';

/** The combined state of all channels. */
export interface SyncSummary {
  tone: SyncTone;
  label: string;
  /** A line for each channel that is on. */
  detail: string;
  /** How many changes are waiting. */
  pending: number;
  /** The channels that need the person. */
  blocked: SyncChannel[];
}

interface Channel {
  id: SyncChannel;
  facts: SyncFacts;
  state: ChannelState;
}

/** Sums up the state of the three channels. */
export function summarizeSyncStatus(
  facts: Readonly<Record<SyncChannel, SyncFacts>>,
  now: Date = new Date(),
): SyncSummary {
  const channels = syncChannels.map((id) => ({
    id,
    facts: facts[id],
    state: channelState(id, facts[id], now),
  }));
  const tones = channels.map(({ state }) => channelTone(state));
  const tone = tones.reduce((worst, each) => (toneRank[each] > toneRank[worst] ? each : worst), 'off');
  const pending = channels
    .filter(({ state }) => state === 'pending')
    .reduce((sum, channel) => sum + channel.facts.pendingCount, 0);
  const lines = channels
    .filter(({ state }) => state !== 'off')
    .map(
      (channel) => `${syncChannelNames[channel.id]}: ${channelStateWords(channel.state, channel.facts, now)}`,
    );
  return {
    tone,
    label: syncStatusLabel(tone, channels, pending),
    detail: lines.join('\n') || 'Nothing is connected. This browser is the only copy.',
    pending,
    blocked: channels.filter(({ state }) => channelTone(state) === 'attention').map(({ id }) => id),
  };
}

/** The words for changes that aren't in the account yet. */
export const changesWaiting = (count: number): string => `${plural(count, 'change')} waiting`;

/** A few words about the state of all channels. */
export function syncStatusLabel(tone: SyncTone, channels: readonly Channel[], pending: number): string {
  switch (tone) {
    case 'off':
      return 'This browser only';
    case 'saved':
      return 'Everything synced';
    case 'working':
      return 'Syncing…';
    case 'waiting': {
      if (!channels.some(({ state }) => state === 'offline')) return changesWaiting(pending);
      const hasAccount = channels.some(({ id, facts }) => id === 'orvane' && facts.configured);
      return hasAccount ? 'Offline — saved here' : 'Offline';
    }
    case 'attention': {
      const [only, ...others] = channels.filter(({ state }) => channelTone(state) === 'attention');
      if (!only || others.length) return 'Sync stopped — tap';
      if (only.state === 'error') return `${syncChannelNames[only.id]} stopped`;
      if (only.state === 'wrong-clock') return `Clock is ${only.facts.clockOff}`;
      return only.id === 'orvane' ? 'Sign in again' : 'Reconnect Google';
    }
  }
}

/** What a channel's line says after its name. */
export function channelStateWords(state: ChannelState, facts: SyncFacts, now: Date = new Date()): string {
  const { lastSyncedAt, pendingCount } = facts;
  const ago = lastSyncedAt && timeAgo(lastSyncedAt, now);
  switch (state) {
    case 'off':
      return 'not connected';
    case 'working':
      return 'syncing now';
    case 'needs-auth':
      return 'needs you to connect again';
    case 'error':
      return facts.lastError || 'stopped';
    case 'wrong-clock':
      return wrongClockText(facts);
    case 'offline':
      return ago ? `offline — last reached ${ago}` : 'offline — never reached';
    case 'pending': {
      const waiting = pendingCount ? changesWaiting(pendingCount) : 'changes waiting';
      return ago ? `${waiting}, last synced ${ago}` : waiting;
    }
    case 'idle':
      return ago ? `synced ${ago}` : 'in step';
  }
}

/** How long ago a moment was, in words. */
export function timeAgo(moment: IsoTime, now: Date = new Date()): string {
  const minutes = Math.floor((now.getTime() - Date.parse(moment)) / 60_000);
  if (Number.isNaN(minutes)) return 'at an unknown time';
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours} hr ago`;
  const days = Math.floor(hours / 24);
  return days === 1 ? 'yesterday' : `${days} days ago`;
}
