import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import {
  addRemoteOwnEvents,
  mergeDocuments,
  mergeNotifiedAndGone,
  mergeOtherKeys,
} from '#plan/sync/merge-documents.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { BackendClient, PlanRow, PlanWrites } from './backend-client.ts';
import type { DevicePlan } from './device-plan.ts';
import { sendPlan } from './send-plan.ts';
import type { Session } from './session.ts';
import { hasSyncBase, keepSyncBase, readSyncBase } from './sync-base.ts';
import {
  agreedTime,
  decideSync,
  keepCopy,
  nextRev,
  refuseStrangePlan,
  type SyncStep,
  type SyncWrite,
  writesWith,
} from './sync-meta.ts';

/** How a cycle ended: "again" when the plan was edited under it and it has to be repeated. */
export type CycleEnd = 'synced' | 'conflict' | 'again';

const now = () => new Date().toISOString();

/** How a plan stands to the account that the account has taken. */
const stepTo = ({ rev, at }: SyncWrite, writes: PlanWrites): SyncStep => ({
  ...{ baseRev: rev, baseAt: at },
  ...{ writes, agreedAt: at },
});

/**
 * One attempt to bring the plan and the account in step.
 *
 * After each answer it looks whether the account is still the same, and what it has read comes into the plan only
 * when nothing was edited meanwhile.
 */
export class SyncCycle {
  readonly #plan: DevicePlan;
  readonly #client: BackendClient;
  readonly #session: Session;
  readonly #planId: string | undefined;
  /** Whether the page is going away, and the requests may outlive it. */
  readonly #keepalive: boolean;
  /** Where the plan was set aside before a conflict was merged; `null` when there was no room. */
  copyKey: string | null | undefined;
  /** Whether the account took a write. */
  hasPushed = false;

  constructor(plan: DevicePlan, client: BackendClient, session: Session, keepalive: boolean) {
    this.#plan = plan;
    this.#client = client;
    this.#session = session;
    this.#planId = plan.planId;
    this.#keepalive = keepalive;
  }

  /** Whether the account has been left since. Then nothing that the cycle finds is of any use. */
  get isOver(): boolean {
    return !this.#plan.belongsTo(this.#session.userId, this.#planId);
  }

