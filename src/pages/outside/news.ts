import './news.css';
import { buildConfig } from '#foundation/build-settings.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { BlockContext, LateBlockKind } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import {
  type NewsItem,
  newsAge,
  newsFeeds,
  newsKeywords,
  newsNeedsSetup,
  newsSearches,
  newsToShow,
} from '#plan/media/news.ts';
import { newsStarterFeeds } from '#plan/media/news-sources.ts';
import { cachedFetch } from './cached-fetch.ts';
import { newsSettingsRows } from './news-settings.ts';
import { fetchFeed } from './read-feed.ts';

const maxAgeMs = 15 * 60_000;

/**
 * The address of a feed with all news that mention a keyword. It must be absolute, because the application's own server
 * requests it.
 */
function searchFeed(keyword: string): string {
  const query = `q=${encodeURIComponent(keyword)}&hl=en-US&gl=US&ceid=US:en`;
  return new URL(`${buildConfig.services.newsSearch}/rss/search?${query}`, location.href).href;
}

function starters({ saveConfig }: BlockContext): HTMLElement {
  if (!saveConfig) return quietText('No feeds yet');
  return makeDiv(
    'news-starters',
    quietText('Pick a feed to start'),
    newsStarterFeeds.map(({ label, address }) =>
      makeButton('mini-btn', () => saveConfig({ feeds: address }), label),
    ),
  );
}

function headline({ title, link, source, at }: NewsItem, showsSource: boolean): HTMLElement {
  const meta = [showsSource && source, newsAge(at, Date.now())].filter(Boolean).join(' · ');
  return buildElement(
    'a',
    { class: 'news-item', href: link, target: '_blank', rel: 'noopener noreferrer' },
    makeDiv('news-title', title),
    meta && makeDiv('news-meta', meta),
  );
}

/** The text that is shown when there are no headlines. */
function withoutNews(config: BlockConfig, isLoading: boolean, error: string | undefined): string {
  if (isLoading) return 'Loading…';
  if (error) return error;
  return newsKeywords(config).length > 0
    ? 'Nothing mentions those words in this window.'
    : 'Nothing new in this window.';
}

function renderNewsBlock(context: BlockContext): HTMLElement {
  const { block } = context;
  const { config } = block;
  if (newsNeedsSetup(block)) return starters(context);
  const addresses = [...newsFeeds(config), ...newsSearches(config).map(searchFeed)];
  const feeds = addresses.map((address) =>
    cachedFetch(`feed:${address}`, maxAgeMs, () => fetchFeed(address)),
  );
  const items = newsToShow(
    config,
    feeds.flatMap(({ data }) => data ?? []),
    Date.now(),
  );
  if (items.length > 0) {
    return makeDiv(
      'news-list',
      items.map((item) => headline(item, feeds.length > 1)),
    );
  }
  const isLoading = feeds.some(({ data, isPending }) => !data && isPending);
  return quietText(withoutNews(config, isLoading, feeds.find(({ error }) => error)?.error));
}

/** Headlines from news feeds. */
export const newsBlock: LateBlockKind = {
  draw: renderNewsBlock,
  needsSetup: newsNeedsSetup,
  settings: newsSettingsRows,
};
