/*
 * Tries the guarded requests against a real HTTP server on this machine. The path of a request
 * decides what the server does: redirect, send too much, stay silent or greet. The server also
 * notes the paths it receives in `asked`, so a test can show that a refused address was never
 * contacted. That list is shared, so `read` empties it before it fetches, and the tests rely on
 * running one after another.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type FetchLimits, guardedFetch, guardedPost, isPublicAddress } from './guarded-fetch.ts';

let server: Server;
let ownHost: string;
let asked: string[] = [];

beforeAll(async () => {
  server = createServer((request, response) => {
    const path = request.url ?? '';
    asked.push(path);
    const leadsTo = new URL(path, 'http://localhost').searchParams.get('to');
    // A relative `round` resolves to the same address again, so only the limit on redirects ends
    // this.
    if (path.endsWith('/round')) response.writeHead(302, { location: 'round' }).end();
    else if (leadsTo) response.writeHead(302, { location: leadsTo }).end();
    else if (path.endsWith('/large')) response.end('x'.repeat(2000));
    else if (path.endsWith('/western')) {
      // In latin1, é is a single byte that isn't valid UTF-8 here. No header names a charset, so
      // the reader has to find it in the XML declaration.
      response.end(Buffer.from('<?xml version="1.0" encoding="ISO-8859-1"?><a>é</a>', 'latin1'));
    } else if (!path.endsWith('/never')) response.writeHead(path.endsWith('/gone') ? 410 : 200).end('hello');
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  ownHost = `localhost:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

const read = (address: string, limits: Partial<FetchLimits> = {}) => {
  asked = [];
  return guardedFetch(address, { limitBytes: 1000, timeoutMs: 3000, ownHost, ...limits });
};

test('an answer is read with its status, even after redirects', async () => {
  const here = `http://${ownHost}/outside`;
  expect(await read(`${here}/feed`)).toEqual({ status: 200, text: 'hello' });
  expect(await read(`${here}/gone`)).toMatchObject({ status: 410 });
  expect(await read(`${here}/?to=feed`)).toEqual({ status: 200, text: 'hello' });
  expect((await read(`${here}/western`)).text).toContain('é');
});

test('no request goes to a private address, however it is named or reached', async () => {
  const port = ownHost.split(':')[1];
  const addresses = [
    `http://${ownHost}/rest/v1/orvane_store`,
    `http://${ownHost}/outside/../rest`,
    `http://127.0.0.1:${port}/outside/feed`,
    `http://2130706433:${port}/`,
    `http://[::ffff:127.0.0.1]:${port}/`,
    'file:///etc/passwd',
    'not an address',
  ];
  for (const address of addresses) {
    await expect(read(address), address).rejects.toMatchObject({
      status: address.startsWith('http') ? 403 : 400,
    });
    expect(asked, address).toEqual([]);
    // Resolved against the server's address, `not an address` would be a valid path under
    // `/outside/`, so a scheme that is refused takes its place.
    const redirect = `/outside/?to=${encodeURIComponent(address.replace('not an address', 'gopher://x'))}`;
    await expect(read(`http://${ownHost}${redirect}`), redirect).rejects.toThrow('Refused');
    expect(asked, redirect).toEqual([redirect]);
  }
  // Without `ownHost`, even a path under `/outside/` counts as private.
  await expect(read(`http://${ownHost}/outside/feed`, { ownHost: undefined })).rejects.toThrow('403');
  expect(asked).toEqual([]);
});

test('nothing is sent to a private address, and redirects are not followed', async () => {
  const post = { headers: {}, body: new Uint8Array([1]), timeoutMs: 3000 };
  asked = [];
  for (const host of [ownHost, ownHost.replace('localhost', '127.0.0.1')]) {
    await expect(guardedPost(`http://${host}/push`, post)).rejects.toMatchObject({ status: 403 });
  }
  expect(asked).toEqual([]);
  // Trust lifts the check of the address, but the 302 is still returned instead of being followed.
  expect(await guardedPost(`http://${ownHost}/?to=/next`, { ...post, isTrusted: true })).toBe(302);
  expect(asked).toEqual(['/?to=/next']);
});

test('an address is public only on the open internet', () => {
  const all = ['8.8.8.8', '2a00:1450::1', '10.1.2.3', '172.31.0.1', '192.168.1.1', '169.254.169.254', '::1'];
  const more = [
    'fd00::1',
    'fe80::1',
    '64:ff9b::7f00:1',
    '::ffff:10.0.0.1',
    '0.0.0.0',
    '239.1.1.1',
    'localhost',
  ];
  expect([...all, ...more].filter(isPublicAddress)).toEqual(['8.8.8.8', '2a00:1450::1']);
});

test('an answer that is too large, too late or endless is refused', async () => {
  const here = `http://${ownHost}/outside`;
  await expect(read(`${here}/large`)).rejects.toMatchObject({ status: 502 });
  await expect(read(`${here}/never`, { timeoutMs: 100 })).rejects.toMatchObject({ status: 504 });
  // The first request and five redirects are made before this fails.
  await expect(read(`${here}/round`)).rejects.toMatchObject({ status: 502 });
});
