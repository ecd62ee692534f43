import { SupabaseError } from '#cloud/backend-error.ts';
import { withLock } from '#cloud/named-locks.ts';
import { isClockKnown } from '#foundation/known-clock.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import { cutText } from '#foundation/text.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import { soundMembers, soundShares } from '#plan/intake/share-fields.ts';
import { boardInPlaceOf } from '#plan/lists/converted-boards.ts';
import {
  defaultEmailPrefs,
  type EmailPrefs,
  emptyShareState,
  type ShareState,
  shareNameLimit,
} from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { tryAgainNow } from './next-try.ts';
import { isInPlace, takeLostWords } from './recent-words.ts';
import type { ShareEmail } from './record-operations.ts';
import { replacedText } from './refusal-words.ts';
import { ShareOperations, sharePath } from './share-operations.ts';
import { KnownShares, sharesMarkKey } from './share-storage.ts';
import { type Ask, moveCursor, readChanged, readWhole, ShareSync } from './share-sync.ts';
import type { ShareAccount } from './shares-on-device.ts';
import { unassignGone } from './unassign.ts';

const passAfterMs = 2_500;
const nextPassMs = 500;
const passEveryMs = 60_000;

/** For how long a deletion may still be undone on another device, or in another tab. */
const undoneWithinMs = 86_400_000;

/** Removes later rows with the same id. A share that was just joined can still be among the invitations. */
const onceEach = <Row extends { id: string }>(rows: readonly Row[]): Row[] =>
  rows.filter(({ id }, place) => rows.findIndex((row) => row.id === id) === place);

/**
 * Shares parts of the plan with others, and loads what others share.
 *
 * The owner's plan is always the original. A sync copies it to the account, where others can see and change it, and
 * takes their changes into the plan.
 */
export class ShareEngine extends ShareOperations {
  /** Loads the notices that the account has for the person. They come after the tasks that they are about. */
  readNotices: (() => Promise<void>) | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether another sync is needed after the current one. */
  #again = false;
  /** The trash when it was last looked at, with the ids of what was in it. */
  #trash: readonly TrashEntry[] = [];
  #inTrash: ReadonlySet<string> = new Set();
  /**
   * The shares whose object can't come back: it has left the trash without being restored, or was gone for so long when
   * the application was started that nobody can undo that any more.
   */
  readonly #over = new Set<string>();

  /** Creates the engine with what is stored on the device. */
  static async open(store: PlanStore, sync: ShareAccount): Promise<ShareEngine> {
    const known = new KnownShares();
    return new ShareEngine(store, sync, known, await known.read());
  }

  /** Keeps shares synced for as long as the page is open. */
  start(): void {
    const run = () => {
      tryAgainNow();
      void this.run();
    };
    this.store.subscribe(() => {
      // After somebody has signed in, nothing is known of what they share.
      const isOfAnother = this.me !== this.st.userId;
      if (isOfAnother || this.owned().length > 0) this.schedule();
      if (this.owned().length > 0) this.#lookIntoTrash();
    });
    addEventListener('focus', run);
    addEventListener('online', run);
    addEventListener('storage', ({ key }) => {
      if (key === sharesMarkKey && !this.isRunning) void this.follow();
    });
    setInterval(() => document.visibilityState === 'visible' && run(), passEveryMs);
    this.resumeUnsent();
    run();
  }

  /** Syncs once. If a sync is already running, another one follows it. */
  async run(): Promise<void> {
    const { me } = this;
    if (!this.sync.configured || !me) return;
    if (this.isRunning) {
      this.#again = true;
      return;
    }
    this.isRunning = true;
    try {
      await withLock('orvane.shares', () => this.#pass(me));
    } catch (error) {
      this.noteFailure(error);
      this.#noteTables(!(error instanceof SupabaseError && error.status === 404));
    } finally {
      this.isRunning = false;
      if (this.#again) this.schedule(nextPassMs);
      this.#again = false;
    }
  }

  #noteTables(areThere: boolean): void {
    if (this.missing === !areThere) return;
    this.missing = !areThere;
    this.emit();
  }

  async #pass(me: string): Promise<void> {
    const ask: Ask = async (...request) => {
      const answer = this.me === me && (await this.sync.rest(...request));
      // Later answers would belong to another person.
      if (this.me !== me) throw new Error('The account was left.');
      return answer;
    };
    if (this.st.userId !== me) {
      this.st = emptyShareState(me);
      this.planReady = false;
    }
    await ask('POST', 'rpc/claim_shares', {});
    await this.#readShares(ask);
    this.#tellOfAccepted();
    this.resumeUnsent();
    // From here on, errors that are skipped stay in `lastError`.
    this.lastError = '';
    await this.#syncOwned(ask);
    for (const { id } of this.incoming()) {
      const rows = await readChanged(this, ask, id);
      for (const row of rows) {
        const known = this.st.records[id]?.find((record) => record.record_id === row.record_id);
        const says = known && replacedText(this, row, known);
        if (says) this.say?.(says);
      }
      if (this.takeRows(id, rows)) this.emit();
      moveCursor(this, id, rows);
    }
    for (const lost of takeLostWords(this)) this.returnWords?.(lost);
    this.onRead?.((written) => isInPlace(this, written));
    await this.readNotices?.();
    await this.#readPrefs(ask);
    const isNews = this.missing || !this.reached;
    this.missing = false;
    this.reached = true;
    if (isNews) this.emit();
    // Stored, so that the next tab that syncs continues from here.
    this.keep();
  }

