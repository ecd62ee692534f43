import type { SyncState } from '#cloud/sync-status.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { Trigger, track } from '#foundation/signals.ts';
import type { ActorRef } from '#plan/document/history-types.ts';
import { soundRecords } from '#plan/intake/share-fields.ts';
import { effectivePermissions, type ShareRight, type ShareRole } from '#plan/sharing/rights.ts';
import {
  defaultEmailPrefs,
  type EmailPrefs,
  emptyShareState,
  type LaneSummary,
  type Share,
  type ShareAssignee,
  type SharedKind,
  type SharedRecord,
  type SharedTask,
  type ShareMember,
  type ShareMeta,
  type ShareState,
} from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type LocalRecords, localRecords, metaFor, sharedObject, viewLists } from './plan-records.ts';
import { RecordWrites } from './record-writes.ts';
import { KnownShares } from './share-storage.ts';
import type { LostWords, PlacedWords } from './written-words.ts';

/** What sharing needs from the engine that syncs the plan with the account. */
export interface ShareAccount {
  readonly configured: boolean;
  readonly storedUserId: string | undefined;
  readonly storedEmail: string | undefined;
  readonly status: { readonly state: SyncState };
  /** Syncs the plan with the account. Never fails. */
  run(): Promise<void>;
  accessToken(): Promise<string | undefined>;
  /** Sends a request to the backend. Null if the answer is empty. Fails with a `SupabaseError`. */
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;
}

/** A person who takes part in a share. */
export interface SharePerson {
  /** Their user id. */
  id: string;
  /** "Me", or their e-mail address. */
  label: string;
}

/** A task in something that another person shares. */
export interface TaskForMe {
  share: Share;
  rec: SharedTask;
}

/** The part of an e-mail address that is used as a name. */
const nameIn = (email: string | null | undefined): string | undefined => email?.split('@', 1)[0] || undefined;

const isCurrent = ({ status }: ShareMember): boolean => status === 'invited' || status === 'active';

/**
 * What this device knows about the person's shares. It is stored on the device, so that screens can be drawn before the
 * account has answered.
 */
export class SharesOnDevice {
  readonly store: PlanStore;
  readonly sync: ShareAccount;
  /**
   * Whether the plan has been synced since the application was started. Only then does a missing record mean that it
   * was deleted.
   */
  planReady = false;
  /** Whether a sync is running. */
  isRunning = false;
  /** Tells the person something about a shared item, such as that a change was refused. */
  say: ((text: string) => void) | undefined;
  /** Tells the owner which tasks somebody else has deleted. They are set aside in the plan. */
  tellDeleted: ((who: string, taskIds: readonly string[]) => void) | undefined;
  /**
   * What the owner is still to be told of choices that others have overruled, by record. Only the device that writes
   * the record next tells it.
   */
  readonly overruled = new Map<string, string>();
  /** Gives the person a text of theirs to keep, because somebody has deleted it together with what it was in. */
  returnWords: ((lost: LostWords) => void) | undefined;
  /** Called after each sync, with a function that tells whether texts are where the person has written them. */
  onRead: ((isInPlace: (written: PlacedWords) => boolean) => void) | undefined;
  /** The reason for the last failure. Empty after a successful sync. */
  lastError = '';
  /** Whether the account doesn't support sharing. */
  protected missing = false;
  /** Whether the account has answered since the application was started. */
  protected reached = false;

  protected readonly writes = new RecordWrites();
  readonly #known: KnownShares;
  #state: ShareState;
  /** Increased with every change of this data. */
  #turn = 0;
  readonly #changes = new Trigger();
  readonly #listeners = new Set<() => void>();
  #telling: ReturnType<typeof setTimeout> | undefined;
  #isKept = true;

  /** `state` is the stored content of `known`. */
  constructor(store: PlanStore, sync: ShareAccount, known = new KnownShares(), state?: ShareState) {
    this.store = store;
    this.sync = sync;
    this.#known = known;
    this.#state = state ?? emptyShareState(null);
  }

  get st(): ShareState {
    track(this.#changes);
    return this.#state;
  }

  protected set st(state: ShareState) {
    this.#state = state;
    this.#turn += 1;
    this.#changes.note();
  }

  /** Signals a change and stores it on the device. Several changes in the same turn of the event loop are combined. */
  emit(): void {
    this.#changes.note();
    this.#turn += 1;
    this.#isKept = false;
    this.#telling ??= setTimeout(() => {
      this.#telling = undefined;
      if (!this.#isKept) this.keep();
      this.#tell();
    });
  }

