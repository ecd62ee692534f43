import { SupabaseError } from '#cloud/backend-error.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import { soundMembers } from '#plan/intake/share-fields.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import { mergeSharedLanes } from '#plan/sharing/merge-lanes.ts';
import type { MemberRole } from '#plan/sharing/rights.ts';
import {
  type LaneSummary,
  type Share,
  type ShareAssignee,
  type SharedKind,
  type SharedLook,
  type ShareMember,
  type ShareMeta,
  shareNameLimit,
} from '#plan/sharing/share-state.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import { RecordOperations, sortedLanes } from './record-operations.ts';
import { reasonOf } from './refusal-words.ts';
import { unassignOffList, unassignOthers } from './unassign.ts';
import { holds, untilAnswered } from './unsent-changes.ts';

const wantsRows = 'return=representation';

export const sharePath = (id: string): string => `shares?id=eq.${encodeURIComponent(id)}`;
/** The query for a share that only matches if nobody has arranged it since. */
export const sharePathSince = ({ id, rev }: Pick<Share, 'id' | 'rev'>): string =>
  sharePath(id) + (rev === undefined ? '' : `&rev=eq.${rev}`);
const memberPath = (id: string): string => `share_members?id=eq.${encodeURIComponent(id)}`;
const membersPath = (shareId: string): string => `share_members?share_id=eq.${encodeURIComponent(shareId)}`;

/** How often an arrangement is tried again if somebody else changes it at the same time. */
const mostArrangeTries = 10;

/** The new description of a share after a change, including what others have changed in the meantime. */
function withOthers(now: ShareMeta, before: ShareMeta = {}, changes: ShareMeta): ShareMeta {
  const { lanes, look, assignees } = changes;
  const isAsBefore = stableHash(now.lanes ?? []) === stableHash(before.lanes ?? []);
  const isIn = (all: readonly ShareAssignee[] | undefined, { id }: ShareAssignee) => !!recordById(all, id);
  const isKept = (one: ShareAssignee) => isIn(now.assignees, one) || !isIn(before.assignees, one);
  const isNew = (one: ShareAssignee) => !isIn(before.assignees, one) && !isIn(assignees, one);
  return {
    ...now,
    ...changes,
    ...(lanes && !isAsBefore && { lanes: mergeSharedLanes(before.lanes ?? [], now.lanes ?? [], lanes) }),
    ...(look && { look: { ...now.look, ...look } }),
    ...(assignees && {
      assignees: [...assignees.filter(isKept), ...(now.assignees ?? []).filter(isNew)],
    }),
  };
}

/** Creating, arranging and copying shares, and inviting people. */
export abstract class ShareOperations extends RecordOperations {
  /** The shares whose invitations were accepted, until the account has told what became of them. */
  protected readonly accepted = new Set<string>();
  /** Resolves when the last change of an arrangement has been answered. */
  #lastMeta: Promise<unknown> = Promise.resolve();

  /** Syncs the shares with the account. Never fails. */
  abstract run(): Promise<void>;

