import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { press } from '#kit/screen.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { musicBlock } from './music.ts';
import { newsBlock } from './news.ts';
import { parseFeed, setFeedHeaders } from './read-feed.ts';
import { videoBlock } from './video.ts';
import { weatherBlock } from './weather.ts';
import { websiteBlock } from './website.ts';

registerBlockKinds({
  music: musicBlock,
  news: newsBlock,
  video: videoBlock,
  weather: weatherBlock,
  website: websiteBlock,
});

type Reply = { status?: number; body: string | object } | 'dead';

let asked: string[];
let answers: Record<string, Reply>;

beforeEach(async () => {
  await page.viewport(1100, 900);
  asked = [];
  answers = {};
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address) => {
    asked.push(String(address));
    const reply = Object.entries(answers).find(([part]) => String(address).includes(part))?.[1] ?? 'dead';
    if (reply === 'dead') throw new TypeError('Failed to fetch');
    const { status = 200, body } = reply;
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  });
  onTestFinished(() => void vi.restoreAllMocks());
});

function openBlock(kind: string, config: BlockConfig, ...others: Block[]) {
  const open = openPage(makeLayout([makeRow([[makeBlock(kind, { config }), ...others]])]));
  const body = () => open.page.querySelector<HTMLElement>(`[data-kind="${kind}"] .dash-body`);
  const stored = () => open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.config;
  return { ...open, body, text: () => body()?.textContent, stored };
}

const current = { weather_code: 61, temperature_2m: 11.6, apparent_temperature: 9.2 };
const daily = {
  time: ['2026-12-25', '2026-12-26'],
  weather_code: [61, 0],
  temperature_2m_max: [13, 8],
  temperature_2m_min: [4, 1],
  precipitation_probability_max: [null, null],
};

test('the weather of a place can be searched for, and is shown', async () => {
  answers = {
    '/v1/search': {
      body: { results: [{ name: 'Oslo', country: 'Norway', latitude: 59.9, longitude: 10.7 }] },
    },
    '/v1/forecast': { body: { current, daily } },
  };
  const block = openBlock('weather', { days: 3, unit: 'c' });
  const field = block.body()?.querySelector('input');
  if (field) field.value = 'oslo & co';
  press('Find', block.page);
  await expect.poll(block.text).toContain('Oslo, Norway');
  expect(asked[0]).toContain('name=oslo%20%26%20co');
  press('Oslo, Norway', block.page);
  expect(block.stored()).toMatchObject({ place: 'Oslo, Norway', lat: 59.9, lon: 10.7 });
  await expect.poll(block.text).toContain('12°Rain · feels 9°Oslo, NorwayToday 13° / 4°');
  expect(block.text()).not.toContain('% rain');
  expect(block.text()).toContain('8° 1°');
});

test.each<[what: string, reply: Reply]>([
  ['dead', 'dead'],
  ['out of order', { status: 500, body: '{}' }],
  ['something else', { body: '<p>Welcome to the hotel</p>' }],
])(
  'a weather service that is %s is told in the block, until the device is online again',
  async (what, reply) => {
    answers = { '/v1/forecast': reply };
    const block = openBlock('weather', { lat: what.length, lon: 3, days: 0 });
    expect(block.text()).toBe('Loading the weather…');
    await expect.poll(block.text).toBe('Weather is not answering right now.');
    block.drawAnew();
    expect(asked).toHaveLength(1);
    answers = { '/v1/forecast': { body: { current } } };
    dispatchEvent(new Event('online'));
    await expect.poll(block.text).toContain('12°');
  },
);

test('outdated weather is requested again at the next change of the plan, and stays if the request fails', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  answers = { '/v1/forecast': { body: { current } } };
  const block = openBlock('weather', { lat: 77, lon: 3, days: 0 });
  await expect.poll(block.text).toContain('12°');
  answers = {};
  vi.setSystemTime(Date.now() + 31 * 60_000);
  block.store.addTask('Anything');
  drawNow();
  await expect.poll(() => asked.length).toBe(2);
  expect(block.text()).toContain('12°');
});

const rss = (...items: string[]) => `<rss><channel><title>The Post</title>${items.join('')}</channel></rss>`;
const story = (title: string, link: string) =>
  `<item><title>${title}</title><link>${link}</link><pubDate>${new Date().toUTCString()}</pubDate></item>`;

