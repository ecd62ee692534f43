import type { PlanDocument } from '#plan/document/plan-document.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { mergeDocuments, mergeNotifiedAndGone, mergeOtherKeys } from '#plan/sync/merge-documents.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { textOfOrigin } from '#store/plan-origin.ts';
import type { Session } from './account/session.ts';
import type { BackendClient, PlanRow } from './backend-client.ts';
import type { DevicePlan, PreparedPlan, Standing } from './device-plan.ts';
import { sendPlan } from './send-plan.ts';
import {
  agreedTime,
  decideSync,
  hasWrite,
  keepCopy,
  nextRev,
  refuseStrangePlan,
  writesWith,
} from './sync-meta.ts';

/** The result of a cycle. "again" means that the plan was edited in the meantime, so another cycle is needed. */
export type CycleEnd = 'synced' | 'conflict' | 'again';

const now = () => new Date().toISOString();

/**
 * One attempt to sync the plan with the account.
 *
 * After each answer, it checks whether the account is still the same. The account's plan is merged with the plan that
 * is stored on the device, and the result is stored. Edits that were made in the meantime are applied on top, as in
 * every other tab.
 */
export class SyncCycle {
  readonly #plan: DevicePlan;
  readonly #client: BackendClient;
  readonly #session: Session;
  readonly #planId: string | undefined;
  /** Whether the page is being closed, so that requests have to outlive it. */
  readonly #keepalive: boolean;
  /** The storage key of a copy of the plan that was made before merging a conflict. Null if there was no room. */
  copyKey: string | null | undefined;
  /** Called if the account has no plan yet. */
  onNewAccount: (() => void) | undefined;
  /** Whether the account has accepted a write. */
  hasPushed = false;

  constructor(plan: DevicePlan, client: BackendClient, session: Session, keepalive: boolean) {
    this.#plan = plan;
    this.#client = client;
    this.#session = session;
    this.#planId = plan.planId;
    this.#keepalive = keepalive;
  }

  /** Whether the person has signed out since. The results of the cycle are then useless. */
  get isOver(): boolean {
    return !this.#plan.belongsTo(this.#session.userId, this.#planId);
  }

  async #ask<Answer>(request: Promise<Answer>): Promise<Answer> {
    const answer = await request;
    if (this.isOver) throw new Error('The account was left.');
    return answer;
  }

  async run(): Promise<CycleEnd> {
    const remoteRev = await this.#ask(this.#client.peekRev(this.#session, this.#keepalive));
    if (remoteRev === null) this.onNewAccount?.();
    const prepared = await this.#ask(this.#plan.prepare());
    await this.#findLostWrite(prepared, remoteRev);
    const decision = decideSync(prepared.standing, remoteRev);
    if (decision === 'push') return this.#push(prepared, remoteRev);
    if (decision === 'take in') return this.#takeIn();
    return (await this.#plan.endInStep(prepared.changes)) ? 'synced' : 'again';
  }

  /** Recognises a write of this device whose answer was lost, so that it isn't taken for one of another device. */
  async #findLostWrite(prepared: PreparedPlan, remoteRev: number | null): Promise<void> {
    const { sent = [] } = prepared.standing;
    if (!sent.some(({ rev }) => rev === remoteRev)) return;
    const last = await this.#ask(this.#client.lastWrite(this.#session));
    if (!last?.device) return;
    const write = { [last.device]: new Date(last.updatedAt).toISOString() };
    const found = sent.find((one) => one.rev === last.rev && hasWrite(write, one));
    if (found) prepared.standing = await this.#ask(this.#plan.noteFound(found));
  }

  async #push(prepared: PreparedPlan, remoteRev: number | null): Promise<CycleEnd> {
    const plan = this.#plan;
    const { deviceId: device } = plan.meta;
    const { mark, standing } = prepared;
    const rev = nextRev(standing.origin, remoteRev);
    const at = now();
    const writes = writesWith(standing.origin?.writes, device, at);
    const origin = { rev, at, writes, ...(mark !== undefined && { mark }) };
    const write = { writes, base: remoteRev, rev, device, at, keepalive: this.#keepalive };
    const sending = sendPlan(this.#client, this.#session, plan, prepared, write, origin);
    if (!(await this.#ask(sending))) return this.#takeIn();
    this.hasPushed = true;
    return (await this.#ask(plan.noteSent(prepared, origin))) ? 'synced' : 'again';
  }

  /**
   * The latest common earlier version of the local and the account's plan, if it is known. It can also be a write of
   * this device without an answer, if another device has continued from it.
   */
  async #readBase({ writes }: PlanRow, { origin, sent }: Standing): Promise<PlanDocument | undefined> {
    const base = sent?.find((one) => hasWrite(writes, one)) ?? origin;
    let text: string | undefined;
    await this.#plan.withRoom(async () => {
      text = base && (await textOfOrigin(this.#planId, base));
    });
    return text === undefined ? undefined : upgradePlan(JSON.parse(text));
  }

  /**
   * Merges the account's plan with the local one, and stores the result on the device. The next cycle writes it to the
   * account.
   */
  async #takeIn(): Promise<CycleEnd> {
    const plan = this.#plan;
    const startedAt = now();
    const row = await this.#ask(this.#client.pull(this.#session));
    if (!row) return 'again';
    refuseStrangePlan(row.doc);
    const remote = upgradePlan(row.doc);
    const end = await plan.tabs.hold<CycleEnd>(async (save) => {
      if (plan.store.hasUnsaved) await save();
      const standing = await plan.standing();
      const base = standing.isAhead ? await this.#readBase(row, standing) : undefined;
      if (this.isOver) return 'again';
      const isAhead = standing.isAhead === true;
      const origin = { rev: row.rev, writes: row.writes };
      const originText = JSON.stringify(remote);
      const merged = isAhead
        ? upgradePlan(this.#merge(row, remote, standing, base))
        : { ...remote, ...mergeNotifiedAndGone(plan.kept, remote) };
      if (!(await plan.takeIn(merged, { origin, originText, isAhead })) || this.isOver) return 'again';
      if (isAhead) return 'conflict';
      const isInStep = !plan.store.hasUnsaved && plan.noteInStep(plan.changes, startedAt);
      return isInStep ? 'synced' : 'again';
    });
    // One side may have changed copies of a repeating event that the other has deleted with a change of its rule.
    if (end === 'conflict') plan.store.fillLocalSeries();
    return end;
  }

  /** Merges the plans if both sides have changed. */
  #merge(
    { rev }: PlanRow,
    remote: PlanDocument,
    { origin }: Standing,
    base: PlanDocument | undefined,
  ): PlanDocument {
    const local = this.#plan.kept;
    const agreed = agreedTime(this.#plan.meta);
    this.copyKey = keepCopy(local) ?? null;
    logEvent('sync_merged', { with: 'device' });
    // If the account has an older revision than expected, it was restored from a backup or started again, so there is
    // no known common version.
    const isKnown = rev >= (origin?.rev ?? 0);
    if (isKnown && base) return mergeFromBase(base, local, remote);
    if (isKnown) return mergeDocuments(local, remote, agreed);
    return mergeOtherKeys(remote, local, mergeDocuments(local, remote, null), remote);
  }
}
