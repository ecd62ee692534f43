import type { IsoTime } from '#foundation/basic-types.ts';
import { type ChannelState, channelState, type SyncFacts, wrongClockText } from './sync-facts.ts';

/** The notices that appear and disappear with the state of syncing, in the order in which they are shown. */
export const reconciledNoticeTypes = [
  'offline',
  'sync-error',
  'signin',
  'google',
  'google-off',
  'gtask-copies',
] as const;

export type ReconciledNoticeType = (typeof reconciledNoticeTypes)[number];

/** Notices of something that only the person can fix. */
export const warningNoticeTypes: ReadonlySet<string> = new Set<ReconciledNoticeType>([
  'sync-error',
  'signin',
  'google',
  'google-off',
]);

/** The notices that should be shown now, and the types whose notices may be removed when they have no text here. */
export interface NoticeTexts {
  texts: Partial<Record<ReconciledNoticeType, string>>;
  clearable: ReadonlySet<ReconciledNoticeType>;
}

/** What the notices about syncing depend on. */
export interface SyncSituation {
  account: SyncFacts;
  calendar: SyncFacts;
  tasks: SyncFacts;
  /** The plan is connected with a Google account. */
  googleConnected: boolean;
  /** This device has seen the plan connected with Google. */
  googleSeen: boolean;
  /** The person wants to hear of problems with syncing. */
  problemsShown: boolean;
  /** Titles of the tasks that are in Google Tasks twice. */
  copies: readonly string[];
}

/** Tells which tasks are in Google Tasks twice; undefined when there are none. */
export function gtaskCopiesSentence(titles: readonly string[]): string | undefined {
  const [first, second, ...others] = titles.map((title) => `“${title}”`);
  if (!first) return undefined;
  if (!second) return `${first} is in Google Tasks twice.`;
  if (others.length === 0) return `${first} and ${second} are in Google Tasks twice.`;
  return `${first}, ${second} and ${others.length} more are in Google Tasks twice.`;
}

function googleText(calendar: ChannelState, tasks: ChannelState): string | undefined {
  if (calendar === 'needs-auth' || tasks === 'needs-auth') return 'Google needs reconnecting.';
  const failed = [calendar === 'error' && 'Calendar', tasks === 'error' && 'Tasks'].filter(Boolean);
  return failed.length > 0 ? `Google ${failed.join(' and ')} sync failed.` : undefined;
}

/** The notices for the present state of syncing. While a channel is working, its earlier notice stays. */
export function syncNoticeTexts(situation: SyncSituation, now: Date): NoticeTexts {
  const texts: NoticeTexts['texts'] = {};
  const copies = gtaskCopiesSentence(situation.copies);
  if (copies) texts['gtask-copies'] = copies;
  if (!situation.problemsShown) return { texts, clearable: new Set(reconciledNoticeTypes) };

  const account = channelState('orvane', situation.account, now);
  const calendar = channelState('calendar', situation.calendar, now);
  const tasks = channelState('tasks', situation.tasks, now);
  const clearable = new Set<ReconciledNoticeType>(['gtask-copies', 'google-off']);
  const googleWorks = calendar === 'working' || tasks === 'working';
  if (account !== 'working') clearable.add('sync-error').add('signin');
  if (!googleWorks) clearable.add('google');
  if (account !== 'working' && !googleWorks) clearable.add('offline');

  if ([account, calendar, tasks].includes('offline')) {
    texts.offline = 'You’re offline. Changes are saved here and will sync when you’re back.';
  }
  if (account === 'error') {
    texts['sync-error'] = `Sync with your account failed. ${situation.account.lastError ?? ''}`.trim();
  }
  if (account === 'wrong-clock') texts['sync-error'] = wrongClockText(situation.account);
  if (account === 'needs-auth') texts.signin = 'Sign in again to keep syncing.';
  const google = googleText(calendar, tasks);
  if (google) texts.google = google;
  if (situation.calendar.configured && !situation.googleConnected && situation.googleSeen) {
    texts['google-off'] = 'Google is disconnected.';
  }
  return { texts, clearable };
}

/** How long ago something was, as short as possible. */
export function shortAge(time: IsoTime, now: Date): string {
  const seconds = Math.max(0, Math.round((now.getTime() - Date.parse(time)) / 1000));
  if (seconds < 60) return 'now';
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours}h` : `${Math.round(hours / 24)}d`;
}
