import { beforeAll, beforeEach, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import type { Database, Sql } from '../../backend/local/database.ts';
import { answerFrom, Refusal } from '../../backend/local/exchange.ts';
import { googleCalendarRoutes } from '../../backend/local/google/calendar-api.ts';
import type { GoogleContent } from '../../backend/local/google/content.ts';
import { emptyContent } from '../../backend/local/google/first-content.ts';

/** What is to go wrong with a request: Google refuses it, or the connection breaks before or after it has arrived. */
export type Breakdown = 'refused' | 'not sent' | 'not answered';

/**
 * A person's Google calendar without a server and a database, for tests that make many thousands of requests. The files
 * that import it are connected to it, and it is empty at the start of each test.
 */
export const googleInMemory = {
  content: emptyContent('ann@example.com'),
  /** How many requests have notified guests. */
  told: 0,
  /** Decides what goes wrong with a request that changes something. */
  breakdown: (): Breakdown | undefined => undefined,
};

const sql = async (text: string) => (text.startsWith('select content') ? [googleInMemory] : []);
const database = { asHost: <Result>(work: (sql: Sql) => Promise<Result>) => work(sql as Sql) } as Database;
const routes = googleCalendarRoutes(database, '', async () => googleInMemory.content.address);

async function answer(address: URL, { method = 'GET', body, headers }: RequestInit): Promise<Response> {
  const breakdown = method === 'GET' ? undefined : googleInMemory.breakdown();
  if (breakdown === 'not sent') throw new TypeError('Failed to fetch');
  if (breakdown === 'refused')
    return Response.json({ error: { message: 'Switched on for a test' } }, { status: 500 });
  const { pathname: path, searchParams: query } = address;
  const call = {
    method,
    sender: '',
    path,
    query,
    headers: headers as Record<string, string>,
    body: Buffer.from(String(body ?? '')),
  };
  try {
    const given = await answerFrom(routes, call);
    if (query.get('sendUpdates') === 'all') googleInMemory.told++;
    if (breakdown === 'not answered') throw new TypeError('Failed to fetch');
    return new Response(given?.body as string | undefined, { status: given?.status ?? 404 });
  } catch (error) {
    if (error instanceof Refusal) return Response.json(error.body, { status: error.status });
    throw error;
  }
}

beforeAll(() => {
  Object.assign(buildConfig.services, { googleCalendar: 'https://google.test' });
  vi.stubGlobal('fetch', (address: URL, init: RequestInit = {}) => answer(address, init));
});
beforeEach(() => {
  const content: GoogleContent = emptyContent('ann@example.com');
  Object.assign(googleInMemory, { content, told: 0, breakdown: () => undefined });
  vi.spyOn(googleClient(), 'token').mockResolvedValue('token');
});
