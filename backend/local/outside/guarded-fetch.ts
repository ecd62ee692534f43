import { type LookupAddress, lookup } from 'node:dns';
import * as http from 'node:http';
import * as https from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { Refusal } from '../exchange.ts';

export interface FetchLimits {
  /** The most bytes that are read of an answer. */
  limitBytes: number;
  /** The time for everything together, including redirects. */
  timeoutMs: number;
  /**
   * The `Host` to which the stand-in's own request was sent. What it serves under `/outside/` may be fetched as well.
   */
  ownHost?: string | undefined;
}

export interface FetchedText {
  status: number;
  text: string;
}

const mostRedirects = 5;

/**
 * Everything but the public internet: this machine, networks at home and at work, and addresses that contain others.
 */
const privateRanges = {
  ipv4: blockList('ipv4', [
    '0.0.0.0/8',
    '10.0.0.0/8',
    '100.64.0.0/10',
    '127.0.0.0/8',
    '169.254.0.0/16',
    '172.16.0.0/12',
    '192.0.0.0/24',
    '192.0.2.0/24',
    '192.168.0.0/16',
    '198.18.0.0/15',
    '198.51.100.0/24',
    '203.0.113.0/24',
    '224.0.0.0/3',
  ]),
  // Public ones begin with 2000 to 3fff.
  ipv6: blockList('ipv6', ['::/3', '4000::/2', '8000::/1', '2001::/23', '2001:db8::/32', '2002::/16']),
};

function blockList(version: 'ipv4' | 'ipv6', ranges: string[]): BlockList {
  const list = new BlockList();
  for (const range of ranges) {
    const [start = '', length] = range.split('/');
    list.addSubnet(start, Number(length), version);
  }
  return list;
}

/** Whether an IP address is reached over the public internet. */
export function isPublicAddress(address: string): boolean {
  const version = isIP(address) === 6 ? 'ipv6' : 'ipv4';
  return isIP(address) !== 0 && !privateRanges[version].check(address, version);
}

/**
 * Reads the content of an address that a person has given, and follows redirects. Only public hosts are asked, by http
 * or https. Anything else is refused, and so is an answer that is too large or too late.
 */
export async function guardedFetch(address: string, limits: FetchLimits): Promise<FetchedText> {
  const signal = AbortSignal.timeout(limits.timeoutMs);
  let url = readAddress(address);
  try {
    for (let redirects = 0; redirects <= mostRedirects; redirects++) {
      const response = await ask(url, signal, isOwnTestAddress(url, limits.ownHost));
      const next = response.headers.location;
      const status = response.statusCode ?? 0;
      if (!next || ![301, 302, 303, 307, 308].includes(status)) {
        return { status, text: await readText(response, limits.limitBytes) };
      }
      response.destroy();
      url = readAddress(next, url);
    }
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal(signal.aborted ? 504 : 502, { error: 'That address did not answer.' });
  }
  throw new Refusal(502, { error: 'That address leads from one to the next without end.' });
}

/** What is sent to an address that a person has given. */
export interface GuardedPost {
  headers: Record<string, string>;
  body: Uint8Array;
  timeoutMs: number;
  /** Whether the address does not come from the person, and may be private. */
  isTrusted?: boolean;
}

/** Sends something to a public host, and returns the status of the answer. Redirects are not followed. */
export async function guardedPost(address: string, post: GuardedPost): Promise<number> {
  const { isTrusted = false, timeoutMs, ...content } = post;
  const signal = AbortSignal.timeout(timeoutMs);
  const response = await ask(readAddress(address), signal, isTrusted, { method: 'POST', ...content });
  response.destroy();
  return response.statusCode ?? 0;
}

function readAddress(address: string, from?: URL): URL {
  const url = URL.canParse(address, from) ? new URL(address, from) : undefined;
  if (url?.protocol === 'http:' || url?.protocol === 'https:') return url;
  throw new Refusal(400, { error: 'Only web addresses can be read.' });
}

function isOwnTestAddress(url: URL, ownHost: string | undefined): boolean {
  const own = `http://${ownHost}`;
  return URL.canParse(own) && url.origin === new URL(own).origin && url.pathname.startsWith('/outside/');
}

function refusePrivate(): Refusal {
  return new Refusal(403, { error: 'Only public addresses can be read.' });
}

interface Asked {
  method?: string;
  headers?: Record<string, string>;
  body?: Uint8Array;
}

function ask(
  url: URL,
  signal: AbortSignal,
  isTrusted: boolean,
  { method = 'GET', headers, body }: Asked = {},
): Promise<http.IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, '');
  // An address in numbers is connected to without a lookup, so it is checked here.
  if (!isTrusted && isIP(host) && !isPublicAddress(host)) throw refusePrivate();
  return new Promise((resolve, reject) => {
    const { request } = url.protocol === 'https:' ? https : http;
    request(
      url,
      {
        method,
        signal,
        // This makes a new connection. One that was kept open may have been made without the check.
        agent: false,
        ...(!isTrusted && { lookup: lookupPublic }),
        headers: { accept: '*/*', 'accept-encoding': 'identity', 'user-agent': 'Orvane', ...headers },
      },
      resolve,
    )
      .on('error', reject)
      .end(body);
  });
}

/**
 * Looks up a name for the connection itself. Otherwise, the name could mean one host when it is checked, and another
 * when it is connected to.
 */
const lookupPublic: LookupFunction = (name, options, done) => {
  lookup(name, { ...options, all: true }, (error, found: LookupAddress[]) => {
    const [first] = found ?? [];
    if (error || !first) return done(error ?? new Error('The name leads nowhere.'), '');
    if (!found.every(({ address }) => isPublicAddress(address))) return done(refusePrivate(), '');
    if (options.all) done(null, found);
    else done(null, first.address, first.family);
  });
};

async function readText(response: http.IncomingMessage, limitBytes: number): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of response) {
    size += piece.length;
    if (size > limitBytes) throw new Refusal(502, { error: 'What lies at that address is too large.' });
    pieces.push(piece);
  }
  const bytes = Buffer.concat(pieces);
  return decoderFor(response.headers['content-type'] ?? '', bytes).decode(bytes);
}

/** The decoder for an answer: the one named in its headers, or else in the XML file itself. */
function decoderFor(contentType: string, bytes: Buffer): TextDecoder {
  const declared = /^<\?xml[^>]*encoding=["']([\w-]+)/.exec(bytes.toString('latin1', 0, 200));
  try {
    return new TextDecoder(/charset="?([\w-]+)/i.exec(contentType)?.[1] ?? declared?.[1]);
  } catch {
    return new TextDecoder();
  }
}
