import type { Database, Sql } from './database.ts';
import { json, Refusal, type Routes, readJson } from './exchange.ts';
import { testServiceAt } from './push-services.ts';
import type { Sessions } from './sessions.ts';

// A hosted backend reaches phones through the service of their system. Here, the token of a phone is an address at the
// push service of a test, and other phones don't exist.

/** The phones on which some people use the application. */
export async function phonesOf(sql: Sql, people: readonly string[]): Promise<string[]> {
  const rows = await sql<{ token: string }>(
    'select token from public.push_devices where user_id = any($1::uuid[])',
    [people],
  );
  return rows.map(({ token }) => token).filter((token) => testServiceAt(token));
}

/** Sends a message to phones. Those that don't answer are ignored. */
export async function tellPhones(phones: readonly string[], message: object): Promise<void> {
  const told = phones.map((phone) =>
    fetch(testServiceAt(phone) ?? phone, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(message),
      signal: AbortSignal.timeout(10_000),
    }),
  );
  await Promise.allSettled(told);
}

/** The requests about phones that the application's own server answers. */
export function phoneRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /api/push/clear': async (call) => {
      const { sub } = await sessions.require(call);
      const { kind, ids } = readJson(call);
      if (typeof kind !== 'string' || !Array.isArray(ids) || !ids.every((id) => typeof id === 'string')) {
        throw new Refusal(400, { error: 'Say what to clear.' });
      }
      const phones = await database.asServer((sql) => phonesOf(sql, [sub]));
      await tellPhones(phones, { clear: { kind, ids } });
      return json({ phones: phones.length });
    },

    'POST /api/push/widgets': async (call) => {
      const { sub } = await sessions.require(call);
      const { except } = readJson(call);
      const phones = await database.asServer((sql) => phonesOf(sql, [sub]));
      const others = phones.filter((phone) => phone !== except);
      await tellPhones(others, { widgets: true });
      return json({ phones: others.length });
    },
  };
}
