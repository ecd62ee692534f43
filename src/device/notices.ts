import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { ChangeSignal, noteRead, Remembered } from '#foundation/reads.ts';
import type { IconName } from '#foundation/ui/icons.ts';
import { emptySyncFacts, type SyncFacts } from '#plan/calendar/sync-facts.ts';
import {
  type NoticeTexts,
  reconciledNoticeTypes,
  syncNoticeTexts,
  warningNoticeTypes,
} from '#plan/reminders/notice-texts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Something the person should notice. */
export interface LocalNotice {
  id: string;
  type: string;
  text: string;
  /** Where it leads. */
  link: string | null;
  createdAt: IsoTime;
  /** Null while it is unread. */
  readAt: IsoTime | null;
}

/** Notices that the account holds for the person. */
export interface ServerNoticeSource {
  list(): readonly LocalNotice[];
  /** Marks these as read, or all of them. */
  markRead(ids?: readonly string[]): unknown;
  /** Asks for the newest. */
  refresh?(): unknown;
}

/** Shares that wait for the person's answer. */
export interface ShareInviteSource {
  list(): readonly { id: string; text: string }[];
  respond(id: string, accept: boolean): unknown;
}

/** The icon of each kind of notice; any other kind has the bell. */
export const noticeKindIcons: Readonly<Partial<Record<string, IconName>>> = {
  offline: 'wifiOff',
  'sync-error': 'alert',
  signin: 'alert',
  google: 'alert',
  'google-off': 'link',
  'gtask-copies': 'task',
  shared: 'people',
  assigned: 'check',
  mention: 'note',
  completed: 'check',
  announcement: 'bell',
  reminder: 'clock',
};

const storageKey = 'orvane.notices.v1';
const mostKept = 100;

function newestFirst(notices: readonly LocalNotice[]): LocalNotice[] {
  return [...notices].sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
}

/** The notices that this device keeps for itself. */
export class LocalNotices {
  #items: LocalNotice[] = [];
  /** This device has seen the plan connected with Google, so that it can tell when it no longer is. */
  googleSeen = false;
  readonly #changes = new ChangeSignal();

  constructor() {
    this.#read();
  }

  /** All of them, in no order. */
  get items(): readonly LocalNotice[] {
    noteRead(this.#changes);
    return this.#items;
  }

  #read(): void {
    const stored = readStoredJson<{ items?: unknown; googleSeen?: unknown }>(storageKey);
    this.#items = Array.isArray(stored?.items) ? stored.items : [];
    this.googleSeen = Boolean(stored?.googleSeen);
  }

  /** Takes over what another tab has done to them; `key` is what that tab has written. */
  followTabs(key: string | null): void {
    if (key !== null && key !== storageKey) return;
    this.#read();
    this.#changes.note();
  }

  /** Adds a notice unless it is there already; the oldest make room. */
  add(notice: Omit<LocalNotice, 'readAt'>): void {
    if (this.#items.some(({ id }) => id === notice.id)) return;
    this.#items = newestFirst([...this.#items, { ...notice, readAt: null }]).slice(0, mostKept);
    this.save();
  }

  list(): LocalNotice[] {
    return newestFirst(this.items);
  }

  get unread(): number {
    return this.items.filter(({ readAt }) => !readAt).length;
  }

  /** Something waits to be mended by the person. */
  get warning(): boolean {
    return this.items.some(({ type }) => warningNoticeTypes.has(type));
  }

  /** Raises, rewords and clears the notices about syncing, and tells whether any changed. */
  reconcile({ texts, clearable }: NoticeTexts, now: Date): boolean {
    let changed = false;
    for (const type of reconciledNoticeTypes) {
      const text = texts[type];
      const notice = this.#items.find((item) => item.type === type);
      if (text && !notice) {
        const id = `${type}-${now.getTime()}`;
        this.#items.push({ id, type, text, link: null, createdAt: now.toISOString(), readAt: null });
      } else if (text && notice && notice.text !== text) notice.text = text;
      else if (!text && notice && clearable.has(type)) this.#items.splice(this.#items.indexOf(notice), 1);
      else continue;
      changed = true;
    }
    if (changed) this.save();
    return changed;
  }

  markAllRead(now: Date): void {
    this.#markRead(this.#items, now);
  }

  markRead(id: string, now: Date): void {
    this.#markRead(
      this.#items.filter((item) => item.id === id),
      now,
    );
  }

