import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { importJWK, jwtVerify } from 'jose';

/** A browser that has subscribed to notifications, with the keys that only it knows. */
export interface TestBrowser {
  readonly endpoint: string;
  readonly keys: { readonly p256dh: string; readonly auth: string };
  /** The messages that have arrived in it, decrypted with its own keys. */
  readonly arrived: unknown[];
  /** Why its push service has refused messages. */
  readonly refused: string[];
  /** Whether the browser has ended its subscription. */
  isGone: boolean;
}

const derive = (secret: Uint8Array, salt: Uint8Array, info: string | Buffer, length: number) =>
  Buffer.from(hkdfSync('sha256', secret, salt, info, length));

/** Reads a message that was encrypted for a browser, following RFC 8291. */
export function decrypt(sealed: Buffer, privateKey: Buffer, auth: Buffer): string {
  const receiver = createECDH('prime256v1');
  receiver.setPrivateKey(privateKey);
  const salt = sealed.subarray(0, 16);
  const senderKey = sealed.subarray(21, 21 + sealed.readUInt8(20));
  const text = sealed.subarray(21 + senderKey.length);
  const info = Buffer.concat([Buffer.from('WebPush: info\0'), receiver.getPublicKey(), senderKey]);
  const secret = derive(receiver.computeSecret(senderKey), auth, info, 32);
  const key = derive(secret, salt, 'Content-Encoding: aes128gcm\0', 16);
  const decipher = createDecipheriv(
    'aes-128-gcm',
    key,
    derive(secret, salt, 'Content-Encoding: nonce\0', 12),
  );
  decipher.setAuthTag(text.subarray(-16));
  const padded = Buffer.concat([decipher.update(text.subarray(0, -16)), decipher.final()]);
  return padded.subarray(0, padded.lastIndexOf(2)).toString('utf8');
}

/** The public key of whoever has signed a request. Throws when the signature is not meant for this service. */
async function signerOf(authorization: string | undefined, origin: string): Promise<string> {
  const [, token = '', key = ''] = /^vapid t=([^,]+), k=(.+)$/.exec(authorization ?? '') ?? [];
  const point = Buffer.from(key, 'base64url');
  const part = (from: number, to: number) => point.subarray(from, to).toString('base64url');
  const jwk = { kty: 'EC', crv: 'P-256', x: part(1, 33), y: part(33, 65) };
  const { payload } = await jwtVerify(token, await importJWK(jwk, 'ES256'), { audience: origin });
  if (!payload.sub || (payload.exp ?? 0) > Date.now() / 1000 + 24 * 3600)
    throw new Error('The token is malformed.');
  return key;
}

/** A push service for the people of a stand-in. It checks what it gets, as the services of real browsers do. */
export async function startPushService(standIn: { url: string }) {
  const phones = new Map<string, unknown[]>();
  const browsers = new Map<string, TestBrowser & { privateKey: Buffer; signer: string }>();
  const server = createServer(async (request, response) => {
    const pieces: Buffer[] = [];
    for await (const piece of request) pieces.push(piece);
    const phone = phones.get(request.url ?? '');
    if (phone) {
      phone.push(JSON.parse(Buffer.concat(pieces).toString('utf8')));
      response.writeHead(204).end();
      return;
    }
    const browser = browsers.get(request.url ?? '');
    if (!browser || browser.isGone) {
      response.writeHead(410).end();
      return;
    }
    try {
      const signer = await signerOf(request.headers.authorization, origin);
      if (signer !== browser.signer) throw new Error('The browser has subscribed to somebody else.');
      if (!request.headers.ttl || request.headers['content-encoding'] !== 'aes128gcm')
        throw new Error('Headers are missing.');
      const sealed = Buffer.concat(pieces);
      if (sealed.length > 4096) throw new Error('The message is too long.');
      const text = decrypt(sealed, browser.privateKey, Buffer.from(browser.keys.auth, 'base64url'));
      browser.arrived.push(JSON.parse(text));
      response.writeHead(201).end();
    } catch (error) {
      browser.refused.push(String(error));
      response.writeHead(400).end();
    }
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `https://${randomBytes(8).toString('hex')}.push.example`;
  const { port } = server.address() as AddressInfo;
  await fetch(`${standIn.url}/stand-in/push-services`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ origin, port }),
  });
  return {
    /** Subscribes a new browser to the sender with a public key. */
    subscribe(signer: string): TestBrowser {
      const pair = createECDH('prime256v1');
      const path = `/${randomBytes(8).toString('hex')}`;
      const browser = {
        endpoint: origin + path,
        keys: { p256dh: pair.generateKeys('base64url'), auth: randomBytes(16).toString('base64url') },
        arrived: [],
        refused: [],
        isGone: false,
        privateKey: pair.getPrivateKey(),
        signer,
      };
      browsers.set(path, browser);
      return browser;
    },
    /** Adds a phone, and returns its token and the messages that it gets. */
    addPhone(): { token: string; told: unknown[] } {
      const path = `/phone/${phones.size}`;
      const told: unknown[] = [];
      phones.set(path, told);
      return { token: origin + path, told };
    },
    close: () => new Promise((done) => server.close(done)),
  };
}
