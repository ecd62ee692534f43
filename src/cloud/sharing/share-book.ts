import { KnownShares } from '#cloud/share-storage.ts';
import type { SyncState } from '#cloud/sync-status.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import { recordById } from '#foundation/records.ts';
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
} from '#plan/sync/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type LocalRecords, localRecords, metaFor, sharedObject, viewLists } from './plan-records.ts';
import { RecordWrites } from './record-writes.ts';

/** What sharing asks of the engine that keeps the plan in step with the account. */
export interface ShareAccount {
  readonly configured: boolean;
  readonly storedUserId: string | undefined;
  readonly storedEmail: string | undefined;
  readonly status: { readonly state: SyncState };
  /** Brings the plan in step with the account. Never fails. */
  run(): Promise<void>;
  accessToken(): Promise<string | undefined>;
  /** The backend's answer; null when it is empty. Fails with a `SupabaseError`. */
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;
  /** Notes an edit of the plan that its listeners don't hear of. */
  markDirty(): void;
}

/** Somebody who has a part in a share. */
export interface SharePerson {
  /** Their user id. */
  id: string;
  /** "Me", or their e-mail. */
  label: string;
}

/** A task of something that another person shares. */
export interface TaskForMe {
  share: Share;
  rec: SharedTask;
}

/** The part of an address that names the person. */
const nameIn = (email: string | null | undefined): string | undefined => email?.split('@', 1)[0] || undefined;

const isCurrent = ({ status }: ShareMember): boolean => status === 'invited' || status === 'active';

/**
 * What this device knows of the person's shares, and what follows from it. It is kept on the device, so that screens
 * can be drawn before the account has answered.
 */
export class ShareBook {
  readonly store: PlanStore;
  readonly sync: ShareAccount;
  /** The plan has been synced since the application started: what it lacks is gone, not merely on its way. */
  planReady = false;
  /** Whether a pass is under way. */
  isRunning = false;
  /** Why something could not be done last; empty after a pass that went well. */
  lastError = '';
  /** The account knows nothing of sharing. */
  protected missing = false;
  /** The account has answered since the application started. */
  protected reached = false;

  protected readonly writes = new RecordWrites();
  readonly #known: KnownShares;
  #state: ShareState;
  /** Grows with everything that changes here. */
  #turn = 0;
  readonly #changes = new ChangeSignal();
  readonly #listeners = new Set<() => void>();
  #telling: ReturnType<typeof setTimeout> | undefined;
  #isKept = true;

  /** `state` is what `known` has been read to hold. */
  constructor(store: PlanStore, sync: ShareAccount, known = new KnownShares(), state?: ShareState) {
    this.store = store;
    this.sync = sync;
    this.#known = known;
    this.#state = state ?? emptyShareState(null);
  }