  #tell(): void {
    for (const listener of [...this.#listeners]) listener();
  }

  /** Stores the current data on the device, unless the person has signed out. */
  protected keep(): void {
    this.#isKept = true;
    if (this.#state.userId === this.me) this.#known.write(this.#state);
  }

  /** Takes over what another tab has stored, unless something has changed here in the meantime. */
  protected async follow(): Promise<void> {
    const turn = this.#turn;
    const state = await this.#known.read();
    if (!state || this.isRunning || turn !== this.#turn) return;
    this.st = state;
    this.#tell();
  }

  /** Calls a function after every change. Returns the function that ends this. */
  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** The id of the signed-in person. */
  get me(): string | null {
    return this.sync.storedUserId ?? null;
  }

  get myEmail(): string | null {
    return this.sync.storedEmail ?? null;
  }

  /** What the person shares with others. */
  owned(): Share[] {
    const { me } = this;
    return me ? this.st.shares.filter((share) => share.owner_id === me) : [];
  }

  /** What others share with the person, after they have joined. */
  incoming(): Share[] {
    return this.#ofOthers('active');
  }

  /** What others have invited the person to. */
  pending(): Share[] {
    return this.#ofOthers('invited');
  }

  #ofOthers(status: ShareMember['status']): Share[] {
    const { me } = this;
    return this.st.shares.filter(
      (share) => share.owner_id !== me && this.myMembership(share.id)?.status === status,
    );
  }

  share(id: string): Share | undefined {
    return recordById(this.st.shares, id);
  }

  /** The share that the person has created for an object. */
  shareOf(kind: SharedKind, objectId: string): Share | undefined {
    return this.owned().find(
      (share) => share.object_id === objectId && (!share.board_kind || share.board_kind === kind),
    );
  }

  #others(shareId: string): ShareMember[] {
    const { me } = this;
    return this.st.members.filter((member) => member.share_id === shareId && (!me || member.user_id !== me));
  }

  /** The other people who have joined or are invited. */
  membersOf(shareId: string): ShareMember[] {
    return this.#others(shareId).filter(isCurrent);
  }

  /** The other people who have left or declined. */
  formerOf(shareId: string): ShareMember[] {
    return this.#others(shareId).filter(({ status }) => status === 'left' || status === 'declined');
  }

  myMembership(shareId: string): ShareMember | undefined {
    const { me } = this;
    if (!me) return undefined;
    return this.st.members.find((member) => member.share_id === shareId && member.user_id === me);
  }

  /** Whether the person has a certain right in a share. */
  can(shareId: string, right: ShareRight): boolean {
    const share = this.share(shareId);
    const { me } = this;
    if (!share || !me) return false;
    if (share.owner_id === me) return true;
    const member = this.myMembership(shareId);
    return member?.status === 'active' && effectivePermissions(member)[right];
  }

  /** Whether the person can change the columns, the look and the custom assignees of a share. */
  manages(shareId: string): boolean {
    const role = this.me && this.roleOf(shareId, this.me);
    return role === 'owner' || role === 'coowner';
  }

  roleOf(shareId: string, userId: string): ShareRole | null {
    const share = this.share(shareId);
    if (!share) return null;
    if (share.owner_id === userId) return 'owner';
    return this.#activeMembers(shareId).find((member) => member.user_id === userId)?.role ?? null;
  }

  #activeMembers(shareId: string): ShareMember[] {
    return this.st.members.filter(({ share_id, status }) => share_id === shareId && status === 'active');
  }

  /** Everybody who takes part in a share, starting with the owner. */
  people(shareId: string): SharePerson[] {
    const share = this.share(shareId);
    if (!share) return [];
    const { me } = this;
    const person = (id: string, email: string | null) => ({
      id,
      label: id === me ? 'Me' : email || 'Someone',
    });
    return [
      person(share.owner_id, share.owner_email),
      ...this.#activeMembers(shareId).flatMap(({ user_id: id, email }) => (id ? person(id, email) : [])),
    ];
  }

  /**
   * The e-mail addresses of the others on a share. This includes people who are invited, because this device learns a
   * little later that they have joined.
   */
  addressesOn(shareId: string): string[] {
    const share = this.share(shareId);
    const owner = share && share.owner_id !== this.me ? share.owner_email : null;
    return [...(owner ? [owner] : []), ...this.membersOf(shareId).map(({ email }) => email)];
  }

  /** The name of a person with whom something is shared. */
  personName(userId: string): string | null {
    if (userId === this.me) return nameIn(this.myEmail) ?? null;
    const { shares, members } = this.st;
    const email =
      shares.find((share) => share.owner_id === userId && share.owner_email)?.owner_email ??
      members.find((member) => member.user_id === userId)?.email;
    return nameIn(email) ?? null;
  }

