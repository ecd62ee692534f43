import type { IsoTime } from '#foundation/basic-types.ts';

/** What a sync channel reports about itself. */
export interface SyncFacts {
  configured: boolean;
  connected: boolean;
  running: boolean;
  /** When the oldest waiting change was made. */
  pendingSince: IsoTime | null;
  pendingCount: number;
  lastSyncedAt: IsoTime | null;
  lastError: string | null;
  /** Whether only the person can connect it again. */
  needsAuth: boolean;
  offline: boolean;
  /** How far the clock of this device is off, such as "a year ahead", if that is too far. */
  clockOff?: string | undefined;
}

/** The facts of a channel that is not there. Those of the others are built on them. */
export const emptySyncFacts: Readonly<SyncFacts> = {
  configured: false,
  connected: false,
  running: false,
  pendingSince: null,
  pendingCount: 0,
  lastSyncedAt: null,
  lastError: null,
  needsAuth: false,
  offline: false,
};

/** What the plan is synced with: the person's account, Google Calendar and Google Tasks. */
export const syncChannels = ['orvane', 'calendar', 'tasks'] as const;

export type SyncChannel = (typeof syncChannels)[number];

export const syncChannelNames: Readonly<Record<SyncChannel, string>> = {
  orvane: 'Orvane',
  calendar: 'Google Calendar',
  tasks: 'Google Tasks',
};

const second = 1000;
const minute = 60 * second;

/** How long a change can wait for its sync before the person is told about it, in milliseconds. */
export const pendingDelay: Readonly<Record<SyncChannel, number>> = {
  orvane: 10 * second,
  calendar: minute,
  tasks: minute,
};

/** How long a channel rests after a sync when nothing waits, in milliseconds. */
export const syncSpacing: Readonly<Record<SyncChannel, number>> = {
  orvane: 0,
  calendar: 5 * minute,
  tasks: minute,
};

export type ChannelState =
  'off' | 'needs-auth' | 'working' | 'offline' | 'error' | 'wrong-clock' | 'pending' | 'idle';
export type SyncTone = 'off' | 'saved' | 'working' | 'waiting' | 'attention';

/** How urgent a tone is. */
export const toneRank: Readonly<Record<SyncTone, number>> = {
  off: 0,
  saved: 1,
  working: 2,
  waiting: 3,
  attention: 4,
};

const tones: Readonly<Record<ChannelState, SyncTone>> = {
  off: 'off',
  idle: 'saved',
  working: 'working',
  pending: 'waiting',
  offline: 'waiting',
  'needs-auth': 'attention',
  error: 'attention',
  'wrong-clock': 'attention',
};

/** The state of a channel. */
export function channelState(channel: SyncChannel, facts: SyncFacts, now: Date = new Date()): ChannelState {
  if (!facts.configured || (!facts.connected && !facts.lastSyncedAt)) return 'off';
  if (facts.needsAuth) return 'needs-auth';
  if (facts.running) return 'working';
  if (facts.offline) return 'offline';
  if (facts.lastError) return 'error';
  if (facts.clockOff) return 'wrong-clock';
  const waits = facts.pendingSince && now.getTime() - Date.parse(facts.pendingSince) > pendingDelay[channel];
  return waits ? 'pending' : 'idle';
}

/** What a person reads whose clock is wrong on this device. */
export function wrongClockText({ clockOff }: SyncFacts): string {
  return `This device’s clock is ${clockOff}. Set it right, or changes get lost.`;
}

/** The tone in which a state is shown. */
export function channelTone(state: ChannelState): SyncTone {
  return tones[state];
}

/** Whether it is time to sync a Google channel; `forced` when the person asked for it. */
export function shouldSyncChannel(
  channel: SyncChannel,
  facts: SyncFacts,
  now: Date = new Date(),
  forced = false,
): boolean {
  if (!facts.configured || facts.running) return false;
  if (forced) return true;
  if (!facts.connected || facts.needsAuth) return false;
  if (!facts.lastSyncedAt || facts.pendingSince) return true;
  // If the time is in the future, it was noted by a device whose clock was ahead.
  return Math.abs(now.getTime() - Date.parse(facts.lastSyncedAt)) >= syncSpacing[channel];
}
