import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { Signal, Trigger, track } from '#foundation/signals.ts';
import type { IconName } from '#foundation/ui/icons.ts';
import { emptySyncFacts, type SyncFacts } from '#plan/sync/sync-facts.ts';
import {
  type NoticeTexts,
  reconciledNoticeTypes,
  syncNoticeTexts,
  warningNoticeTypes,
} from '#plan/sync/sync-notices.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A message under the bell. */
export interface LocalNotice {
  id: string;
  type: string;
  text: string;
  /** The address that it opens. */
  link: string | null;
  createdAt: IsoTime;
  /** Null if it is unread. */
  readAt: IsoTime | null;
}

/** Provides the notices that the account stores for the person. */
export interface ServerNoticeSource {
  list(): readonly LocalNotice[];
  /** Marks these notices as read, or all of them. */
  markRead(ids?: readonly string[]): unknown;
}

/** Provides the invitations to shares that the person hasn't answered. */
export interface ShareInviteSource {
  list(): readonly { id: string; text: string }[];
  respond(id: string, accept: boolean): unknown;
}

/** The icon of each type of notice. Other types have the bell. */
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
  'missed-reminder': 'clock',
};

const storageKey = 'orvane.notices.v1';
const mostKept = 100;

function newestFirst(notices: readonly LocalNotice[]): LocalNotice[] {
  return [...notices].sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
}

/** The notices that are only stored on this device. */
export class LocalNotices {
  #items: LocalNotice[] = [];
  /** Whether the plan was connected to Google on this device before. Needed for noticing when it is disconnected. */
  googleSeen = false;
  readonly #changes = new Trigger();

  constructor() {
    this.#read();
  }

  /** All notices in no particular order. */
  get items(): readonly LocalNotice[] {
    track(this.#changes);
    return this.#items;
  }

  #read(): void {
    const stored = readStoredJson<{ items?: unknown; googleSeen?: unknown }>(storageKey);
    this.#items = Array.isArray(stored?.items) ? stored.items : [];
    this.googleSeen = Boolean(stored?.googleSeen);
  }

  /** Takes over changes by another tab. `key` is the storage key that it has written. */
  followTabs(key: string | null): void {
    if (key !== null && key !== storageKey) return;
    this.#read();
    this.#changes.note();
  }

  /** Adds a notice if it isn't there yet. If there are too many, the oldest ones are dropped. */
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

  /** Whether there is a problem that the person has to solve. */
  get warning(): boolean {
    return this.items.some(({ type }) => warningNoticeTypes.has(type));
  }

  /** Adds, updates and removes the notices about syncing. Returns whether any have changed. */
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

  /**
   * Removes a notice. If it is the one about disconnected Google, it only comes back after Google has been connected
   * again.
   */
  dismiss(id: string): void {
    const notice = this.#items.find((item) => item.id === id);
    if (!notice) return;
    this.#items = this.#items.filter((item) => item !== notice);
    if (notice.type === 'google-off') this.googleSeen = false;
    this.save();
  }

  /** Deletes the notices, so that the next person on this device doesn't see them. */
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

/** The only instance. */
export const localNotices = new LocalNotices();

const serverNotices = new Signal<ServerNoticeSource | undefined>(undefined);
const shareInvites = new Signal<ShareInviteSource | undefined>(undefined);

export function setServerNotices(source: ServerNoticeSource | undefined): void {
  serverNotices.value = source;
}

export function setShareInvites(source: ShareInviteSource | undefined): void {
  shareInvites.value = source;
}

/** An invitation to a share that hasn't been answered. */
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

/** The notices of this device and of the account, newest first. */
export function allNotices(): LocalNotice[] {
  const invites = openInvites();
  // If the person is already asked to join a share, the notice about it is left out.
  const isAsked = ({ type, link }: LocalNotice) =>
    type === 'shared' && invites.some(({ id }) => link?.endsWith(id));
  const ofAccount = (serverNotices.value?.list() ?? []).filter((notice) => !isAsked(notice));
  return newestFirst([...localNotices.list(), ...ofAccount]);
}

/** Whether a notice is stored on this device, not in the account. */
export function isOwnNotice(id: string): boolean {
  return localNotices.items.some((notice) => notice.id === id);
}

/** The number of unread notices and open invitations. */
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

/** Updates the notices about syncing to the current state. */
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