  get st(): ShareState {
    noteRead(this.#changes);
    return this.#state;
  }

  protected set st(state: ShareState) {
    this.#state = state;
    this.#turn += 1;
    this.#changes.note();
  }

  /** Tells of a change, and has it kept on the device: once for all that there are in one turn of the event loop. */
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

  /** Keeps on the device what is known now, unless whoever may see it has signed out. */
  protected keep(): void {
    this.#isKept = true;
    if (this.#state.userId === this.me) this.#known.write(this.#state);
  }

  /** Takes over what another tab has found out, unless something has changed here before it was read. */
  protected async follow(): Promise<void> {
    const turn = this.#turn;
    const state = await this.#known.read();
    if (!state || this.isRunning || turn !== this.#turn) return;
    this.st = state;
    this.#tell();
  }

  /** Calls a function after every change; returns what ends that. */
  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** The user id of whoever is signed in. */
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

  /** What others share with the person, who has joined. */
  incoming(): Share[] {
    return this.#ofOthers('active');
  }

  /** What others offer to share with the person. */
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

  /** The share that the person has made of something. */
  shareOf(kind: SharedKind, objectId: string): Share | undefined {
    return this.owned().find(
      (share) => share.object_id === objectId && (!share.board_kind || share.board_kind === kind),
    );
  }

  #others(shareId: string): ShareMember[] {
    const { me } = this;
    return this.st.members.filter((member) => member.share_id === shareId && (!me || member.user_id !== me));
  }

  /** The others who are invited or have joined. */
  membersOf(shareId: string): ShareMember[] {
    return this.#others(shareId).filter(isCurrent);
  }

  /** The others who have left or did not want to join. */
  formerOf(shareId: string): ShareMember[] {
    return this.#others(shareId).filter(({ status }) => status === 'left' || status === 'declined');
  }

  myMembership(shareId: string): ShareMember | undefined {
    const { me } = this;
    if (!me) return undefined;
    return this.st.members.find((member) => member.share_id === shareId && member.user_id === me);
  }

  /** Whether the person may do something on a share. */
  can(shareId: string, right: ShareRight): boolean {
    const share = this.share(shareId);
    const { me } = this;
    if (!share || !me) return false;
    if (share.owner_id === me) return true;
    const member = this.myMembership(shareId);
    return member?.status === 'active' && effectivePermissions(member)[right];
  }

  /** Whether the person may change the columns, the look and the custom assignees of a share. */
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

  /** Everybody who has a part in a share, the owner first. */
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

  /** What to call somebody with whom anything is shared. */
  personName(userId: string): string | null {
    if (userId === this.me) return nameIn(this.myEmail) ?? null;
    const { shares, members } = this.st;
    const email =
      shares.find((share) => share.owner_id === userId && share.owner_email)?.owner_email ??
      members.find((member) => member.user_id === userId)?.email;
    return nameIn(email) ?? null;
  }

  /** Somebody who wrote on a share, as histories and comments name them. */
  authorOf(share: Share, userId: string | null): ActorRef {
    if (!userId) return { name: 'Someone' };
    const email =
      share.owner_id === userId
        ? share.owner_email
        : this.st.members.find((member) => member.share_id === share.id && member.user_id === userId)?.email;
    return { uid: userId, ...(email && { email }), name: nameIn(email) ?? 'Someone' };
  }

  /** The tasks and notes of a share that are not deleted, with what the person has just done to them. */
  recordsOf(shareId: string): SharedRecord[] {
    const known = this.st.records[shareId] ?? [];
    return this.writes.shown(shareId, known).filter((record) => !record.deleted_at);
  }

  /** Takes over rows of a share from the account, and tells whether any was new. What is newer here stays. */
  takeRows(shareId: string, rows: readonly SharedRecord[]): boolean {
    const records = new Map(this.st.records[shareId]?.map((record) => [record.record_id, record]));
    // An answer can have been under way while a newer one came in.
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

  /** All columns of a share, those of the boards on a view included. */
  lanesFor(shareId: string): LaneSummary[] {
    const { lanes = [], view } = this.share(shareId)?.meta ?? {};
    const blocks = view?.rows.flatMap((row) => row.columns.flatMap((column) => column.blocks)) ?? [];
    return [...lanes, ...blocks.flatMap((block) => (block.kind === 'list' ? block.lanes : []))];
  }

  /** The open tasks of others that concern the person; by share it is told whether all do, or only theirs. */
  forMe(whose: (shareId: string) => 'mine' | 'all'): TaskForMe[] {
    const { me } = this;
    return this.incoming()
      .filter((share) => !this.isBook(share) && !share.meta?.gone)
      .flatMap((share) => {
        const isAll = whose(share.id) === 'all';
        return this.recordsOf(share.id).flatMap((rec) => {
          const isMeant = rec.kind === 'task' && rec.data.status !== 'done';
          return isMeant && (isAll || rec.data.assignee === me) ? { share, rec } : [];
        });
      });
  }

  /** The open tasks that others gave the person. */
  assignedToMe(): TaskForMe[] {
    return this.forMe(() => 'mine');
  }

  emailPrefs(): EmailPrefs {
    return this.st.prefs ?? { ...defaultEmailPrefs };
  }

  /** Whether the person gets news of the product by e-mail; null when the account cannot say. */
  productEmails(): boolean | null {
    return this.st.updates ?? null;
  }

  /** Whether the account knows nothing of sharing. */
  get tablesMissing(): boolean {
    noteRead(this.#changes);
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

  /** What the plan has under a kind and an id; nothing when it is gone. */
  infoFor(kind: SharedKind, id: string): { name: string } | undefined {
    return sharedObject(this.store, kind, id);
  }

  /** The boards whose items a view shows. */
  viewLists(viewId: string): { kind: BoardKind; id: string }[] {
    return viewLists(this.store, viewId);
  }

  /** What a share tells of something in the plan. */
  metaFor(kind: SharedKind, id: string): ShareMeta {
    return metaFor(this.store, kind, id);
  }

  /** The tasks and notes that the plan has for a share. */
  localRecords(share: Share): LocalRecords {
    return localRecords(this.store, share);
  }
}
