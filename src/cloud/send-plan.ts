import { WorkerLink } from '#foundation/worker-link.ts';
import { noteSent } from '#store/plan-origin.ts';
import type { PlanOrigin } from '#store/stored-plan.ts';
import type { Session } from './account/session.ts';
import type { BackendClient, PlanWrite } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import type { DevicePlan, PreparedPlan } from './device-plan.ts';
import type { SendAnswer, SendRequest } from './send-worker.ts';

/** Long enough for a large plan on a slow connection. */
const patienceMs = 10 * 60_000;

const worker = new WorkerLink<SendRequest, SendAnswer>(
  () => new Worker(new URL('./send-worker.ts', import.meta.url), { type: 'module' }),
  0,
  patienceMs,
);

/** A write to the account, without the text of the plan. */
export type SentWrite = Omit<PlanWrite, 'text'>;

/**
 * Writes a plan to the account. Before that, the write is recorded on the device, so that it can be recognised if the
 * answer is lost. Returns false if another device has written first.
 */
export async function sendPlan(
  client: BackendClient,
  session: Session,
  plan: DevicePlan,
  prepared: PreparedPlan,
  write: SentWrite,
  origin: PlanOrigin,
): Promise<boolean> {
  const answer = await sendByWorker(client, session, write, origin);
  if (answer?.kind === 'failed') throw new SupabaseError(answer.message, answer.status, answer.code);
  if (answer && answer.kind !== 'moved') return answer.kind === 'accepted';
  const text = prepared.text();
  if (prepared.mark !== undefined) await plan.withRoom(() => noteSent(plan.planId, origin, text));
  return client.push(session, { ...write, text });
}

/** Lets a worker read the stored plan and send it. Undefined if that isn't possible. */
async function sendByWorker(
  { settings }: BackendClient,
  session: Session,
  write: SentWrite,
  origin: PlanOrigin,
): Promise<SendAnswer | undefined> {
  // When the page is closed, its workers end together with their requests.
  if (origin.mark === undefined || write.keepalive) return undefined;
  return worker.ask({ settings, session, write, origin }).catch(() => undefined);
}
