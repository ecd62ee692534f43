import { backendSettings } from '#cloud/backend-settings.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { buildConfig, isDevBuild } from '#foundation/build-settings.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { SignalSet, Trigger } from '#foundation/signals.ts';
import { announcementsNotSetUp, failureText, Report } from './admin-reports.ts';
import {
  type Announcement,
  type AnnouncementAudience,
  type AnnouncementDraft,
  draftOf,
  everybody,
  momentText,
  newDraft,
  sendMoment,
} from './announcement.ts';

/** How many an announcement would reach. */
export interface ReachCount {
  readonly match: number;
  readonly total: number;
  readonly phone: number;
  readonly email: number;
  /** Those who want no e-mail about the product. */
  readonly optout: number;
}

/** Where the device keeps a new announcement while another one is changed, and until the next visit. */
const draftKey = 'orvane.announcement.draft';

/** A new announcement as far as it was written; an empty one when nothing was. */
function begunDraft(): AnnouncementDraft {
  return { ...newDraft(new Date()), ...readStoredJson<Partial<AnnouncementDraft>>(draftKey) };
}

/** What an administrator is writing. */
export const desk = {
  draft: begunDraft(),
  audience: everybody,
  /** Whom the new announcement is for, while one that waits is changed. */
  audienceAside: undefined as AnnouncementAudience | undefined,
  /** What became of the last thing that was asked for. */
  note: undefined as { text: string; isProblem: boolean } | undefined,
  isBusy: false,
  /** Those that are being taken back. */
  cancelling: new SignalSet<string>(),
};

/** Another announcement is being written. */
export const draftChanges = new Trigger();
/** Anything else has changed but what is typed. */
export const deskChanges = new Trigger();

const problemText = (failure: unknown, otherwise: string) =>
  failureText(failure, { notSetUp: announcementsNotSetUp, otherwise });

export const reachReport = new Report<ReachCount>('admin_announce_count', {
  signedOut: 'Sign in first.',
  notSetUp: announcementsNotSetUp,
  otherwise: 'The count could not be loaded.',
});
export const sentReport = new Report<readonly Announcement[]>('admin_announce_list', {
  signedOut: 'Sign in first.',
  notSetUp: announcementsNotSetUp,
  otherwise: 'Announcements could not be loaded.',
});

/** The account of whoever writes. */
export type DeskAccount = Pick<AccountSync, 'rest' | 'accessToken'>;

/** The filters as the backend takes them, which does not know who tests. */
export function sentAudience(): AnnouncementAudience & { testers: readonly string[] | null } {
  return { ...desk.audience, testers: isDevBuild() ? null : buildConfig.testerEmails };
}

export function say(text: string, isProblem = false): void {
  desk.note = text ? { text, isProblem } : undefined;
  deskChanges.note();
}

function open(draft: AnnouncementDraft): void {
  desk.draft = draft;
  draftChanges.note();
  deskChanges.note();
}

/**
 * Changes a text of whatever is being written now. A field that somebody is in still shows the last announcement when
 * that was sent meanwhile: what they add belongs to the next one.
 */
export function write(field: 'title' | 'body' | 'link', text: string): void {
  desk.draft[field] = text;
  const { id, title, body, link } = desk.draft;
  if (!id) writeStoredJson(draftKey, { title, body, link });
}

/** Goes on with the new announcement, as far as it was written. */
export function writeNew(): void {
  if (desk.audienceAside) chooseAudience(desk.audienceAside);
  desk.audienceAside = undefined;
  open(begunDraft());
}

/** Changes an announcement that waits. */
export function writeAnew(announcement: Announcement): void {
  desk.audienceAside ??= desk.audience;
  open(draftOf(announcement));
  chooseAudience({ ...everybody, ...announcement.audience });
}

/** Chooses whom it is for. What was counted before says nothing any more, and can't be confirmed. */
export function chooseAudience(audience: AnnouncementAudience): void {
  desk.audience = audience;
  reachReport.forget();
  deskChanges.note();
}

interface Reply {
  readonly ok?: boolean;
  readonly error?: string;
  readonly counts?: {
    readonly app?: number;
    readonly email?: number;
    readonly phone?: number;
    readonly notes?: readonly string[];
  };
}

/** Calls the function that sends announcements. */
async function callAnnounce(sync: DeskAccount, body: object): Promise<Reply> {
  const settings = backendSettings();
  const token = await sync.accessToken();
  if (!settings || !token) throw new Error('Sign in first.');
  const response = await fetch(`${settings.url}/functions/v1/announce`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      apikey: settings.anonKey,
      'content-type': 'application/json',
    },
    body: JSON.stringify(body),
  });
  if (response.status === 404) {
    throw new Error('The announce function is not deployed on this project yet.');
  }
  const reply: Reply = await response.json().catch(() => ({}));
  if (!response.ok) throw new Error(reply.error || `The send failed (${response.status}).`);
  return reply;
}

