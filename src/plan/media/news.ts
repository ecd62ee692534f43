import type { BlockConfig } from '#plan/document/layout-types.ts';

/** A headline. */
export interface NewsItem {
  readonly title: string;
  readonly link: string;
  /** When it was published, in milliseconds; 0 when its feed does not say. */
  readonly at: number;
  /** What its feed calls itself. */
  readonly source: string;
  /** The beginning of its text. */
  readonly summary: string;
}

const hourMs = 3_600_000;

/** How far back a block of news looks, in hours; 0 for as far as its feeds go. */
export const newsWindows = [
  { id: '6', label: 'Last 6 hours' },
  { id: '24', label: 'Last 24 hours' },
  { id: '72', label: 'Last 3 days' },
  { id: '168', label: 'Last week' },
  { id: '0', label: 'Any time' },
] as const;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** The addresses of the feeds that a block reads. */
export function newsFeeds({ feeds }: BlockConfig): string[] {
  return textOf(feeds)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => /^https?:\/\//i.test(line));
}

/** The words that its headlines have to mention. */
export function newsKeywords({ keywords }: BlockConfig): string[] {
  return textOf(keywords)
    .split(/[,\n]/)
    .map((word) => word.trim())
    .filter(Boolean);
}

/** The words that a block searches for in all news, not only in its feeds. */
export function newsSearches(config: BlockConfig): string[] {
  return config.searchKeywords === true ? newsKeywords(config) : [];
}

/** Whether a block of news has nothing to read. */
export function newsNeedsSetup({ config }: { config: BlockConfig }): boolean {
  return newsFeeds(config).length === 0 && newsSearches(config).length === 0;
}

/** How far back a block looks, as one of the offered windows. */
export function newsWindow({ within }: BlockConfig): string {
  return newsWindows.find(({ id }) => id === String(within))?.id ?? '24';
}

/** How many headlines to show, from what is stored in the settings. */
export function newsLimit(limit: unknown): number {
  const count = typeof limit === 'number' && Number.isFinite(limit) ? Math.round(limit) : 8;
  return Math.min(50, Math.max(1, count));
}

/** Whether a headline or its summary has a keyword as a word of its own, in any script. */
export function mentionsKeyword({ title, summary }: NewsItem, keyword: string): boolean {
  const word = keyword.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  return new RegExp(`(?<![\\p{L}\\p{N}])${word}(?![\\p{L}\\p{N}])`, 'iu').test(`${title} ${summary}`);
}

/** The headlines that a block shows out of all that its feeds hold, newest first. */
export function newsToShow(config: BlockConfig, items: readonly NewsItem[], now: number): NewsItem[] {
  const hours = Number(newsWindow(config));
  const keywords = newsKeywords(config);
  const links = new Set<string>();
  return items
    .filter((item) => {
      if (hours > 0 && item.at > 0 && item.at < now - hours * hourMs) return false;
      const mentions = (keyword: string) => mentionsKeyword(item, keyword);
      if (
        config.matchAll === true ? !keywords.every(mentions) : keywords.length > 0 && !keywords.some(mentions)
      ) {
        return false;
      }
      return !links.has(item.link) && links.add(item.link);
    })
    .sort((one, other) => other.at - one.at)
    .slice(0, newsLimit(config.limit));
}

/** How long ago a headline was published: 5m, 3h, 4d; nothing when that is not known. */
export function newsAge(at: number, now: number): string {
  if (at === 0) return '';
  const minutes = Math.round((now - at) / 60_000);
  if (minutes < 60) return `${Math.max(1, minutes)}m`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `${hours}h` : `${Math.round(hours / 24)}d`;
}
