import { WorkerLink } from '#foundation/worker-link.ts';
import { noteSent } from '#store/plan-standing.ts';
import type { PlanOrigin } from '#store/stored-plan.ts';
import type { BackendClient, PlanWrite } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import type { DevicePlan, PreparedPlan } from './device-plan.ts';
import type { SendAnswer, SendRequest } from './send-worker.ts';
import type { Session } from './session.ts';

/** Long enough for a large plan on a slow line. */
const patienceMs = 10 * 60_000;

const worker = new WorkerLink<SendRequest, SendAnswer>(
  () => new Worker(new URL('./send-worker.ts', import.meta.url), { type: 'module' }),
  0,
  patienceMs,
);

/** How a plan is to be written to the account. */
export type SentWrite = Omit<PlanWrite, 'text'>;

/**
 * Writes a plan to the account. Before that the device notes what the account will have then. Gives false when another
 * device was quicker.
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

/** Leaves it to a worker, which reads the plan from the device; none where that can't be. */
async function sendByWorker(
  { settings }: BackendClient,
  session: Session,
  write: SentWrite,
  origin: PlanOrigin,
): Promise<SendAnswer | undefined> {
  // A worker ends with its page, and so do its requests.
  if (origin.mark === undefined || write.keepalive) return undefined;
  return worker.ask({ settings, session, write, origin }).catch(() => undefined);
}
