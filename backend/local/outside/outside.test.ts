import { afterAll, beforeAll, expect, test } from 'vitest';
import { type RunningStandIn, startStandIn } from '../start.ts';

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());

const readFeed = (address: string) =>
  fetch(`${standIn.url}/api/feed?url=${encodeURIComponent(address)}`, { redirect: 'manual' });

test('feeds are passed on as plain text, and nothing else of this machine is', async () => {
  const feed = await readFeed(`${standIn.url}/outside/feeds/atom`);
  expect(feed.headers.get('content-type')).toMatch(/^text\/plain/);
  expect(await feed.text()).toContain('<feed xmlns');
  expect((await readFeed(`${standIn.url}/outbox`)).status).toBe(403);
  // For the page, a 404 would mean that there is no such server.
  expect((await readFeed(`${standIn.url}/outside/feeds/gone`)).status).toBe(502);
});

test('places have a forecast in the unit that is asked for', async () => {
  const ask = async (path: string) => (await fetch(standIn.url + path)).json();
  // `Longy` matches only Longyearbyen. Its latitude of 78.22 lies beyond 66, so the chance of rain
  // is null for both days.
  const { results } = await ask('/outside/geocoding/v1/search?count=5&language=en&name=Longy');
  const [{ latitude, longitude }] = results;
  const query = `latitude=${latitude}&longitude=${longitude}&forecast_days=2`;
  const celsius = await ask(`/outside/forecast/v1/forecast?${query}`);
  const fahrenheit = await ask(`/outside/forecast/v1/forecast?${query}&temperature_unit=fahrenheit`);
  expect(celsius.daily.precipitation_probability_max).toEqual([null, null]);
  // Both temperatures were rounded to tenths separately, so converting one can miss the other by
  // about 0.14.
  expect(fahrenheit.current.temperature_2m).toBeCloseTo(celsius.current.temperature_2m * 1.8 + 32, 0);
});