  /** Tells the person if an invitation was taken back before they accepted it. The account takes the answer anyway. */
  #tellOfAccepted(): void {
    for (const id of this.accepted) {
      const status = this.myMembership(id)?.status;
      if (!status) this.say?.('That invitation was taken back.');
      if (status !== 'invited') this.accepted.delete(id);
    }
  }

  /** Takes over data from the account, and signals a change if there is any. */
  #take(said: Partial<ShareState>): void {
    const isNew = Object.entries(said).some(
      ([key, value]) => !sameJson(this.st[key as keyof ShareState], value),
    );
    if (!isNew) return;
    Object.assign(this.st, said);
    this.emit();
  }

  /** The invitations of the person. The account returns only few fields of them, and separately from other shares. */
  async #readOffers(ask: Ask): Promise<{ share?: unknown; member?: unknown }[]> {
    const offers = await ask('POST', 'rpc/my_invitations', {}).catch((error) => {
      // Older backends return them together with the other shares.
      if (error instanceof SupabaseError && error.status === 404) return null;
      throw error;
    });
    return Array.isArray(offers) ? offers : [];
  }

  async #readShares(ask: Ask): Promise<void> {
    const { shares: knownShares, members: knownMembers } = this.st;
    const offers = await this.#readOffers(ask);
    const read = async (table: string, part: 'share' | 'member') => {
      return [...(await readWhole(ask, table)), ...offers.flatMap((offer) => offer[part] ?? [])];
    };
    const shares = onceEach(soundShares(await read('shares', 'share')));
    const members = onceEach(soundMembers(await read('share_members', 'member')));
    // Somebody was invited or removed here while the account answered, so its answers may be older than that.
    if (this.st.shares !== knownShares || this.st.members !== knownMembers) {
      await this.#readShares(ask);
      return;
    }
    const askedAt = new Map(this.incoming().map(({ id }) => [id, this.myMembership(id)?.created_at]));
    this.#take({ shares, members });
    const { st } = this;
    const known = new Set([...this.owned(), ...this.incoming()].map(({ id }) => id));
    for (const id of Object.keys({ ...st.records, ...st.cursor })) {
      // If somebody has left and was invited again, the account doesn't report what was deleted in between. So the
      // share's records are loaded again.
      const isAskedAgain = askedAt.has(id) && askedAt.get(id) !== this.myMembership(id)?.created_at;
      if (known.has(id) && !isAskedAgain) continue;
      delete st.records[id];
      delete st.cursor[id];
    }
  }

  /** Syncs what the person shares, after their plan has been synced with the account. */
  async #syncOwned(ask: Ask): Promise<void> {
    if (this.owned().length === 0) return;
    await this.sync.run();
    // A plan without the changes of the person's other devices would delete them from the share.
    if (this.sync.status.state !== 'synced') return;
    if (!this.planReady && isClockKnown()) {
      const settled = new Date(Date.now() - undoneWithinMs).toISOString();
      for (const { id, meta } of this.owned()) {
        if (meta?.gone && (meta.goneAt ?? '') < settled) this.#over.add(id);
      }
    }
    this.planReady = true;
    this.#lookIntoTrash();
    unassignGone(this);
    for (const { id } of this.owned()) await this.#syncShare(ask, id);
  }

  #lookIntoTrash(): void {
    const { trash } = this.store;
    if (trash === this.#trash) return;
    this.#trash = trash;
    const before = this.#inTrash;
    this.#inTrash = new Set(trash.flatMap(({ changes }) => changes.filter(isRemoval).map(({ id }) => id)));
    for (const { id, board_kind: kind = 'list', object_id: objectId } of this.owned()) {
      const hasLeft = before.has(objectId) && !this.#inTrash.has(objectId);
      if (hasLeft && !this.infoFor(kind, objectId)) this.#over.add(id);
    }
  }

  /** Goes on with the share of a board as one of what the board has become, such as a list that was a goal. */
  async #followBoard(ask: Ask, shareId: string): Promise<void> {
    const { board_kind: kind = 'list', object_id: id = '' } = this.share(shareId) ?? {};
    if (kind === 'view' || kind === 'notebook') return;
    const board = boardInPlaceOf(this.store.data, { kind, id });
    if (!board || this.shareOf(board.kind, board.id)) return;
    const changes = { board_kind: board.kind, object_id: board.id };
    await ask('PATCH', sharePath(shareId), changes);
    this.changeShare(shareId, changes);
  }

  async #syncShare(ask: Ask, shareId: string): Promise<void> {
    await this.#followBoard(ask, shareId);
    const share = this.share(shareId);
    if (!share) return;
    const { board_kind: kind = 'list', object_id: objectId, meta } = share;
    const object = this.infoFor(kind, objectId);
    if (object) {
      this.#over.delete(shareId);
      const sync = new ShareSync(this, ask, shareId);
      await sync.run(share, cutText(object.name, shareNameLimit));
      if (sync.hasLeft) this.#again = true;
      return;
    }
    const isOver = this.#over.has(shareId) && !this.#inTrash.has(objectId);
    const wasThere = Boolean(this.st.pushed[shareId]) || Object.hasOwn(this.store.data.tombs ?? {}, objectId);
    if (!isOver && (meta?.gone || !wasThere)) return;
    const sync = new ShareSync(this, ask, shareId);
    // Its tasks can have moved to another list. Once it can't come back, nothing else of it comes into the plan again.
    sync.takesNew = !isOver;
    await sync.takeRecords(share);
    // Somebody can have undone the deletion meanwhile.
    if (sync.hasLeft || this.infoFor(kind, objectId)) {
      this.#again = true;
      return;
    }
    if (isOver) {
      await super.unshare(shareId);
      return;
    }
    const gone = { ...meta, gone: true, goneAt: new Date().toISOString() };
    await ask('PATCH', sharePath(shareId), { meta: gone });
    this.changeShare(shareId, { meta: gone });
  }

  /** Ends a share. What others have written there until now is taken into the plan first. */
  override async unshare(shareId: string): Promise<void> {
    this.noteActing(shareId);
    const ask: Ask = (...request) => this.sync.rest(...request);
    const takeLast = async () => {
      await this.sync.run();
      const share = this.sync.status.state === 'synced' && this.share(shareId);
      if (share) await new ShareSync(this, ask, shareId).takeRecords(share);
    };
    await withLock('orvane.shares', takeLast).catch((error) => this.noteFailure(error));
    await super.unshare(shareId);
  }

  async #readPrefs(ask: Ask): Promise<void> {
    const read = async (columns: string) => {
      const rows = await ask('GET', `notify_prefs?select=${columns}`);
      return (rows as Record<string, boolean>[] | null)?.[0];
    };
    const prefs = await read('email_shared,email_assigned,email_mention');
    // Older backends don't have the setting for product news.
    const updates = await read('email_updates').then(
      (row) => row?.email_updates ?? true,
      () => null,
    );
    this.#take({ prefs: { ...defaultEmailPrefs, ...prefs }, updates });
  }

  schedule(delayMs = passAfterMs): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.run(), delayMs);
  }

  async email(request: ShareEmail): Promise<boolean> {
    if (!hasServerPart('share')) return false;
    try {
      const token = await this.sync.accessToken();
      if (!token) return false;
      const response = await fetch(apiUrl('/api/share/email'), {
        method: 'POST',
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify(request),
      });
      const answer = (await response.json()) as { sent?: unknown } | null;
      return answer?.sent === true;
    } catch {
      return false;
    }
  }

  /** Turns a kind of e-mail on or off. If the account refuses, it fails and the setting stays as it was. */
  async setEmailPref(key: keyof EmailPrefs, on: boolean): Promise<void> {
    const prefs = { ...this.emailPrefs(), [key]: on };
    await this.#setPrefs({ prefs }, prefs);
  }

  /** Turns product news by e-mail on or off. If the account refuses, it fails and the setting stays as it was. */
  async setProductEmails(on: boolean): Promise<void> {
    await this.#setPrefs({ updates: on }, { email_updates: on });
  }

  /** Shows the new setting at once, and sends it to the account. */
  async #setPrefs(chosen: Pick<ShareState, 'prefs' | 'updates'>, columns: object): Promise<void> {
    const { prefs, updates } = this.st;
    Object.assign(this.st, chosen);
    this.emit();
    const row = { ...columns, updated_at: new Date().toISOString() };
    try {
      await this.sync.rest('POST', 'notify_prefs?on_conflict=user_id', row, 'resolution=merge-duplicates');
    } catch (error) {
      this.noteFailure(error);
      Object.assign(this.st, { prefs, updates });
      this.emit();
      throw error;
    }
  }
}
