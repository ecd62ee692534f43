import { invalid } from './refusals.ts';

/** The part of the items that a request asks for, with the token for the next part. */
export function pageOf<Item>(
  items: readonly Item[],
  query: URLSearchParams,
  { usual, most }: { usual: number; most: number },
): { items: Item[]; nextPageToken?: string } {
  const from = readToken(query.get('pageToken'));
  const size = Number(query.get('maxResults') ?? usual);
  if (!(size > 0)) throw invalid('Invalid value for maxResults');
  const end = from + Math.min(Math.trunc(size), most);
  return { items: items.slice(from, end), ...(end < items.length && { nextPageToken: tokenOf(end) }) };
}

// A page token must not look like the number of a page.
const tokenOf = (place: number): string => Buffer.from(`from ${place}`).toString('base64url');

function readToken(token: string | null): number {
  if (!token) return 0;
  const place = /^from (\d+)$/.exec(Buffer.from(token, 'base64url').toString())?.[1];
  if (!place) throw invalid('Invalid page token');
  return Number(place);
}
