import { expect, test } from 'vitest';
import { readServerAnswer } from './server-address.ts';

test('a page that the host returns for every address is not taken for an answer of the server', async () => {
  const read = (body: string | null, status = 200) => readServerAnswer(new Response(body, { status }));
  expect(await read('<!doctype html><title>Orvane</title>')).toBeUndefined();
  expect(await read('')).toBeUndefined();
  expect(await read('{"deleted":true}')).toEqual({ deleted: true });
  expect(await read('{"error":"Not now"}', 503)).toEqual({ error: 'Not now' });
  expect(await read(null, 204)).toEqual({});
});
