import type { IsoTime } from '#foundation/basic-types.ts';
import { Signal } from '#foundation/signals.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { LocalNotice, ServerNoticeSource } from './notices.ts';

/** What the notices need from the account. */
interface Account {
  readonly userId: string | null | undefined;
  /** Sends a request to the backend and returns the answer. Undefined if nobody is signed in. */
  rest(method: string, path: string, body?: unknown): Promise<unknown>;
}

interface StoredNotice {
  readonly id: string;
  readonly type: string;
  readonly text: string;
  readonly link: string | null;
  readonly created_at: IsoTime;
  readonly read_at: IsoTime | null;
}

const query = 'notifications?select=id,type,text,link,created_at,read_at&order=created_at.desc&limit=30';

/** The settings for turning off each type of notice. */
const switches: Readonly<Partial<Record<string, 'noticeShared' | 'noticeAssigned' | 'noticeMention'>>> = {
  shared: 'noticeShared',
  assigned: 'noticeAssigned',
  mention: 'noticeMention',
};

/** Whether the person wants notices of a type. */
function isWanted({ settings }: PlanDocument, type: string): boolean {
  const key = switches[type];
  return !key || settings[key] !== false;
}

interface KnownNotices {
  /** The person whose notices these are. */
  readonly userId: string | null | undefined;
  readonly notices: readonly LocalNotice[];
}

/** The notices that the backend stores for the signed-in person. */
export class AccountNotices implements ServerNoticeSource {
  readonly #account: Account;
  readonly #store: { readonly data: PlanDocument };
  readonly #known = new Signal<KnownNotices>({ userId: undefined, notices: [] });
  /** When notices were read here. Kept until the account has confirmed it. */
  readonly #readHere = new Map<string, IsoTime>();

  constructor(account: Account, store: { readonly data: PlanDocument }) {
    this.#account = account;
    this.#store = store;
  }

  get #all(): readonly LocalNotice[] {
    const { userId, notices } = this.#known.value;
    return userId === this.#account.userId ? notices : [];
  }

  list(): readonly LocalNotice[] {
    return this.#all.filter(({ type }) => isWanted(this.#store.data, type));
  }

  #show(notices: readonly LocalNotice[]): void {
    if (JSON.stringify(notices) === JSON.stringify(this.#all)) return;
    this.#known.value = { userId: this.#account.userId, notices };
  }

  /** Loads the latest notices. If that fails, the next call tries again. */
  async refresh(): Promise<void> {
    const { userId } = this.#account;
    const rows = (await this.#account.rest('GET', query).catch(() => undefined)) as
      | StoredNotice[]
      | undefined;
    if (!rows || userId !== this.#account.userId) return;
    if (this.#known.value.userId !== userId) this.#readHere.clear();
    this.#show(
      rows.map(({ created_at: createdAt, read_at: readAt, ...notice }) => ({
        ...notice,
        createdAt: new Date(createdAt).toISOString(),
        readAt: readAt ?? this.#readHere.get(notice.id) ?? null,
      })),
    );
    const unknown = rows.filter(({ id, read_at }) => !read_at && this.#readHere.has(id));
    await this.#tellRead(unknown.map(({ id }) => id));
  }

  /** Marks notices as read in the account. If that fails, it is repeated after the next answer. */
  async #tellRead(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    const path = `notifications?id=in.(${ids.join(',')})`;
    await this.#account.rest('PATCH', path, { read_at: this.#readHere.get(ids[0] ?? '') }).catch(() => {});
  }

  /** Marks notices as read, here at once and then in the account. */
  async markRead(ids?: readonly string[]): Promise<void> {
    const read = this.list().filter(({ id, readAt }) => !readAt && (ids?.includes(id) ?? true));
    if (read.length === 0) return;
    const readAt = new Date().toISOString();
    for (const { id } of read) this.#readHere.set(id, readAt);
    this.#show(this.#all.map((notice) => (read.includes(notice) ? { ...notice, readAt } : notice)));
    await this.#tellRead(read.map(({ id }) => id));
  }
}