  async #rows<Row>(method: string, path: string, body?: object): Promise<Row[]> {
    return ((await this.sync.rest(method, path, body, wantsRows)) ?? []) as Row[];
  }

  /** Shares an object of the plan, unless it is already shared. Fails if the account refuses. */
  async shareBoard(kind: SharedKind, objectId: string, name: string): Promise<Share | undefined> {
    const known = this.shareOf(kind, objectId);
    if (known) return known;
    const meta = this.metaFor(kind, objectId);
    const fields = {
      kind: 'board',
      object_id: objectId,
      board_kind: kind,
      name: cutText(name, shareNameLimit),
      meta,
    };
    const [share] = await this.#rows<Share>('POST', 'shares', fields).catch((error) => {
      // Another device has just created it, or an earlier answer was lost.
      if (error instanceof SupabaseError && error.status === 409) return this.#findOwned(kind, objectId);
      throw error;
    });
    if (!share) return undefined;
    this.st.shares = [...this.st.shares.filter(({ id }) => id !== share.id), share];
    this.emit();
    void this.run();
    return share;
  }

  async #findOwned(kind: SharedKind, objectId: string): Promise<Share[]> {
    const owned = `owner_id=eq.${this.me}&board_kind=eq.${kind}&object_id=eq.${encodeURIComponent(objectId)}`;
    return ((await this.sync.rest('GET', `shares?${owned}`)) ?? []) as Share[];
  }

  /**
   * Invites somebody, who may have left the share before. Returns whether an e-mail was sent. Fails if the account
   * refuses.
   */
  async invite(shareId: string, email: string, role: MemberRole): Promise<boolean> {
    const address = email.trim().toLowerCase();
    const former = this.st.members.find(
      (member) =>
        member.share_id === shareId &&
        member.email === address &&
        (member.status === 'left' || member.status === 'declined' || member.status === 'removed'),
    );
    const again = { status: 'invited', role, perms: {}, emailed_at: null } as const;
    const ask = async () => {
      const row = former && (await this.#writeMember('PATCH', former, again));
      if (row) return [row];
      return this.#rows<ShareMember>('POST', 'share_members', { share_id: shareId, email: address, role });
    };
    const [member] = await ask().catch((error) => this.#findInvited(shareId, address, error));
    if (!member) return false;
    this.st.members = [...this.st.members.filter(({ id }) => id !== member.id), member];
    this.emit();
    const isSent = await this.email({ kind: 'invite', shareId, memberId: member.id });
    this.emit();
    return isSent;
  }

  /** Checks whether an invitation has arrived although the request failed. If not, throws its error. */
  async #findInvited(shareId: string, address: string, error: unknown): Promise<ShareMember[]> {
    const path = `${membersPath(shareId)}&email=eq.${encodeURIComponent(address)}`;
    const rows = (await this.sync.rest('GET', path).catch(() => null)) as ShareMember[] | null;
    const isThere = rows?.some(({ status }) => status === 'invited' || status === 'active');
    if (!rows || !isThere) throw error;
    return rows;
  }

  /**
   * Changes or removes a member. The account refuses this without an error, by changing nobody. Then the people who are
   * there are read again, and it fails if the member is still there as before. Returns the member if the account has
   * changed them.
   */
  async #writeMember(
    method: 'PATCH' | 'DELETE',
    member: ShareMember,
    changes?: Partial<ShareMember>,
  ): Promise<ShareMember | undefined> {
    const { id, share_id: shareId, status } = member;
    const [row] = await this.#rows<ShareMember>(method, memberPath(id), changes);
    if (row) return row;
    const people = soundMembers(await this.sync.rest('GET', membersPath(shareId)));
    this.st.members = [...this.st.members.filter(({ share_id: of }) => of !== shareId), ...people];
    this.emit();
    const now = recordById(people, id);
    const isAsBefore = now && !(changes && holds(now, changes));
    // Who no longer manages the share is told only of those who have joined it.
    if (isAsBefore || (!now && status !== 'active' && !this.manages(shareId))) {
      throw new SupabaseError('This member could not be changed.', 403);
    }
    return undefined;
  }

  /** Changes the role or the rights of a member. Fails if the account refuses. */
  async updateMember(
    member: ShareMember,
    changes: Partial<Pick<ShareMember, 'role' | 'perms'>>,
  ): Promise<void> {
    if (await this.#writeMember('PATCH', member, changes)) this.#changeMember(member.id, changes);
  }

  #changeMember(id: string, changes: Partial<ShareMember>): void {
    this.st.members = this.st.members.map((member) =>
      member.id === id ? { ...member, ...changes } : member,
    );
    this.emit();
  }

  /** Removes a member from a share. Fails if the account refuses. */
  async removeMember(member: ShareMember): Promise<void> {
    this.noteActing(member.share_id);
    await this.#writeMember('DELETE', member);
    this.st.members = this.st.members.filter(({ id }) => id !== member.id);
    this.emit();
  }

  /**
   * Ends a share. People whom the owner only knew from it are unassigned from its tasks. Fails if the account refuses.
   */
  async unshare(shareId: string): Promise<void> {
    const share = this.share(shareId);
    await this.sync.rest('DELETE', sharePath(shareId));
    if (share && this.planReady) unassignOthers(this, share);
    const { st } = this;
    st.shares = st.shares.filter(({ id }) => id !== shareId);
    st.members = st.members.filter((member) => member.share_id !== shareId);
    for (const known of [st.pushed, st.base, st.cursor]) delete known[shareId];
    this.emit();
  }

  /** Sets whether the owner is notified when somebody completes a task. Fails if the account refuses. */
  async setNotifyCompleted(shareId: string, on: boolean): Promise<void> {
    if (!this.share(shareId)) return;
    await this.sync.rest('PATCH', sharePath(shareId), { notify_completed: on });
    this.changeShare(shareId, { notify_completed: on });
  }

  /** Updates the local data of a share. */
  changeShare(shareId: string, changes: Partial<Share>): void {
    this.st.shares = this.st.shares.map((share) => (share.id === shareId ? { ...share, ...changes } : share));
    this.emit();
  }

  /** Files a share in one of the person's spaces, or in none. */
  #fileIn(shareId: string, spaceId?: string): void {
    const { store } = this;
    const current = store.data.settings.shareSpaces?.[shareId] || undefined;
    if (current !== spaceId) store.setSpace('share', shareId, spaceId);
  }

  /**
   * Accepts or declines an invitation. What is accepted is filed in the space that the person is looking at. Returns
   * false if the account refuses. Never fails.
   */
  async respond(shareId: string, accept: boolean): Promise<boolean> {
    const member = this.myMembership(shareId);
    if (!member) return false;
    this.#forgetRecords(shareId);
    if (accept) this.#fileIn(shareId, currentSpaceId());
    this.#changeMember(member.id, { status: accept ? 'active' : 'declined' });
    const { me } = this;
    const answer = () => this.sync.rest('POST', 'rpc/respond_share', { sid: shareId, accept });
    const isTaken = await untilAnswered(answer, () => this.me === me).then(
      () => true,
      (error) => {
        this.noteFailure(error);
        return false;
      },
    );
    if (accept && isTaken) this.accepted.add(shareId);
    await this.run();
    return isTaken;
  }

  #forgetRecords(shareId: string): void {
    delete this.st.records[shareId];
    delete this.st.cursor[shareId];
  }

  /** Leaves somebody else's share. Fails if the account refuses. */
  async leave(shareId: string): Promise<void> {
    const member = this.myMembership(shareId);
    if (!member) return;
    this.noteActing(shareId);
    await this.sync.rest('PATCH', memberPath(member.id), { status: 'left' });
    this.#forgetRecords(shareId);
    this.#fileIn(shareId);
    this.#changeMember(member.id, { status: 'left' });
  }

  /** Changes the columns or the look of a shared list. Returns false if the person may not do this, or if it fails. */
  async setLook(
    shareId: string,
    { lanes, look }: { lanes?: LaneSummary[]; look?: SharedLook },
  ): Promise<boolean> {
    const share = this.share(shareId);
    if (!share) return false;
    const { me } = this;
    const by = me && share.owner_id !== me ? { by: me } : {};
    this.noteActing(shareId);
    return this.#setMeta(share, { ...(lanes && { lanes }), look: { ...look, ...by } });
  }

  /** Sets the custom assignees of a share. Returns false if the person may not do this, or if it fails. */
  async setAssignees(shareId: string, assignees: ShareAssignee[]): Promise<boolean> {
    const share = this.share(shareId);
    if (!share || !(await this.#setMeta(share, { assignees }))) return false;
    if (share.owner_id === this.me) unassignOffList(this, shareId);
    return true;
  }

  /** Tells the person that a share stays arranged as it was, and returns false. */
  #keepMeta({ name }: Share, failure?: unknown): false {
    this.say?.(`“${name}” stays as it was. ${reasonOf(failure)}`);
    return false;
  }

  async #setMeta(share: Share, changes: ShareMeta): Promise<boolean> {
    const { id, meta: before } = share;
    if (before?.gone || !this.manages(id)) return this.#keepMeta(share);
    this.changeShare(id, { meta: withOthers(before ?? {}, before, changes) });
    // Changes are written one after the other, each based on the result of the previous one.
    const written = this.#lastMeta.then(async () => {
      for (let tries = 0; tries < mostArrangeTries; tries++) {
        const [current] = ((await this.sync.rest('GET', sharePath(id))) ?? []) as Share[];
        if (!current) break;
        const meta = withOthers(current.meta, before, changes);
        const [row] = await this.#rows<Share>('PATCH', sharePathSince(current), { meta });
        if (row) return { meta, rev: row.rev };
      }
      throw new SupabaseError('This share could not be arranged.', 403);
    });
    const last = written.catch(() => {});
    this.#lastMeta = last;
    try {
      const arranged = await written;
      if (this.#lastMeta === last) this.changeShare(id, arranged);
      return true;
    } catch (error) {
      this.noteFailure(error);
      this.changeShare(id, { meta: before });
      return this.#keepMeta(share, error);
    }
  }

  /**
   * Adds a custom assignee to a share. `by` is the e-mail address of the person who does this. Returns whether the
   * assignee is there afterwards.
   */
  async offerAssignee(shareId: string, assignee: CustomAssignee, by?: string): Promise<boolean> {
    const known = this.assigneesOf(shareId);
    if (recordById(known, assignee.id)) return true;
    const { id, name, description, image } = assignee;
    return this.setAssignees(shareId, [
      ...known,
      { id, name, ...(description && { description }), ...(image && { image }), ...(by && { by }) },
    ]);
  }

  /** Copies the tasks of a share to a new list in the person's own plan, and returns its id. */
  copyToMine(shareId: string): string | null {
    const share = this.share(shareId);
    if (!share || !this.can(shareId, 'copy')) return null;
    const lanes = sortedLanes(share.meta?.lanes);
    const { store } = this;
    return store.batch('Copied a shared list', () => {
      const name = `${share.name || 'Shared list'} (copy)`;
      const { id: listId } = store.addList(name, { laneNames: lanes.map((lane) => lane.name) });
      const copies = store.lanes('list', listId);
      const laneIds = new Map(lanes.map(({ id }, position) => [id, copies[position]?.id]));
      const tasks = this.recordsOf(shareId).flatMap((record) =>
        record.kind === 'task' ? [record.data] : [],
      );
      for (const data of tasks.toSorted((one, other) => one.order - other.order)) {
        const { title, laneId, scheduledFor, deadline, note, status } = data;
        const copied = store.addTask(title, {
          listId,
          laneId: laneId ? laneIds.get(laneId) : undefined,
          scheduledFor,
          deadline,
          note: note || undefined,
        });
        if (status === 'done') store.toggleTaskDone(copied.id);
      }
      return listId;
    });
  }
}
