import type { Database, Sql } from './database.ts';
import { type Call, json, Refusal, type Routes } from './exchange.ts';
import { escapeText, page } from './page.ts';

/** A message that a hosted backend would have e-mailed. */
export interface Message {
  sentAt: string;
  to: string;
  subject: string;
  text: string;
  code: string | null;
}

/**
 * The address at which people open the application. It is known once somebody has opened it, because the page sends its
 * requests under that address.
 */
export interface Site {
  address: string | undefined;
}

const kept = 200;

/** The last line of messages that can be turned off. */
export const optOut = 'You can turn these emails off in Orvane, under Global Settings, Notifications.';

export async function sendMessage(
  sql: Sql,
  message: { to: string; subject: string; text: string; code?: string },
): Promise<void> {
  await sql('insert into stand_in.outbox (recipient, subject, text, code) values ($1, $2, $3, $4)', [
    message.to,
    // It may contain what people have written, and a subject has only one line.
    message.subject.replace(/\s+/g, ' '),
    message.text,
    message.code ?? null,
  ]);
  await sql('delete from stand_in.outbox where id <= (select max(id) from stand_in.outbox) - $1', [kept]);
}

/** Where the messages are read: a page for people, and a list for tests. "?to=" limits the list to one address. */
export function outboxRoutes(database: Database): Routes {
  const messages = ({ headers, query }: Call) => {
    // The development server allows pages from other ports to read its answers, and these messages contain sign-in
    // codes.
    if (headers.origin && new URL(headers.origin).host !== headers.host) {
      throw new Refusal(403, { message: 'Only pages of this address may read the messages.' });
    }
    return database.asHost((sql) =>
      sql<Message>(
        `select to_json(sent_at) #>> '{}' as "sentAt", recipient as "to", subject, text, code
         from stand_in.outbox where $1::text is null or recipient = lower($1) order by id desc`,
        [query.get('to')],
      ),
    );
  };
  return {
    'GET /outbox.json': async (call) => json(await messages(call)),
    'GET /outbox': async (call) => page('Outbox', describe(await messages(call))),
  };
}

function describe(messages: Message[]): string {
  const intro = '<p class="quiet">What Orvane would have e-mailed, newest first.</p>';
  if (messages.length === 0) return `${intro}<p>Nothing yet. Ask for a code, then reload this page.</p>`;
  return intro + messages.map(describeMessage).join('');
}

function describeMessage({ sentAt, to, subject, text, code }: Message): string {
  return `<article>
  <h2>${escapeText(subject)}</h2>
  <p class="quiet">To ${escapeText(to)}, <time datetime="${sentAt}">${escapeText(new Date(sentAt).toLocaleString('en'))}</time></p>
  <p>${escapeText(text)}</p>
  ${code === null ? '' : `<p class="code">${escapeText(code)}</p>`}
</article>`;
}
