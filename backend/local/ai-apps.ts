/*
 * Answers a person's decision to connect an AI app, and lets a sample app change the plan with the
 * key it got. Agreeing creates a key, stores only its digest and sends the key back in the app's
 * return address; refusing sends an error there instead. A later change finds the app by that
 * digest, locks the plan, checks the app's level and what it may see, and then stores the new plan
 * together with what undoes the change.
 */
import { randomBytes } from 'node:crypto';
import { recordById } from '#foundation/records.ts';
import {
  type AiAppAccess,
  aiAppAreaLevel,
  isAiAppLevel,
  levelAtLeast,
} from '#plan/assistant/ai-app-access.ts';
import { readConnectAsk, returnAddress } from '#plan/assistant/connect-request.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { emptyPlan, withAllCollections } from '#plan/document/empty-plan.ts';
import type { IncomingPlan } from '#plan/document/plan-document.ts';
import type { Database, Sql } from './database.ts';
import { type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { page } from './page.ts';
import { digestOf, type Sessions } from './sessions.ts';
import { requireBothSteps } from './two-step.ts';

/**
 * The base64url form has no characters that need escaping in a query, so the result can go into a
 * link as it is.
 */
const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

/** The part of the application's own server that connects AI apps, and a sample AI app to try it with. */
export function aiAppRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /api/oauth/approve': async (call) => {
      const claims = await sessions.require(call);
      await requireBothSteps(database, claims);
      const { ask, allow, level } = readJson(call);
      // Read before the decision is looked at, because a refusal is sent to the app's address as
      // well.
      const { app, clientId, address } = readAsk(ask);
      if (allow !== true) {
        // Setting a parameter leaves the others in the address alone, so a state that the app put
        // there comes back to it.
        address.searchParams.set('error', 'access_denied');
        return json({ redirect: address.href });
      }
      // “none” is refused here although it is a level elsewhere, since it would connect an app
      // that can do nothing.
      if (!isAiAppLevel(level) || level === 'none')
        throw new Refusal(400, { error: 'Choose what it can do.' });
      // The key leaves the server only in the redirect below. The table gets its digest, so a lost
      // key can't be looked up and the app has to be connected again.
      const key = randomBytes(24).toString('base64url');
      await database.asServer((sql) =>
        sql(
          `insert into public.ai_apps (user_id, client_id, client_name, redirect_host, digest, scope)
           values ($1, $2, $3, $4, $5, $6)`,
          [claims.sub, clientId, app.name, app.host, digestOf(key), level],
        ),
      );
      address.searchParams.set('code', key);
      return json({ redirect: address.href });
    },

    'GET /stand-in/ai-app': sampleApp,
    'POST /stand-in/ai-app': (call) => database.asServer((sql) => changePlan(sql, readJson(call))),
  };
}

/**
 * The text is decoded again for r and c only after readConnectAsk has accepted it. Without a
 * usable return address the request is refused with 400, since there would be nowhere to send the
 * person. A missing c is no reason to refuse.
 */
function readAsk(ask: unknown) {
  const text = typeof ask === 'string' ? ask : '';
  const app = readConnectAsk(text);
  const { r, c } = app ? JSON.parse(Buffer.from(text, 'base64url').toString()) : {};
  const address = returnAddress(r);
  if (!app || !address) throw new Refusal(400, { error: 'This request to connect can’t be read.' });
  return { app, address, clientId: String(c ?? '') };
}

/** The page of the sample AI app. It asks to be connected, and people come back to it with its key in the address. */
function sampleApp({ query, headers }: Call) {
  if (query.has('code')) return page('Connected', '<p>You can go back to <a href="/">Orvane</a>.</p>');
  const clientId = `c_${encode({ n: 'Sample AI app' })}`;
  const ask = encode({ r: `http://${headers.host}/stand-in/ai-app`, c: clientId });
  const link = `<p><a href="/?connect=${ask}">Connect with Orvane</a></p>`;
  return page(query.has('error') ? 'Not connected' : 'Sample AI app', link);
}