test('headlines come through the application’s own server, and one unreachable feed doesn’t hide the others', async () => {
  setFeedHeaders(async () => ({ authorization: 'Bearer t' }));
  onTestFinished(() => setFeedHeaders(() => ({})));
  const markup = '&lt;img src=x onerror=alert(1)&gt;';
  answers = { '%2Fgood': { body: rss(story(`Tea ${markup}`, 'https://example.com/tea')) } };
  const block = openBlock('news', { feeds: 'https://a.example/bad\nhttps://a.example/good' });
  await expect.poll(block.text).toContain('Tea <img');
  expect(block.text()).toContain('The Post · 1m');
  expect(block.body()?.querySelector('img')).toBeNull();
  expect(asked).toContain('/api/feed?url=https%3A%2F%2Fa.example%2Fgood');
  expect(vi.mocked(fetch).mock.calls[0]?.[1]?.headers).toEqual({ authorization: 'Bearer t' });
});

test.each<[status: number, body: string, words: string]>([
  [404, '', 'News needs the live site — it is not available here.'],
  [502, '', 'That feed could not be read.'],
  [200, '<html><body>Log in</body></html>', 'That feed could not be read.'],
  [200, 'no markup at all', 'That feed could not be read.'],
  [200, rss(), 'Nothing new in this window.'],
])('a feed that answers with %i and %j is told as “%s”', async (status, body, words) => {
  answers = { '/api/feed': { status, body } };
  const block = openBlock('news', { feeds: `https://a.example/${status}-${body.length}` });
  expect(block.text()).toBe('Loading…');
  await expect.poll(block.text).toBe(words);
});

test('a story of an Atom feed links to the story itself, not to its comments', () => {
  const links = '<link rel="replies" href="https://e.example/c"/><link href="https://e.example/s"/>';
  const entry = `<entry><title>Don&amp;#8217;t</title>${links}<updated>2026-12-25T10:00:00Z</updated>
    <summary>&lt;p&gt;One&lt;/p&gt;&lt;p&gt;two&lt;/p&gt;</summary></entry>`;
  const unsafe = '<entry><title>Bad</title><link href="javascript:alert(1)"/></entry>';
  const feed = `<feed xmlns="http://www.w3.org/2005/Atom"><title>Post</title>${entry}${unsafe}</feed>`;
  expect(parseFeed(feed)).toEqual([
    {
      title: 'Don’t',
      link: 'https://e.example/s',
      at: Date.parse('2026-12-25T10:00:00Z'),
      source: 'Post',
      summary: 'One two',
    },
  ]);
});

const framesOf = (address: string) =>
  [...document.querySelectorAll<HTMLIFrameElement>('.embed iframe')].filter(({ src }) =>
    src.includes(address),
  );

test('a video block takes only links to videos, and its frame survives redraws but goes with the block', async () => {
  const block = openBlock('video', { url: '', size: 'small' });
  const field = block.body()?.querySelector('input');
  if (!field) throw new Error('There is no field.');
  field.value = 'example.com/film';
  press('Add', block.page);
  expect(block.text()).toContain('Use a YouTube or Vimeo link.');
  field.value = 'https://youtu.be/abcdef1';
  press('Add', block.page);
  expect(block.stored()).toMatchObject({ url: 'https://youtu.be/abcdef1' });

  const frames = () => framesOf('/embed/abcdef1');
  const [frame] = frames();
  block.drawAnew();
  block.drawAnew();
  const place = block.body()?.querySelector('.embed-anchor');
  await expect
    .poll(() => frame?.parentElement?.getBoundingClientRect().toJSON())
    .toEqual(place?.getBoundingClientRect().toJSON());
  expect(frames()).toEqual([frame]);
  block.body()?.remove();
  await expect.poll(frames).toEqual([]);
});

test('a frame is clipped where its place is scrolled out of sight', async () => {
  const block = openBlock('video', { url: 'https://vimeo.com/12345678', size: 'large' });
  Object.assign(block.page.style, { height: '300px', overflow: 'auto' });
  const cut = () => framesOf('/video/12345678')[0]?.parentElement?.style.clipPath;
  await expect.poll(cut).toMatch(/^inset\(0px 0px [1-9]/);
  block.page.scrollTo(0, 1000);
  await expect.poll(cut).toMatch(/^inset\([1-9][\d.]*px 0px 0px/);
});

test('a website keeps its origin in its frame, unless it is the origin of the application', () => {
  const sandboxOf = (url: string) => {
    openBlock('website', { url });
    return framesOf(url)[0]?.getAttribute('sandbox');
  };
  expect(sandboxOf('https://example.com/')).toContain('allow-same-origin');
  const own = sandboxOf(`${location.origin}/api/feed?url=x`);
  expect(own).toContain('allow-scripts');
  expect(own).not.toContain('allow-same-origin');
});
