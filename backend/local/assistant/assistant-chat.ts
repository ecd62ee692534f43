import { setTimeout as wait } from 'node:timers/promises';
import { isValidTimeZone } from '#foundation/dates.ts';
import { emptyPlan, withAllCollections } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Claims, Database } from '../database.ts';
import { type Answer, type Call, json, type Routes, readJson } from '../exchange.ts';
import type { Sessions } from '../sessions.ts';
import { requireBothSteps } from '../two-step.ts';
import { hostileReply, type Reply, replyTo } from './replies.ts';

interface Message {
  id: string;
  direction: 'in' | 'out';
  body: string;
  created_at: string;
}

/**
 * How the Assistant answers a message that begins with one of these words, for trying out what happens then:
 * - "/slow": with long pauses;
 * - "/cut": the connection breaks in the middle;
 * - "/fail": the Assistant gives up in the middle;
 * - "/whole": the answer comes at once, not in pieces;
 * - "/busy": the Assistant refuses for now;
 * - "/hostile": the answer tries to do harm.
 */
type Manner = 'slow' | 'cut' | 'fail' | 'whole' | 'busy' | 'hostile';

const mannerCommand = /^\/(slow|cut|fail|whole|busy|hostile)\b\s*/;
const longestMessage = 10_000;
const pauseMs = { usual: 20, slow: 400 };

function todayIn(zone: unknown): string {
  const timeZone = typeof zone === 'string' && isValidTimeZone(zone) ? zone : 'UTC';
  return new Intl.DateTimeFormat('en-CA', { timeZone, dateStyle: 'short' }).format();
}

/** An answer in the form in which the conversation stores it: what it offers is in a block of its own. */
function bodyOf({ text, propose }: Reply): string {
  return propose ? `${text}\n<<<ORVANE${JSON.stringify({ propose })}ORVANE>>>` : text;
}

async function* inPieces(body: string, last: object, manner: Manner | undefined): AsyncGenerator<string> {
  const pieces = body.match(/.{1,24}/gs) ?? [];
  const isEnded = manner === 'cut' || manner === 'fail';
  for (const piece of isEnded ? pieces.slice(0, 3) : pieces) {
    yield `${JSON.stringify({ t: piece })}\n`;
    await wait(manner === 'slow' ? pauseMs.slow : pauseMs.usual);
  }
  if (manner === 'cut') {
    // Without a pause, the browser would drop the pieces that the page has not read yet.
    await wait(pauseMs.slow);
    throw new Error('Cut off, as asked for.');
  }
  yield `${JSON.stringify(manner === 'fail' ? { error: 'Given up, as asked for.' } : last)}\n`;
}

/** The conversation with the Assistant. There is no model here, only a few rules that answer plain requests. */
export function assistantChatRoutes(database: Database, sessions: Sessions): Routes {
  const add = (person: string, direction: Message['direction'], body: string) =>
    database.asHost((sql) =>
      sql('insert into stand_in.assistant_messages (user_id, direction, body) values ($1, $2, $3)', [
        person,
        direction,
        body,
      ]),
    );
  const conversation = (person: string) =>
    database.asHost((sql) =>
      sql<Message>(
        `select id::text, direction, body, to_json(created_at) #>> '{}' as created_at
         from stand_in.assistant_messages where user_id = $1 order by stand_in.assistant_messages.id`,
        [person],
      ),
    );
  const planOf = async (claims: Claims): Promise<PlanDocument> => {
    const [row] = await database.asCaller(claims, (sql) =>
      sql<{ doc: PlanDocument }>('select doc from public.orvane_store'),
    );
    return withAllCollections({ ...emptyPlan(), ...row?.doc });
  };

  const chat = async (call: Call): Promise<Answer> => {
    const claims = await sessions.require(call);
    await requireBothSteps(database, claims);
    const { message, tz, stream } = readJson(call);
    const said = typeof message === 'string' ? message.trim() : '';
    if (said.length > longestMessage) return json({ error: 'That message is too long.' }, 413);
    if (!said) return json({ messages: await conversation(claims.sub) });
    const manner = mannerCommand.exec(said)?.[1] as Manner | undefined;
    if (manner === 'busy') return json({ error: 'That was a lot for one day. Come back tomorrow.' }, 429);

    await add(claims.sub, 'in', said);
    const asked = {
      message: said.replace(mannerCommand, ''),
      plan: await planOf(claims),
      today: todayIn(tz),
    };
    const reply = manner === 'hostile' ? hostileReply : replyTo(asked);
    const body = bodyOf(reply);
    if (manner !== 'fail') await add(claims.sub, 'out', body);
    const last = { messages: await conversation(claims.sub), looked: reply.looked };
    if (!stream || manner === 'whole') return json(last);
    return {
      status: 200,
      headers: { 'content-type': 'application/x-ndjson' },
      body: inPieces(body, last, manner),
    };
  };
  return { 'POST /functions/v1/assistant-chat': chat, 'POST /functions/v1/coach-chat': chat };
}
