import type { PlanDocument } from '#plan/document/plan-document.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { mergeDocuments, mergeNotifiedAndGone, mergeOtherKeys } from '#plan/sync/merge-documents.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { textOfOrigin } from '#store/plan-standing.ts';
import type { BackendClient, PlanRow } from './backend-client.ts';
import type { DevicePlan, PreparedPlan, Standing } from './device-plan.ts';
import { sendPlan } from './send-plan.ts';
import type { Session } from './session.ts';
import {
  agreedTime,
  decideSync,
  hasWrite,
  keepCopy,
  nextRev,
  refuseStrangePlan,
  writesWith,
} from './sync-meta.ts';

/** How a cycle ended: "again" when the plan was edited under it and it has to be repeated. */
export type CycleEnd = 'synced' | 'conflict' | 'again';

const now = () => new Date().toISOString();

/**
 * One attempt to bring the plan and the account in step.
 *
 * After each answer it looks whether the account is still the same. What it reads is merged with the plan that the
 * device has stored, and stored in its place; what was edited meanwhile comes on top, as in every other tab.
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
    const remoteRev = await this.#ask(this.#client.peekRev(this.#session, this.#keepalive));
    const prepared = await this.#ask(this.#plan.prepare());
    await this.#findLostWrite(prepared, remoteRev);
    const decision = decideSync(prepared.standing, remoteRev);
    if (decision === 'push') return this.#push(prepared, remoteRev);
    if (decision === 'take in') return this.#takeIn();
    return (await this.#plan.endInStep(prepared.changes)) ? 'synced' : 'again';
  }

  /** Recognises a write of this device whose answer was lost, so that it is not taken for another's. */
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
   * The plan that this one and the account's have both gone on from, as far as it is known. That can be one which was
   * written without an answer, when another device has built on it since.
   */
  async #readBase({ writes }: PlanRow, { origin, sent }: Standing): Promise<PlanDocument | undefined> {
    const base = sent?.find((one) => hasWrite(writes, one)) ?? origin;
    let text: string | undefined;
    await this.#plan.withRoom(async () => {
      text = base && (await textOfOrigin(this.#planId, base));
    });
    return text === undefined ? undefined : upgradePlan(JSON.parse(text));
  }

  /** Brings the account's plan to the device, merged with what was done here. The next cycle writes what comes of it. */
  async #takeIn(): Promise<CycleEnd> {
    const plan = this.#plan;
    const startedAt = now();
    const row = await this.#ask(this.#client.pull(this.#session));
    if (!row) return 'again';
    refuseStrangePlan(row.doc);
    const remote = upgradePlan(row.doc);
    return plan.tabs.hold(async (save) => {
      if (plan.store.hasUnsaved) await save();
      const standing = await plan.standing();
      const base = standing.isAhead ? await this.#readBase(row, standing) : undefined;
      if (this.isOver) return 'again';
      const isAhead = standing.isAhead === true;
      const origin = { rev: row.rev, writes: row.writes };
      const originText = JSON.stringify(remote);
      const merged = isAhead
        ? upgradePlan(this.#merge(row, remote, standing, base))
        : { ...remote, ...mergeNotifiedAndGone(plan.store.storedPlan, remote) };
      if (!(await plan.takeIn(merged, { origin, originText, isAhead })) || this.isOver) return 'again';
      if (isAhead) return 'conflict';
      const isInStep = !plan.store.hasUnsaved && plan.noteInStep(plan.changes, startedAt);
      return isInStep ? 'synced' : 'again';
    });
  }

  /** Both sides have changed. */
  #merge(
    { rev }: PlanRow,
    remote: PlanDocument,
    { origin }: Standing,
    base: PlanDocument | undefined,
  ): PlanDocument {
    const local = this.#plan.store.storedPlan;
    const agreed = agreedTime(this.#plan.meta);
    this.copyKey = keepCopy(local) ?? null;
    logEvent('sync_merged', { with: 'device' });
    // An account that has gone back to an older plan, or begun anew, is not known any more.
    const isKnown = rev >= (origin?.rev ?? 0);
    if (isKnown && base) return mergeFromBase(base, local, remote);
    if (isKnown) return mergeDocuments(local, remote, agreed);
    return mergeOtherKeys(remote, local, mergeDocuments(local, remote, null), remote);
  }
}
