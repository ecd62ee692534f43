import { createCipheriv, createECDH, createHash, hkdfSync, randomBytes } from 'node:crypto';
import { importJWK, SignJWT } from 'jose';
import type { Sql } from './database.ts';
import { guardedPost } from './outside/guarded-fetch.ts';
import { testServiceAt } from './push-services.ts';

/** A browser that accepts notifications, as its push service describes it. */
export interface PushSubscriptionRow {
  endpoint: string;
  p256dh: string;
  auth: string;
}

const curve = 'prime256v1';
const recordSize = 4096;

// Like the stand-in's other key, this is not secret: it only signs on this machine.
function standInPushPair() {
  const pair = createECDH(curve);
  pair.setPrivateKey(createHash('sha256').update('orvane stand-in push').digest());
  return pair;
}

/** The public key by which browsers recognise the stand-in's notifications. */
export function standInPushKey(): string {
  return standInPushPair().getPublicKey('base64url');
}

const derive = (secret: Uint8Array, salt: Uint8Array, info: string | Buffer, length: number) =>
  Buffer.from(hkdfSync('sha256', secret, salt, info, length));

/** Encrypts a message for a single browser, following RFC 8291. */
function encrypt(message: string, { p256dh, auth }: PushSubscriptionRow): Buffer {
  const receiver = Buffer.from(p256dh, 'base64url');
  const sender = createECDH(curve);
  const senderKey = sender.generateKeys();
  const info = Buffer.concat([Buffer.from('WebPush: info\0'), receiver, senderKey]);
  const secret = derive(sender.computeSecret(receiver), Buffer.from(auth, 'base64url'), info, 32);

  const salt = randomBytes(16);
  const key = derive(secret, salt, 'Content-Encoding: aes128gcm\0', 16);
  const cipher = createCipheriv('aes-128-gcm', key, derive(secret, salt, 'Content-Encoding: nonce\0', 12));
  const size = Buffer.alloc(4);
  size.writeUInt32BE(recordSize);
  // The byte after the message says that no other record follows.
  const sealed = [cipher.update(message), cipher.update(Buffer.of(2)), cipher.final(), cipher.getAuthTag()];
  return Buffer.concat([salt, size, Buffer.of(senderKey.length), senderKey, ...sealed]);
}

/** Signs, for one push service, that the message comes from the stand-in. */
async function authorization(endpoint: string): Promise<string> {
  const pair = standInPushPair();
  const point = pair.getPublicKey();
  const part = (from: number, to: number) => point.subarray(from, to).toString('base64url');
  const key = {
    kty: 'EC',
    crv: 'P-256',
    x: part(1, 33),
    y: part(33, 65),
    d: pair.getPrivateKey('base64url'),
  };
  const token = await new SignJWT({ sub: 'mailto:support@orvane.example' })
    .setProtectedHeader({ alg: 'ES256', typ: 'JWT' })
    .setAudience(new URL(endpoint).origin)
    .setExpirationTime('12h')
    .sign(await importJWK(key, 'ES256'));
  return `vapid t=${token}, k=${standInPushKey()}`;
}

/** What a browser shows. If a part is missing, the service worker shows it as for a message of the Assistant. */
export interface PushMessage {
  title: string;
  body: string;
  tag: string;
  url: string;
}

/** Pushes a message to a browser, and returns whether the browser is still subscribed. */
async function push(browser: PushSubscriptionRow, message: PushMessage): Promise<boolean> {
  const here = testServiceAt(browser.endpoint);
  const status = await guardedPost(here ?? browser.endpoint, {
    isTrusted: here !== undefined,
    timeoutMs: 10_000,
    headers: {
      authorization: await authorization(browser.endpoint),
      'content-encoding': 'aes128gcm',
      'content-type': 'application/octet-stream',
      ttl: String(24 * 3600),
    },
    body: encrypt(JSON.stringify(message), browser),
  });
  return status !== 404 && status !== 410;
}

/** The browsers in which some people want to get notifications. */
export function browsersOf(sql: Sql, people: readonly string[]): Promise<PushSubscriptionRow[]> {
  return sql('select endpoint, p256dh, auth from public.push_subscriptions where user_id = any($1::uuid[])', [
    people,
  ]);
}

/** Pushes a message to many browsers, and returns the addresses of those that are no longer subscribed. */
export async function pushToAll(
  browsers: readonly PushSubscriptionRow[],
  message: PushMessage,
): Promise<string[]> {
  // A push service that can't be reached says nothing about its browsers.
  const isThere = await Promise.all(browsers.map((browser) => push(browser, message).catch(() => true)));
  return browsers.filter((_, at) => !isThere[at]).map(({ endpoint }) => endpoint);
}