/** What is sent of a draft. */
function wording({ title, body, link, channels }: AnnouncementDraft) {
  return { title, body, link: link.trim() || null, channels };
}

/** Does what takes a while; meanwhile nothing else can be sent. */
async function whileBusy(beginning: string, work: () => Promise<void>): Promise<void> {
  if (desk.isBusy) return;
  desk.isBusy = true;
  say(beginning);
  try {
    await work();
  } catch (failure) {
    say(problemText(failure, 'It could not be sent.'), true);
  }
  desk.isBusy = false;
  deskChanges.note();
}

function sayWithRemarks(text: string, remarks: readonly string[] = []): void {
  say([text, ...remarks].join(' '), remarks.length > 0);
}

/** Sends the draft to whoever writes it, and to nobody else. */
export function sendToMe(sync: DeskAccount): Promise<void> {
  const { draft } = desk;
  return whileBusy('Sending to you…', async () => {
    const { counts } = await callAnnounce(sync, { action: 'test', draft: wording(draft) });
    const bell = counts?.phone ? 'in your bell and on your phone' : 'in your bell';
    const places = [
      draft.channels !== 'email' && bell,
      draft.channels !== 'app' && counts?.email && 'by email',
    ].filter(Boolean);
    if (places.length > 0) sayWithRemarks(`Sent to you ${places.join(' and ')}.`, counts?.notes);
    else say(['Nothing was sent to you.', ...(counts?.notes ?? [])].join(' '), true);
  });
}

/** Goes on after a draft was saved to be sent. What was typed in it meanwhile stays, as the next announcement. */
function goOnAfter(draft: AnnouncementDraft, sent: AnnouncementDraft): void {
  const { title, body, link } = draft;
  const isAsSent = title === sent.title && body === sent.body && link === sent.link;
  if (isAsSent && !sent.id) removeStoredKey(draftKey);
  if (desk.draft !== draft) return;
  if (isAsSent) writeNew();
  else open({ ...draft, id: undefined });
}

/** Sends the draft to all whom it is for, now or when its time has come. */
export function sendToAll(sync: DeskAccount): Promise<void> {
  const { draft } = desk;
  const sent = { ...draft };
  const moment = sent.when === 'later' ? sendMoment(sent) : undefined;
  return whileBusy(moment ? 'Scheduling…' : 'Sending…', async () => {
    const p = {
      id: sent.id ?? null,
      ...wording(sent),
      audience: sentAudience(),
      send_at: moment?.toISOString() ?? null,
    };
    try {
      const saved = (await sync.rest('POST', 'rpc/admin_announce_save', { p })) as Announcement | undefined;
      if (!saved) throw new Error('It could not be saved.');
      // From here on it goes out by itself, also when the page is closed now.
      goOnAfter(draft, sent);
      if (moment) say(`Scheduled for ${momentText(moment)}.`);
      else sayReached(sent, await sendSaved(sync, saved));
    } finally {
      // It may have been saved although no answer came.
      sentReport.forget();
    }
  });
}

/** Sends now what was saved; without an answer it goes out by itself. */
async function sendSaved(sync: DeskAccount, { id, status, counts }: Announcement): Promise<Reply> {
  // Saved by an earlier try, whose answer was lost.
  if (status === 'sent') return { ok: true, counts: counts ?? {} };
  return callAnnounce(sync, { action: 'now', id }).catch(() => ({}));
}

function sayReached({ channels }: AnnouncementDraft, { ok, counts }: Reply): void {
  const { app = 0, email = 0, notes } = counts ?? {};
  const reached = [channels !== 'email' && `${app} in app`, channels !== 'app' && `${email} emails`];
  if (ok) sayWithRemarks(`Sent: ${reached.filter(Boolean).join(', ')}.`, notes);
  else say('Saved. It goes out within 5 minutes.');
}

/** Takes back an announcement that waits. Whoever is changing it goes on with a new one. */
export async function cancelAnnouncement(sync: DeskAccount, id: string): Promise<void> {
  desk.cancelling.add(id);
  try {
    await sync.rest('POST', 'rpc/admin_announce_cancel', { p_id: id });
    if (desk.draft.id === id) open({ ...desk.draft, id: undefined });
    say('Cancelled.');
  } catch (failure) {
    say(problemText(failure, 'It could not be cancelled.'), true);
  }
  desk.cancelling.delete(id);
  sentReport.forget();
}