  /** The author of a change or comment in a share, as shown in histories and comments. */
  authorOf(share: Share, userId: string | null): ActorRef {
    if (!userId) return { name: 'Someone' };
    const email =
      share.owner_id === userId
        ? share.owner_email
        : this.st.members.find((member) => member.share_id === share.id && member.user_id === userId)?.email;
    return { uid: userId, ...(email && { email }), name: nameIn(email) ?? 'Someone' };
  }

  /** The tasks and notes of a share that aren't deleted, including the person's unconfirmed changes. */
  recordsOf(shareId: string): SharedRecord[] {
    const known = this.st.records[shareId] ?? [];
    return this.writes.shown(shareId, known).filter((record) => !record.deleted_at);
  }

  /**
   * Takes over records of a share from the account. Returns whether any of them was new. Newer records here are kept.
   */
  takeRows(shareId: string, rows: readonly SharedRecord[]): boolean {
    const records = new Map(this.st.records[shareId]?.map((record) => [record.record_id, record]));
    // An older answer can arrive after a newer one.
    const news = rows.filter((row) => row.rev > (records.get(row.record_id)?.rev ?? 0));
    for (const row of soundRecords(news)) records.set(row.record_id, row);
    if (news.length > 0) {
      this.st.records[shareId] = [...records.values()];
      this.#turn += 1;
    }
    return news.length > 0;
  }

  /** The custom assignees of a share. */
  assigneesOf(shareId: string): ShareAssignee[] {
    return this.share(shareId)?.meta?.assignees ?? [];
  }

  /** All columns of a share, or those of one `board` on a view. The records of a view name their board. */
  lanesFor(shareId: string, board?: string): LaneSummary[] {
    const { lanes = [], view } = this.share(shareId)?.meta ?? {};
    const blocks = view?.rows.flatMap((row) => row.columns.flatMap((column) => column.blocks)) ?? [];
    const boards = blocks.filter((block) => block.kind === 'list');
    const meant = board === undefined ? boards : boards.filter((block) => block.board === board);
    return [...lanes, ...meant.flatMap((block) => block.lanes)];
  }

  /**
   * The open tasks in shares of others that concern the person. For each share, `whose` says whether these are all
   * tasks or only those assigned to the person. A task that is in several shares, such as a list and a view that shows
   * it, is there once, if possible from a share where the person can mark it done.
   */
  forMe(whose: (shareId: string) => 'mine' | 'all'): TaskForMe[] {
    const { me } = this;
    const tasks = new Map<string, TaskForMe | undefined>();
    for (const share of this.incoming()) {
      if (this.isBook(share) || share.meta?.gone) continue;
      const isAll = whose(share.id) === 'all';
      const canComplete = this.can(share.id, 'complete');
      for (const rec of this.recordsOf(share.id)) {
        if (rec.kind !== 'task') continue;
        const key = `${share.owner_id} ${rec.record_id}`;
        // The owner's plan has yet to mark it done in the other shares.
        if (rec.data.status === 'done') tasks.set(key, undefined);
        else if (!isAll && rec.data.assignee !== me) continue;
        else if (!tasks.has(key) || (tasks.get(key) && canComplete)) tasks.set(key, { share, rec });
      }
    }
    return [...tasks.values()].filter((task) => task !== undefined);
  }

  /** The open tasks that others have assigned to the person. */
  assignedToMe(): TaskForMe[] {
    return this.forMe(() => 'mine');
  }

  emailPrefs(): EmailPrefs {
    return this.st.prefs ?? { ...defaultEmailPrefs };
  }

  /** Whether the person gets product news by e-mail. Null if the account doesn't support this setting. */
  productEmails(): boolean | null {
    return this.st.updates ?? null;
  }

  /** Whether the account doesn't support sharing. */
  get tablesMissing(): boolean {
    track(this.#changes);
    return this.missing;
  }

  /** Whether sharing works. */
  get available(): boolean {
    return !this.tablesMissing && this.reached;
  }

  isBook(share: Share): boolean {
    return share.board_kind === 'notebook';
  }

  isView(share: Share): boolean {
    return share.board_kind === 'view';
  }

  /** An object in the plan. Undefined if it no longer exists. */
  infoFor(kind: SharedKind, id: string): { name: string } | undefined {
    return sharedObject(this.store, kind, id);
  }

  /** The boards whose items a view shows. */
  viewLists(viewId: string): { kind: BoardKind; id: string }[] {
    return viewLists(this.store, viewId);
  }

  /** The shared description of an object in the plan. */
  metaFor(kind: SharedKind, id: string): ShareMeta {
    return metaFor(this.store, kind, id);
  }

  /** The tasks and notes of the plan that belong to a share. */
  localRecords(share: Share): LocalRecords {
    return localRecords(this.store, share);
  }
}
