import { readReferences } from '#foundation/character-references.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import { cutText, foldSpaces } from '#foundation/text.ts';
import type { NewsItem } from '#plan/media/news.ts';
import { askOutside } from './ask-outside.ts';

type FeedHeaders = Record<string, string>;

let feedHeaders = (): FeedHeaders | Promise<FeedHeaders> => ({});

/** Sets what tells the application's own server who asks it for a feed. */
export function setFeedHeaders(give: typeof feedHeaders): void {
  feedHeaders = give;
}

const unreadable = 'That feed could not be read.';
const notHere = 'News needs the live site — it is not available here.';
const longestSummary = 400;

const textOf = (element: Element | null | undefined) => element?.textContent?.trim() ?? '';

/** The link to the story itself; feeds may put those to its comments and files before it. */
function storyLink(item: Element): string {
  const links = [...item.querySelectorAll('link')];
  const link = links.find((each) => (each.getAttribute('rel') ?? 'alternate') === 'alternate') ?? links[0];
  return (link?.getAttribute('href') ?? textOf(link)).trim();
}

/** Reads the headlines of a feed, RSS or Atom; fails when the text is neither. */
export function parseFeed(text: string): NewsItem[] {
  const feed = new DOMParser().parseFromString(text.trim(), 'text/xml');
  if (feed.querySelector('parsererror') || !feed.querySelector('channel, feed')) throw new Error(unreadable);
  const source = readReferences(textOf(feed.querySelector('channel > title, feed > title')));
  return [...feed.querySelectorAll('item, entry')].flatMap((item) => {
    // Many feeds write these as markup within their markup.
    const title = readReferences(textOf(item.querySelector('title')));
    const link = storyLink(item);
    if (!title || !safeLink(link)) return [];
    const markup = textOf(item.querySelector('description, summary, content'));
    return {
      title,
      link,
      at: Date.parse(textOf(item.querySelector('pubDate, published, updated, date'))) || 0,
      source,
      summary: cutText(foldSpaces(readReferences(markup.replace(/<[^<>]*>/g, ' '))), longestSummary),
    };
  });
}

/** Reads a feed through the application's own server: browsers don't let pages read those of others. */
export async function fetchFeed(address: string): Promise<NewsItem[]> {
  if (!hasServerPart('feed')) throw new Error(notHere);
  let answer: { status: number; text: string };
  try {
    const asked = apiUrl(`/api/feed?url=${encodeURIComponent(address)}`);
    const response = await askOutside(asked, await feedHeaders());
    answer = { status: response.status, text: await response.text() };
  } catch {
    throw new Error(unreadable);
  }
  if (answer.status === 404) throw new Error(notHere);
  if (answer.status < 200 || answer.status > 299) throw new Error(unreadable);
  return parseFeed(answer.text);
}