/**
 * The collection is both the place in the plan document and the area for which the app's level is
 * looked up: a “task” goes to doc.tasks and needs access to tasks.
 */
const collections = { task: 'tasks', note: 'notes', goal: 'goals', habit: 'habits' } as const;

type PlanRecord = { id: string; title?: string; name?: string };

/**
 * Adds a record to the plan of the person who has connected the app, or changes the one with its id, and stores what
 * undoes that. It is sent as {"key", "kind": "task", "record": {"id", "title", …}}. What the app may not know of can't
 * be changed, and nothing can be put there.
 */
async function changePlan(sql: Sql, sent: Record<string, unknown>) {
  // The cast checks nothing, so the lines below test the parts that the rest relies on.
  const { key, kind, record } = sent as { key: string; kind: keyof typeof collections; record: PlanRecord };
  const area = collections[kind];
  if (typeof key !== 'string' || !area || typeof record?.id !== 'string') {
    throw new Refusal(400, { error: 'Send a key, a kind and a record.' });
  }
  // Finding the app and noting its use are one statement. A key that is unknown and one that was
  // revoked both return no row, and get the same answer.
  const [app] = await sql<AiAppAccess & { id: string; userId: string }>(
    `update public.ai_apps set last_used_at = now() where digest = $1 and revoked_at is null
     returning id, user_id as "userId", scope, kinds`,
    [digestOf(key)],
  );
  if (!app) throw new Refusal(401, { error: 'This app is not connected.' });
  // The whole document is read, changed here and written back. The row stays locked for the rest
  // of the transaction, as a change made in between would otherwise be overwritten.
  const [plan] = await sql<{ doc: IncomingPlan }>(
    'select doc from public.orvane_store where user_id = $1 for update',
    [app.userId],
  );
  if (!plan) throw new Refusal(409, { error: 'There is no plan yet.' });

  const records: readonly PlanRecord[] = plan.doc[area] ?? [];
  const before = recordById(records, record.id);
  // Changing a record that exists needs “write”, while adding one needs only “create”.
  if (!levelAtLeast(aiAppAreaLevel(app, area), before ? 'write' : 'create')) {
    throw new Refusal(403, { error: 'This app may not do that.' });
  }
  // Fields that were not sent keep their values: { title: 'Milk', order: 3 } with the title “Oat
  // milk” still has order 3. The time comes last, so an app can't set its own.
  const after = { ...before, ...record, updatedAt: new Date().toISOString() };
  // A changed record keeps its place, and a new one goes to the front.
  const changed = before ? records.map((each) => (each === before ? after : each)) : [after, ...records];
  const doc = { ...plan.doc, [area]: changed };
  // Builds the view of the plan that an AI app gets and looks for the record in it. The stored
  // plan is checked for a record that was hidden already, and the new one for a record that this
  // change would put out of sight.
  const isKnownIn = (stored: IncomingPlan) => {
    const known = planForAi(withAllCollections({ ...emptyPlan(), ...stored }), () => true);
    return recordById<PlanRecord>(known[area], record.id) !== undefined;
  };
  if ((before && !isKnownIn(plan.doc)) || !isKnownIn(doc)) {
    throw new Refusal(404, { error: `There is no such ${kind}, or no such place for it.` });
  }
  await sql(`update public.orvane_store set doc = $2, rev = rev + 1, device = 'ai-app' where user_id = $1`, [
    app.userId,
    JSON.stringify(doc),
  ]);
  // A change is undone by putting the whole earlier record back, an addition by removing the
  // record with this id.
  const undo = before ? { before: { [area]: [before] } } : { created: [{ kind, id: record.id }] };
  const [change] = await sql<{ id: string }>(
    'insert into public.ai_app_changes (app_id, summary, undo) values ($1, $2, $3) returning id',
    [app.id, `${before ? 'Changed' : 'Added'} “${after.title ?? after.name}”`, JSON.stringify(undo)],
  );
  return json(change);
}
