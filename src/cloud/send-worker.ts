import { answerRequests } from '#foundation/worker-link.ts';
import { noteSentPlan, openPlanDatabase } from '#store/plan-database.ts';
import type { PlanOrigin } from '#store/stored-plan.ts';
import type { Session } from './account/session.ts';
import { BackendClient, type PlanWrite } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import type { BackendSettings } from './backend-settings.ts';

// Runs in its own worker, because processing the text of a large plan would block the page.

/** The request of a page to send the stored plan to the account. */
export interface SendRequest {
  settings: BackendSettings;
  session: Session;
  write: Omit<PlanWrite, 'text'>;
  /** The version of the account's plan that the local plan is based on after this write. */
  origin: PlanOrigin;
}

/** The result. "moved" means that the stored plan has changed in the meantime. */
export type SendAnswer =
  | { kind: 'accepted' | 'refused' | 'moved' }
  | { kind: 'failed'; message: string; status: number; code: string | undefined };

answerRequests(async ({ settings, session, write, origin }: SendRequest): Promise<SendAnswer> => {
  const database = await openPlanDatabase();
  const text = database && (await noteSentPlan(database, origin));
  database?.close();
  if (text === undefined) return { kind: 'moved' };
  try {
    const isAccepted = await new BackendClient(settings).push(session, { ...write, text });
    return { kind: isAccepted ? 'accepted' : 'refused' };
  } catch (error) {
    if (!(error instanceof SupabaseError)) throw error;
    return { kind: 'failed', message: error.message, status: error.status, code: error.code };
  }
});
