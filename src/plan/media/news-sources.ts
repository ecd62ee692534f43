/** A feed that can be picked by its name. */
export interface NewsSource {
  /**
   * The key of the feed in the table below. Starter feeds are found by this text, so a label that
   * changes must change in `starters` too.
   */
  readonly label: string;
  readonly address: string;
}

/**
 * Has no slash at the end, because each path appended to it begins with one.
 */
const bbc = 'https://feeds.bbci.co.uk';

/**
 * Groups are pairs in an array, so they are offered in the order written here. Feeds within a
 * group keep their written order too, since `Object.entries` follows insertion order for such
 * names; a name that is a whole number, such as "24", would move to the front. A name can occur
 * only once in a group, as it is an object key, but nothing here stops two groups from sharing
 * one.
 */
const table: readonly (readonly [group: string, feeds: Readonly<Record<string, string>>])[] = [
  [
    'Top stories',
    {
      'BBC News': `${bbc}/news/rss.xml`,
      'BBC World': `${bbc}/news/world/rss.xml`,
      NPR: 'https://feeds.npr.org/1001/rss.xml',
      'The New York Times': 'https://rss.nytimes.com/services/xml/rss/nyt/HomePage.xml',
      'The Guardian — World': 'https://www.theguardian.com/world/rss',
      'Al Jazeera': 'https://www.aljazeera.com/xml/rss/all.xml',
      'ABC News': 'https://abcnews.go.com/abcnews/topstories',
      'CBS News': 'https://www.cbsnews.com/latest/rss/main',
      'Google News — Top': 'https://news.google.com/rss?hl=en-US&gl=US&ceid=US:en',
    },
  ],
  [
    'Technology',
    {
      'The Verge': 'https://www.theverge.com/rss/index.xml',
      'Ars Technica': 'https://feeds.arstechnica.com/arstechnica/index',
      TechCrunch: 'https://techcrunch.com/feed/',
      Wired: 'https://www.wired.com/feed/rss',
      'MIT Technology Review': 'https://www.technologyreview.com/feed/',
      'Hacker News': 'https://hnrss.org/frontpage',
      Engadget: 'https://www.engadget.com/rss.xml',
    },
  ],
  [
    'AI',
    {
      'OpenAI News': 'https://openai.com/news/rss.xml',
      'Google AI Blog': 'https://blog.google/technology/ai/rss/',
      'MIT News — AI': 'https://news.mit.edu/rss/topic/artificial-intelligence2',
      'Hacker News — AI': 'https://hnrss.org/newest?q=AI',
    },
  ],
  [
    'Business & markets',
    {
      'CNBC — Top': 'https://search.cnbc.com/rs/search/combinedcms/view.xml?partnerId=wrss01&id=100003114',
      MarketWatch: 'https://feeds.content.dowjones.io/public/rss/mw_topstories',
      'Yahoo Finance': 'https://finance.yahoo.com/news/rssindex',
      'BBC Business': `${bbc}/news/business/rss.xml`,
    },
  ],
  [
    'Science & health',
    {
      NASA: 'https://www.nasa.gov/feed/',
      ScienceDaily: 'https://www.sciencedaily.com/rss/all.xml',
      Nature: 'https://www.nature.com/nature.rss',
      'BBC Health': `${bbc}/news/health/rss.xml`,
    },
  ],
  [
    'Sports & entertainment',
    {
      ESPN: 'https://www.espn.com/espn/rss/news',
      'BBC Sport': `${bbc}/sport/rss.xml`,
      Variety: 'https://variety.com/feed/',
    },
  ],
];

/** Well-known feeds, in the groups in which they are offered. */
export const newsSources: readonly { readonly label: string; readonly feeds: readonly NewsSource[] }[] =
  table.map(([label, feeds]) => ({
    label,
    feeds: Object.entries(feeds).map(([name, address]) => ({ label: name, address })),
  }));

/**
 * Each name must equal a label exactly: "Hacker News" does not pick up "Hacker News — AI". A name
 * without a match adds nothing and raises no error, and one found in two groups would add both
 * feeds. The result follows this order rather than that of the groups.
 */
const starters = ['BBC News', 'NPR', 'The Verge', 'Hacker News', 'NASA'];

/** The feeds that an empty block offers to begin with. */
export const newsStarterFeeds: readonly NewsSource[] = starters.flatMap((name) =>
  newsSources.flatMap(({ feeds }) => feeds.filter(({ label }) => label === name)),
);
