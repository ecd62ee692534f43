import { readReferences } from '#foundation/character-references.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import { cutText, foldSpaces } from '#foundation/text.ts';
import type { NewsItem } from '#plan/media/news.ts';
import { askOutside } from './ask-outside.ts';

type FeedHeaders = Record<string, string>;

let feedHeaders = (): FeedHeaders | Promise<FeedHeaders> => ({});

/** Sets the function that gives the request headers by which the application's own server recognises the person. */
export function setFeedHeaders(give: typeof feedHeaders): void {
  feedHeaders = give;
}

const unreadable = 'That feed could not be read.';
const notHere = 'News needs the live site — it is not available here.';
const longestSummary = 400;

// Other tags in a headline may be what the story is about.
const formats = /<\/?(?:b|em|i|strong|su[bp])>/gi;

const textOf = (element: Element | null | undefined) => element?.textContent?.trim() ?? '';

/** The beginning of a summary. Only as much is read as it can take, since some feeds contain whole articles. */
function shorten(text: string): string {
  const start = cutText(text.trimStart(), 50 * longestSummary);
  return cutText(foldSpaces(readReferences(start)), longestSummary);
}

/** The link to the story itself. In some feeds, links to its comments or files come first. */
function storyLink(item: Element): string {
  const links = [...item.querySelectorAll('link')];
  const link = links.find((each) => (each.getAttribute('rel') ?? 'alternate') === 'alternate') ?? links[0];
  return (link?.getAttribute('href') ?? textOf(link)).trim();
}

/** Reads the headlines of an RSS or Atom feed. Throws if the text is neither. */
export function parseFeed(text: string): NewsItem[] {
  const feed = new DOMParser().parseFromString(text.trim(), 'text/xml');
  if (feed.querySelector('parsererror') || !feed.querySelector('channel, feed')) throw new Error(unreadable);
  const source = readReferences(textOf(feed.querySelector('channel > title, feed > title')));
  const items = [...feed.querySelectorAll('item, entry')];
  // The text of an item inside another one would be read again with each of the outer ones.
  const stories = items.filter((item) => !item.parentElement?.closest('item, entry'));
  return stories.flatMap((item) => {
    // Many feeds escape these texts twice.
    const title = readReferences(textOf(item.querySelector('title')))
      .replace(formats, '')
      .trim();
    const link = storyLink(item);
    if (!title || !safeLink(link)) return [];
    const markup = textOf(item.querySelector('description, summary, content'));
    return {
      title,
      link,
      at: Date.parse(textOf(item.querySelector('pubDate, published, updated, date'))) || 0,
      source,
      summary: shorten(markup.replace(/<[^<>]*>/g, ' ')),
    };
  });
}

/** Reads a feed through the application's own server, because browsers block direct requests to other sites. */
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
