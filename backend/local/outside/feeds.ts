import { newsSources } from '../../../src/plan/media/news-sources.ts';
import { type Answer, type Call, Refusal, type Routes } from '../exchange.ts';
import { guardedFetch } from './guarded-fetch.ts';

const largestFeed = 5 * 1024 * 1024;
const feedTimeoutMs = 10_000;
const hourMs = 3_600_000;

const stories = [
  [
    'City library opens its roof garden to readers',
    'Two hundred plants, forty chairs, and a rule: no phones.',
  ],
  ['Night trains return to four more capitals', 'Beds sell out within a day on the new lines.'],
  [
    'A small AI model learns to read old letters',
    'Archives hope to open boxes that nobody has had the time for.',
  ],
  ['Bakers find a way to keep bread fresh for a week', 'The trick is older than the fridge.'],
  ['Rain ends the driest autumn in thirty years', 'Farmers are relieved, cyclists less so.'],
  ['Museum lends out its violins to school children', 'Each comes with a lesson, and with an insurance.'],
  ['Telescope finds water around a distant star', 'It would fill the oceans many times over.'],
  ['The four-day week passes its second test', 'Teams kept their pace; their meetings did not survive.'],
  ['Volunteers count every bird on the coast', 'The result surprised even those who count each year.'],
  ['Stocks end the week where they began', 'Traders call it a good time for a holiday.'],
] as const;

const escapeXml = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

/** Headlines of the last days. Which ones they are, and when they appeared, depends on the name of the feed. */
function headlines(source: string) {
  const first = [...source].reduce((sum, sign) => sum + sign.charCodeAt(0), 0);
  return stories.map((_, at) => {
    const [title, summary] = stories[(first + at * 3) % stories.length] ?? stories[0];
    const number = stories.findIndex(([each]) => each === title) + 1;
    return {
      title: escapeXml(title),
      summary: escapeXml(summary),
      link: `https://example.com/news/${first}-${number}`,
      at: new Date(Date.now() - (at * at * 0.9 + 0.2 + (first % 7) / 10) * hourMs),
    };
  });
}

function rssFeed(source: string): string {
  const items = headlines(source).map(
    ({ title, summary, link, at }) =>
      `<item><title>${title}</title><link>${link}</link><description>&lt;p&gt;${summary}&lt;/p&gt;</description>` +
      `<pubDate>${at.toUTCString()}</pubDate></item>`,
  );
  return `<?xml version="1.0"?><rss version="2.0"><channel><title>${escapeXml(source)}</title>${items.join('')}</channel></rss>`;
}

function atomFeed(source: string): string {
  const entries = headlines(source).map(
    ({ title, summary, link, at }) =>
      `<entry><title>${title}</title><link rel="replies" href="${link}/comments"/><link href="${link}"/>` +
      `<summary>${summary}</summary><updated>${at.toISOString()}</updated></entry>`,
  );
  return `<?xml version="1.0"?><feed xmlns="http://www.w3.org/2005/Atom"><title>${escapeXml(source)}</title>${entries.join('')}</feed>`;
}

/** An answer as plain text, so that nothing others have written becomes a page of this address. */
function plainText(text: string): Answer {
  return { status: 200, headers: { 'content-type': 'text/plain; charset=utf-8' }, body: text };
}

/** Reads a feed for the page, which may not do so itself. The well-known feeds are made up here. */
async function readFeed({ query, headers }: Call): Promise<Answer> {
  const address = query.get('url') ?? '';
  const known = newsSources.flatMap(({ feeds }) => feeds).find((feed) => feed.address === address);
  if (known) return plainText(rssFeed(known.label));
  const limits = { limitBytes: largestFeed, timeoutMs: feedTimeoutMs, ownHost: headers.host };
  const { status, text } = await guardedFetch(address, limits);
  // If a 404 were passed on as it is, it would mean that feeds can't be read here at all.
  if (status !== 200) throw new Refusal(502, { error: `The feed answered with ${status}.` });
  return plainText(text);
}

/** Reading feeds, the search in all news, and two sample feeds. */
export const feedRoutes: Routes = {
  'GET /api/feed': readFeed,
  'GET /outside/newsSearch/rss/search': ({ query }) => plainText(rssFeed(`News on ${query.get('q')}`)),
  'GET /outside/feeds/rss': () => plainText(rssFeed('The Morning Post')),
  'GET /outside/feeds/atom': () => plainText(atomFeed('The Evening Post')),
};
