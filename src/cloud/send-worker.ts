import { answerRequests } from '#foundation/worker-link.ts';
import { openPlanDatabase, readStoredPlan } from '#store/plan-database.ts';
import { type PlanMark, stateOf } from '#store/stored-plan.ts';
import { BackendClient, type PlanWrite } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import type { BackendSettings } from './backend-settings.ts';
import type { Session } from './session.ts';
import { putSyncBase, type SyncBasePlace } from './sync-base-place.ts';

// Runs in a worker of its own: the text of a large plan would hold up the page.

/** What a page asks of the worker: to send the stored plan to the account. */
export interface SendRequest {
  settings: BackendSettings;
  session: Session;
  /** The stored text that is meant. */
  mark: PlanMark;
  write: Omit<PlanWrite, 'text'>;
  /** Where it is kept that the account has it. */
  base: SyncBasePlace;
}

/** What became of it; "moved" when something else is stored by now. */
export type SendAnswer =
  | { kind: 'accepted' | 'refused' | 'moved' }
  | { kind: 'failed'; message: string; status: number; code: string | undefined };

answerRequests(async ({ settings, session, mark, write, base }: SendRequest): Promise<SendAnswer> => {
  const database = await openPlanDatabase();
  const stored = database && (await readStoredPlan(database));
  if (!stored || stateOf(stored).mark !== mark) return { kind: 'moved' };
  const { text } = stored;
  await putSyncBase(database, base, text);
  try {
    const isAccepted = await new BackendClient(settings).push(session, { ...write, text });
    return { kind: isAccepted ? 'accepted' : 'refused' };
  } catch (error) {
    if (!(error instanceof SupabaseError)) throw error;
    return { kind: 'failed', message: error.message, status: error.status, code: error.code };
  }
});
