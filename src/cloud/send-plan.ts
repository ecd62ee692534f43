import { WorkerLink } from '#foundation/worker-link.ts';
import type { BackendClient, PlanWrite } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import type { PreparedPlan } from './device-plan.ts';
import type { SendAnswer, SendRequest } from './send-worker.ts';
import type { Session } from './session.ts';
import { keepSyncBase, type Standing, syncBasePlace } from './sync-base.ts';

/** Long enough for a large plan on a slow line. */
const patienceMs = 10 * 60_000;

const worker = new WorkerLink<SendRequest, SendAnswer>(
  () => new Worker(new URL('./send-worker.ts', import.meta.url), { type: 'module' }),
  0,
  patienceMs,
);

const afterWrite = (standing: Standing, { rev, at }: SentWrite): Standing => ({
  ...standing,
  baseRev: rev,
  baseAt: at,
});

/** How a plan is to be written to the account. */
export type SentWrite = Omit<PlanWrite, 'text'>;

/**
 * Writes a plan to the account, and keeps on the device what the account has from then on. Gives false when another
 * device was quicker.
 */
export async function sendPlan(
  client: BackendClient,
  session: Session,
  plan: PreparedPlan,
  standing: Standing,
  write: SentWrite,
): Promise<boolean> {
  const answer = await sendByWorker(client, session, plan, standing, write);
  if (answer?.kind === 'failed') throw new SupabaseError(answer.message, answer.status, answer.code);
  if (answer && answer.kind !== 'moved') return answer.kind === 'accepted';
  const text = plan.text();
  await keepSyncBase(afterWrite(standing, write), standing, text);
  return client.push(session, { ...write, text });
}

/** Leaves it to a worker, which reads the plan from the device; none where that can't be. */
async function sendByWorker(
  { settings }: BackendClient,
  session: Session,
  { mark }: PreparedPlan,
  standing: Standing,
  write: SentWrite,
): Promise<SendAnswer | undefined> {
  // A worker ends with its page, and so do its requests.
  if (mark === undefined || write.keepalive) return undefined;
  const base = syncBasePlace(afterWrite(standing, write), standing);
  return worker.ask({ settings, session, mark, write, base }).catch(() => undefined);
}
