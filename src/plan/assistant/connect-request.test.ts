/*
 * Checks what readConnectAsk makes of requests that are built here as JSON in base64url, including
 * ones that it must turn down.
 */
import { expect, test } from 'vitest';
import { readConnectAsk } from './connect-request.ts';

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');
/**
 * The client id is encoded by itself before the request around it is, because its name is decoded
 * in a second step.
 */
const named = (n: unknown) => `c_${encode({ n })}`;

test.each<[string, object | null, [name: string, host: string] | undefined]>([
  ['its name', { r: 'https://ai.example/back?x=1', c: named(' Ünal’s  AI ') }, ['Ünal’s AI', 'ai.example']],
  ['a long name', { r: 'https://ai.example', c: named('x'.repeat(70)) }, ['x'.repeat(60), 'ai.example']],
  ['no name', { r: 'http://127.0.0.1:3118/cb', c: 'plain' }, ['127.0.0.1', '127.0.0.1']],
  ['a broken name', { r: 'https://ai.example', c: 'c_???' }, ['ai.example', 'ai.example']],
  ['a name that is none', { r: 'https://ai.example', c: named({}) }, ['ai.example', 'ai.example']],
  [
    'somebody else before the host',
    { r: 'https://good.example@bad.example/' },
    ['bad.example', 'bad.example'],
  ],
  ['an app on the device', { r: 'aiapp:/back' }, ['aiapp', 'aiapp']],
  ['no address', { r: 'ai.example' }, undefined],
  ['nothing', null, undefined],
  ['code for an address', { r: 'JavaScript:alert(1)' }, undefined],
  ['a page for an address', { r: 'data:text/html,<p>' }, undefined],
  ['a file for an address', { r: 'file:///etc/passwd' }, undefined],
])('an AI app that asks with %s', (_, ask, read) => {
  expect(readConnectAsk(encode(ask))).toEqual(read && { name: read[0], host: read[1] });
});

test('a request that can’t be decoded is ignored', () => {
  expect(readConnectAsk('%%%')).toBeUndefined();
});