  async #ask<Answer>(request: Promise<Answer>): Promise<Answer> {
    const answer = await request;
    if (this.isOver) throw new Error('The account was left.');
    return answer;
  }

  async run(): Promise<CycleEnd> {
    await this.#ask(this.#plan.recallStanding());
    await this.#ask(this.#plan.finishTaking());
    const remoteRev = await this.#ask(this.#client.peekRev(this.#session, this.#keepalive));
    await this.#findLostWrite(remoteRev);
    await this.#ask(this.#plan.findEdits());
    const { meta, comparedRev } = this.#plan;
    const decision = decideSync(meta, remoteRev);
    if (decision === 'pull') return this.#pull();
    if (decision === 'conflict') return this.#mergeConflict();
    if (decision === 'push') {
      const isKnown = remoteRev === null || comparedRev === remoteRev || this.#keepalive;
      return isKnown || (await hasSyncBase(meta)) ? this.#push(remoteRev) : this.#compare(remoteRev);
    }
    this.#plan.note({ agreedAt: now(), lastSyncedAt: now() });
    return 'synced';
  }

  /** Recognises a write of this device whose answer was lost, so that it is not taken for another's. */
  async #findLostWrite(remoteRev: number | null): Promise<void> {
    const { writing = [], writes, deviceId } = this.#plan.meta;
    if (!writing.some(({ rev }) => rev === remoteRev)) return;
    const last = await this.#ask(this.#client.lastWrite(this.#session));
    const found = writing.find(
      ({ rev, at }) =>
        rev === last?.rev && last.device === deviceId && Date.parse(last.updatedAt) === Date.parse(at),
    );
    if (found) this.#plan.noteStep(stepTo(found, writesWith(writes, deviceId, found.at)), true);
  }

  /** Reads the account's plan; none when its row is gone. */
  async #read(): Promise<PlanRow | null> {
    const row = await this.#ask(this.#client.pull(this.#session));
    if (row) refuseStrangePlan(row.doc);
    return row;
  }

  /**
   * Puts the account's plan in place of this one, or what `merge` makes of both. Gives false, and does nothing, when this
   * plan was changed since `changes`.
   */
  async #takeIn(
    row: PlanRow,
    changes: number,
    agreedAt: IsoTime | null,
    merge?: (remote: PlanDocument) => PlanDocument,
  ): Promise<boolean> {
    const plan = this.#plan;
    const { meta } = plan;
    const remote = upgradePlan(row.doc);
    const standing = { baseRev: row.rev, baseAt: undefined, writes: row.writes };
    await keepSyncBase({ ...meta, ...standing }, meta, JSON.stringify(remote));
    const step = { ...standing, ...(agreedAt && { agreedAt }) };
    const isTaken = await plan.tabs.hold(async (save) => {
      if (this.isOver || plan.changes !== changes) return false;
      if (merge) plan.note({ dirty: true, dirtySince: now() });
      const known = { ...remote, ...mergeNotifiedAndGone(plan.store.data, remote) };
      const state = await plan.takeIn(merge ? upgradePlan(merge(remote)) : known, step, save);
      if (this.isOver) return false;
      // Only now: a tab that reads in between would take an old plan for one that the account has.
      if (merge) plan.noteStep(step, state.isSaved);
      else plan.noteInStep(state, step);
      return true;
    });
    if (isTaken) plan.comparedRev = row.rev;
    return isTaken;
  }

  async #pull(): Promise<CycleEnd> {
    const { changes } = this.#plan;
    const startedAt = now();
    const row = await this.#read();
    if (!row) return this.#push(null);
    return (await this.#takeIn(row, changes, startedAt)) ? 'synced' : 'again';
  }

  async #push(remoteRev: number | null): Promise<CycleEnd> {
    const plan = this.#plan;
    const prepared = await this.#ask(plan.prepare());
    const { meta } = plan;
    const rev = nextRev(meta, remoteRev);
    const at = now();
    const others = meta.writing?.filter((write) => write.rev === rev) ?? [];
    if (prepared.isSaved) plan.noteWriting([...others, { rev, at }]);
    const writes = writesWith(meta.writes, meta.deviceId, at);
    const write = { writes, base: remoteRev, rev, device: meta.deviceId, at, keepalive: this.#keepalive };
    const accepted = await this.#ask(sendPlan(this.#client, this.#session, prepared, meta, write));
    if (!accepted) return this.#mergeConflict();
    this.hasPushed = true;
    plan.comparedRev = rev;
    return plan.noteInStep(prepared, stepTo({ rev, at }, writes)) ? 'synced' : 'again';
  }

  /**
   * The first write of a visit: the plan on the device may be older than it should, so both are merged although the
   * account has not moved on. Where they differ, what is here stays.
   */
  async #compare(remoteRev: number | null): Promise<CycleEnd> {
    const { changes, meta, store } = this.#plan;
    const row = await this.#read();
    if (!row) return this.#push(null);
    if (row.rev !== remoteRev) return this.#mergeConflict();
    const agreed = agreedTime(meta);
    const merge = (remote: PlanDocument) => {
      const local = store.data;
      const merged = mergeOtherKeys(remote, local, mergeDocuments(local, remote, agreed), remote);
      logEvent('sync_merged', { with: 'device' });
      const events = addRemoteOwnEvents(local.events ?? [], remote.events ?? [], agreed, local.tombs);
      return { ...merged, events };
    };
    return (await this.#takeIn(row, changes, agreed, merge)) ? this.#push(row.rev) : 'again';
  }

  /**
   * The plan that this one and the account's have both gone on from, as far as it is known. That can be one which was
   * written without an answer, when another device has built on it since.
   */
  #readBase({ writes }: PlanRow): Promise<PlanDocument | undefined> {
    const { meta } = this.#plan;
    const arrived = meta.writing?.find(({ at }) => at === writes[meta.deviceId]);
    return readSyncBase(arrived ? { ...meta, baseRev: arrived.rev, baseAt: arrived.at } : meta);
  }

  /** Both sides have changed: the merge is shown, and written by the next cycle. */
  async #mergeConflict(): Promise<CycleEnd> {
    const { changes, store } = this.#plan;
    const row = await this.#read();
    if (!row) return this.#push(null);
    const { meta } = this.#plan;
    const agreed = agreedTime(meta);
    // An account that has gone back to an older plan, or begun anew, is not known any more.
    const isKnown = row.rev >= meta.baseRev;
    const base = isKnown ? await this.#readBase(row) : undefined;
    const merge = (remote: PlanDocument) => {
      const local = store.data;
      this.copyKey = keepCopy(local) ?? null;
      logEvent('sync_merged', { with: 'device' });
      if (base) return mergeFromBase(base, local, remote);
      if (isKnown) return mergeDocuments(local, remote, agreed);
      return mergeOtherKeys(remote, local, mergeDocuments(local, remote, null), remote);
    };
    return (await this.#takeIn(row, changes, agreed, merge)) ? 'conflict' : 'again';
  }
}
