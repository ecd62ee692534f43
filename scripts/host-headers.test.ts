import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openWays } from './host-headers.ts';

test('pages can connect to the backend that they are built for', () => {
  const headers = readFileSync('public/_headers', 'utf8');
  const open = (backend: string) =>
    openWays(headers, { ORVANE_BACKEND_URL: backend, ORVANE_FORECAST_URL: '/outside/forecast' });
  expect(open('https://plans.example.org:8443/base/')).toContain(
    "connect-src 'self' https://plans.example.org:8443 https://",
  );
  expect(open('none')).toBe(headers);
});
