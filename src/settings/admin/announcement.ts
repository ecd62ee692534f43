import type { ClockTime, DayKey, IsoTime } from '#foundation/basic-types.ts';
import { withCapital } from '#foundation/text.ts';
import type { SelectChoice } from '#foundation/ui/setting-rows.ts';
import { isKnownPage, resolveAlias } from '#shell/tables/pages.ts';

export type AnnouncementChannels = 'app' | 'email' | 'both';

/** Whom an announcement is for: an account must pass both filters. */
export interface AnnouncementAudience {
  readonly activity: 'all' | 'active' | 'inactive';
  /** Whether the account may use test features. */
  readonly test: 'any' | 'on' | 'off';
}

/** An announcement that is being written. */
export interface AnnouncementDraft {
  /** The one that waits to be sent and is being changed; none for a new one. */
  id: string | undefined;
  title: string;
  body: string;
  link: string;
  channels: AnnouncementChannels;
  when: 'now' | 'later';
  /** When it goes out later, by the clock of this device. */
  date: DayKey;
  time: ClockTime;
}

/** An announcement as the backend keeps it. */
export interface Announcement {
  readonly id: string;
  readonly title: string;
  readonly body: string;
  readonly link: string | null;
  readonly channels: AnnouncementChannels;
  readonly audience: Partial<AnnouncementAudience> | null;
  readonly send_at: IsoTime | null;
  readonly sent_at: IsoTime | null;
  readonly status: 'scheduled' | 'sending' | 'sent' | 'canceled';
  readonly counts: { readonly app?: number; readonly email?: number } | null;
}

export const everybody: AnnouncementAudience = { activity: 'all', test: 'any' };
export const announceTitleMax = 120;
export const announceBodyMax = 1000;

export const channelChoices: readonly SelectChoice<AnnouncementChannels>[] = [
  { id: 'app', label: 'In app' },
  { id: 'email', label: 'Email' },
  { id: 'both', label: 'Both' },
];

const two = (number: number) => String(number).padStart(2, '0');

/** A moment as the date and time fields of this device show it. */
function deviceClock(moment: Date): { date: DayKey; time: ClockTime } {
  return {
    date: `${moment.getFullYear()}-${two(moment.getMonth() + 1)}-${two(moment.getDate())}`,
    time: `${two(moment.getHours())}:${two(moment.getMinutes())}`,
  };
}

/** The moment for which a draft is timed. */
export function sendMoment({ date, time }: Pick<AnnouncementDraft, 'date' | 'time'>): Date {
  return new Date(`${date}T${time}`);
}

/** An empty draft; when it is timed, it goes out tomorrow morning. */
export function newDraft(now: Date): AnnouncementDraft {
  const { date } = deviceClock(new Date(now.getTime() + 24 * 3600_000));
  return { id: undefined, title: '', body: '', link: '', channels: 'both', when: 'now', date, time: '09:00' };
}

/** An announcement that waits, to be written anew. */
export function draftOf({ id, title, body, link, channels, send_at }: Announcement): AnnouncementDraft {
  return {
    id,
    title,
    body,
    link: link ?? '',
    channels,
    when: 'later',
    ...deviceClock(new Date(send_at ?? '')),
  };
}

/** Whether a link leads to an address or to a page that there is, or was left out. */
function leadsSomewhere(link: string): boolean {
  const [, page] = /^#([^\s?]+)\S*$/.exec(link) ?? [];
  return page === undefined ? /^(https:\/\/\S+)?$/.test(link) : isKnownPage(resolveAlias(page));
}

/** What is wrong with a draft, if anything. */
export function checkAnnouncement({ title, body, link }: AnnouncementDraft): string | undefined {
  if (!title.trim()) return 'Give it a title.';
  if (title.length > announceTitleMax) return `Keep the title under ${announceTitleMax} characters.`;
  if (!body.trim()) return 'Write a message.';
  if (body.length > announceBodyMax) return `Keep the message under ${announceBodyMax} characters.`;
  if (!leadsSomewhere(link.trim())) {
    return 'A link starts with https:// (or # for a page in the app).';
  }
  return undefined;
}

/** An audience in words. */
export function audienceText({ activity, test }: Partial<AnnouncementAudience>): string {
  const parts = [
    activity && activity !== 'all' && activity,
    test && test !== 'any' && `test features ${test}`,
  ].filter((part) => !!part);
  const text = parts.join(' · ');
  return withCapital(text) || 'All';
}

const moments = new Intl.DateTimeFormat('en-US', {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
});

/** Tue, Nov 17, 9:00 AM, by the clock of this device. */
export function momentText(moment: Date | IsoTime | null): string {
  const date = new Date(moment ?? '');
  return Number.isNaN(date.getTime()) ? '—' : moments.format(date);
}

/** When an announcement goes out, or what became of it. */
export function whenText({ status, send_at, sent_at, counts }: Announcement): string {
  if (status === 'canceled') return `Cancelled (${momentText(send_at)})`;
  if (status === 'sending') return 'Sending…';
  if (status !== 'sent') return momentText(send_at);
  const reached = [counts?.app && `${counts.app} in app`, counts?.email && `${counts.email} emails`];
  return `${momentText(sent_at ?? send_at)} · ${reached.filter(Boolean).join(', ') || 'sent'}`;
}
