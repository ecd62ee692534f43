import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** One request, read to its end. */
export interface Call {
  method: string;
  /** The network address that it came from. */
  sender: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

export interface Answer {
  status: number;
  headers?: Record<string, string>;
  /** If the body comes in pieces, each is sent as soon as it comes. */
  body?: string | Uint8Array | AsyncIterable<string>;
}

/**
 * The functions that answer requests, by their method and path, such as "PUT /auth/v1/user". A ":" stands for any
 * single part of the path. These parts are given to the function after the call, decoded.
 */
export type Routes = Record<string, (call: Call, ...parts: string[]) => Answer | Promise<Answer>>;

/** Thrown anywhere while a request is answered. The request is then refused with this status and body. */
export class Refusal extends Error {
  readonly status: number;
  readonly body: object;

  constructor(status: number, body: object) {
    super(`Refused with ${status}`);
    this.status = status;
    this.body = body;
  }
}

const largestBody = 64 * 1024 * 1024;

export async function readCall(request: IncomingMessage): Promise<Call> {
  const url = new URL(request.url ?? '/', 'http://localhost');
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request) {
    size += piece.length;
    // The rest is read anyway, because a sender that is cut off never sees the answer.
    if (size <= largestBody) pieces.push(piece);
  }
  if (size > largestBody) throw new Refusal(413, { message: 'The request is too large.' });
  return {
    method: request.method ?? 'GET',
    sender: request.socket.remoteAddress ?? '',
    path: url.pathname,
    query: url.searchParams,
    headers: request.headers,
    body: Buffer.concat(pieces),
  };
}

/** Answers a call with the first route that fits it; undefined when none does. */
export function answerFrom(routes: Routes, call: Call): Answer | Promise<Answer> | undefined {
  const asked = call.path.split('/');
  for (const [route, answer] of Object.entries(routes)) {
    const [method, path = ''] = route.split(' ');
    const expected = path.split('/');
    if (method !== call.method || expected.length !== asked.length) continue;
    if (!expected.every((part, at) => part === ':' || part === asked[at])) continue;
    return answer(call, ...asked.filter((_, at) => expected[at] === ':').map(decodePart));
  }
  return undefined;
}

function decodePart(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    throw new Refusal(400, { message: 'The address is not well formed.' });
  }
}

function readValue(call: Call): unknown {
  if (!call.headers['content-type']?.startsWith('application/json')) {
    throw new Refusal(415, { message: 'Send JSON.' });
  }
  try {
    return JSON.parse(call.body.toString('utf8'));
  } catch {
    return undefined;
  }
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * The object that was sent as JSON. Browsers don't let the pages of other sites send that type here without asking
 * first.
 */
export function readJson(call: Call): Record<string, unknown> {
  const value = readValue(call);
  if (!isObject(value)) throw new Refusal(400, { message: 'Send a JSON object.' });
  return value;
}

/** The names of the fields in the rows that were sent as JSON, which can be one row or a list of them. */
export function readRowNames(call: Call): string[] {
  const value = readValue(call);
  const [first, ...others] = Array.isArray(value) ? value : [value];
  const names = isObject(first) ? Object.keys(first) : [];
  const isAlike = (row: unknown) =>
    isObject(row) && Object.keys(row).length === names.length && names.every((name) => name in row);
  if (!isObject(first) || !others.every(isAlike)) {
    throw new Refusal(400, { message: 'Send JSON objects that all have the same fields.' });
  }
  return names;
}

export function json(body: unknown, status = 200): Answer {
  return { status, body: JSON.stringify(body), headers: { 'content-type': 'application/json' } };
}

export function sendAnswer(response: ServerResponse, answer: Answer): void {
  response.writeHead(answer.status, {
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...answer.headers,
  });
  if (typeof answer.body !== 'object' || answer.body instanceof Uint8Array) response.end(answer.body);
  // An answer that fails on its way is broken off.
  else pipeline(Readable.from(answer.body), response).catch(() => response.destroy());
}
