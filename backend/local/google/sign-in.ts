import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database, Sql } from '../database.ts';
import { type Answer, type Call, json, Refusal, type Routes, readJson } from '../exchange.ts';
import { page } from '../page.ts';
import { giveAccess, makeLink, renewAccess, takeAccessBack } from './access.ts';
import { openAccount } from './accounts.ts';
import { consentPage } from './consent-page.ts';

const script = readFileSync(join(import.meta.dirname, 'sign-in-script.js'), 'utf8');
const askedFor = 10 * 60_000;

/** The requests of the script with which a page signs in with Google. */
export function googleSignInRoutes(database: Database): Routes {
  const here = '/outside/googleSignIn';
  return {
    [`GET ${here}`]: () => ({ status: 200, body: script, headers: { 'content-type': 'text/javascript' } }),

    [`GET ${here}/consent`]: (call) =>
      database.asHost(async (sql) => {
        const { scope, prompt } = readQuery(call);
        const address = rememberedAddress(call);
        // If the page does not ask for a prompt, people are only asked for what they have not allowed yet.
        if (prompt === '' && (await hasAllowed(sql, address, scope))) {
          return tellOpener('google-sign-in', { answer: await giveAccess(sql, address, scope) });
        }
        return consentPage(scope, address);
      }),
    [`POST ${here}/consent`]: (call) =>
      database.asHost(async (sql) => {
        const allowed = readAnswer(call, readQuery(call).scope);
        if (!allowed) return tellOpener('google-sign-in', { answer: { error: 'access_denied' } });
        await openAccount(sql, allowed.address);
        const answer = await giveAccess(sql, allowed.address, allowed.scope);
        return remembering(allowed.address, tellOpener('google-sign-in', { answer }));
      }),
    [`POST ${here}/revoke`]: async (call) => {
      const token = new URLSearchParams(call.body.toString('utf8')).get('token') ?? '';
      await database.asHost((sql) => takeAccessBack(sql, token));
      return json({});
    },
  };
}

/** The part of the application's own server that keeps people connected with Google. */
export function googleLinkRoutes(database: Database): Routes {
  // The questions that are still open, by a word that only the asking page knows. Only that page may come back with an
  // answer.
  const asked = new Map<string, { scope: string; until: number }>();
  const askedBy = (call: Call): { state: string; scope: string } => {
    const state = call.query.get('state') ?? '';
    const question = asked.get(state);
    if (!question || question.until < Date.now()) {
      throw new Refusal(400, { error: 'This page is too old. Connect again.' });
    }
    return { state, scope: question.scope };
  };

  return {
    'POST /api/google/start': (call) => {
      const { scope } = readJson(call);
      if (typeof scope !== 'string' || !scope) throw new Refusal(400, { error: 'Say what to ask for.' });
      for (const [state, { until }] of asked) if (until < Date.now()) asked.delete(state);
      const state = randomBytes(24).toString('base64url');
      asked.set(state, { scope, until: Date.now() + askedFor });
      return json({ url: `http://${call.headers.host}/api/google/consent?state=${state}` });
    },
    'GET /api/google/consent': (call) => consentPage(askedBy(call).scope, rememberedAddress(call)),
    'POST /api/google/consent': (call) =>
      database.asHost(async (sql) => {
        const { state, scope } = askedBy(call);
        asked.delete(state);
        const allowed = readAnswer(call, scope);
        if (!allowed) return tellOpener('orvane-google', { error: 'Google access was declined.' });
        await openAccount(sql, allowed.address);
        const access = await giveAccess(sql, allowed.address, allowed.scope);
        const link = await makeLink(sql, allowed.address, allowed.scope);
        return remembering(allowed.address, tellOpener('orvane-google', { link, ...access }));
      }),

    'POST /api/google/token': async (call) => {
      const access = await database.asHost((sql) => renewAccess(sql, readLink(call)));
      return access ? json(access) : json({ error: 'Google access was taken back.' }, 410);
    },
    'POST /api/google/revoke': async (call) => {
      await database.asHost((sql) => takeAccessBack(sql, readLink(call)));
      return json({});
    },
  };
}

function readLink(call: Call): string {
  const { link } = readJson(call);
  if (typeof link !== 'string') throw new Refusal(400, { error: 'Send the link.' });
  return link;
}

function readQuery({ query }: Call): { scope: string; prompt: string | null } {
  if (!query.get('client_id')) throw new Refusal(400, { error: 'invalid_client' });
  return { scope: query.get('scope') ?? '', prompt: query.get('prompt') };
}

/** Who agreed, and to which of the requested scopes; undefined when they declined. */
function readAnswer(call: Call, scope: string): { address: string; scope: string } | undefined {
  const form = new URLSearchParams(call.body.toString('utf8'));
  if (form.get('answer') !== 'allow') return undefined;
  const address = (form.get('address') ?? '').trim().toLowerCase();
  if (!address.includes('@')) throw new Refusal(400, { error: 'That is not an email address.' });
  const ticked = scope.split(' ').filter((each) => form.getAll('scope').includes(each));
  return { address, scope: ticked.join(' ') };
}

async function hasAllowed(sql: Sql, address: string, scope: string): Promise<boolean> {
  const [known] = await sql<{ granted: string }>(
    'select granted from stand_in.google_accounts where address = $1',
    [address],
  );
  const granted = known?.granted.split(' ') ?? [];
  return known !== undefined && scope.split(' ').every((each) => granted.includes(each));
}

const cookie = 'stand-in-google';

/** The address with which somebody last answered Google in this browser. */
function rememberedAddress({ headers }: Call): string {
  return decodeURIComponent(new RegExp(`${cookie}=([^;]*)`).exec(headers.cookie ?? '')?.[1] ?? '');
}

function remembering(address: string, answer: Answer): Answer {
  const value = `${cookie}=${encodeURIComponent(address)}; Path=/; HttpOnly; SameSite=Lax`;
  return { ...answer, headers: { ...answer.headers, 'set-cookie': value } };
}

/**
 * A page that tells the page that opened it about the result. Pages of other origins don't hear it. It closes a moment
 * later, because the other page might otherwise notice that it is closed before it hears the result.
 */
function tellOpener(type: string, what: object): Answer {
  const message = JSON.stringify({ type, ...what }).replaceAll('<', '\\u003c');
  return page(
    'You can close this window',
    `<script>opener?.postMessage(${message}, location.origin); setTimeout(close, 1000);</script>`,
  );
}