  #markRead(notices: readonly LocalNotice[], now: Date): void {
    const unread = notices.filter(({ readAt }) => !readAt);
    for (const notice of unread) notice.readAt = now.toISOString();
    if (unread.length > 0) this.save();
  }

  /** Removes a notice. That Google is disconnected is not said again until it has been connected once more. */
  dismiss(id: string): void {
    const notice = this.#items.find((item) => item.id === id);
    if (!notice) return;
    this.#items = this.#items.filter((item) => item !== notice);
    if (notice.type === 'google-off') this.googleSeen = false;
    this.save();
  }

  /** Forgets what was said to one person, for the next. */
  forget(): void {
    this.#items = [];
    this.googleSeen = false;
    this.save();
  }

  setGoogleSeen(seen: boolean): void {
    if (this.googleSeen === seen) return;
    this.googleSeen = seen;
    this.save();
  }

  save(): void {
    writeStoredJson(storageKey, { items: this.#items, googleSeen: this.googleSeen });
    this.#changes.note();
  }
}

/** The notices of this page. */
export const localNotices = new LocalNotices();

const serverNotices = new Remembered<ServerNoticeSource | undefined>(undefined);
const shareInvites = new Remembered<ShareInviteSource | undefined>(undefined);

export function setServerNotices(source: ServerNoticeSource | undefined): void {
  serverNotices.value = source;
}

export function setShareInvites(source: ShareInviteSource | undefined): void {
  shareInvites.value = source;
}

/** A share that waits for the person's answer. */
export interface OpenInvite {
  readonly id: string;
  readonly text: string;
  respond(accept: boolean): unknown;
}

export function openInvites(): OpenInvite[] {
  const source = shareInvites.value;
  return (source?.list() ?? []).map(({ id, text }) => ({
    id,
    text,
    respond: (accept) => source?.respond(id, accept),
  }));
}

/** The notices of the device and of the account, newest first. */
export function allNotices(): LocalNotice[] {
  const invites = openInvites();
  // Whoever is asked to join a share need not be told of it as well.
  const isAsked = ({ type, link }: LocalNotice) =>
    type === 'shared' && invites.some(({ id }) => link?.endsWith(id));
  const ofAccount = (serverNotices.value?.list() ?? []).filter((notice) => !isAsked(notice));
  return newestFirst([...localNotices.list(), ...ofAccount]);
}

/** Asks for what has come since. */
export function refreshNotices(): void {
  serverNotices.value?.refresh?.();
}

/** Whether a notice is kept here, and not by the account. */
export function isOwnNotice(id: string): boolean {
  return localNotices.items.some((notice) => notice.id === id);
}

/** How much waits to be looked at, invitations included. */
export function unreadNoticeCount(): number {
  return allNotices().filter(({ readAt }) => !readAt).length + openInvites().length;
}

export function markNoticeRead(id: string): void {
  const ofAccount = serverNotices.value;
  if (ofAccount?.list().some((notice) => notice.id === id)) ofAccount.markRead([id]);
  else localNotices.markRead(id, new Date());
}

export function markAllNoticesRead(): void {
  localNotices.markAllRead(new Date());
  serverNotices.value?.markRead();
}

/** Brings the notices about syncing in line with how it stands. */
export function reconcileSyncNotices(
  store: PlanStore,
  sync: { readonly facts: SyncFacts },
  google: { calendarFacts(now: Date): SyncFacts; tasksFacts(now: Date): SyncFacts } | undefined,
): void {
  const now = new Date();
  const googleConnected = Boolean(store.data.calendar.connectedAs);
  if (googleConnected) localNotices.setGoogleSeen(true);
  const situation = {
    account: sync.facts,
    calendar: google?.calendarFacts(now) ?? emptySyncFacts,
    tasks: google?.tasksFacts(now) ?? emptySyncFacts,
    googleConnected,
    googleSeen: localNotices.googleSeen,
    problemsShown: store.data.settings.noticeSyncProblems !== false,
    copies: store.gtaskCopiesToAsk().map(({ title }) => title),
  };
  localNotices.reconcile(syncNoticeTexts(situation, now), now);
}
