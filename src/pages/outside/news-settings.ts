import { buildElement } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { configSectionHead, selectControl, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { newsFeeds, newsKeywords, newsLimit, newsWindow, newsWindows } from '#plan/media/news.ts';
import { newsSources } from '#plan/media/news-sources.ts';

const matches = [
  { id: 'all', label: 'All of the words' },
  { id: 'any', label: 'Any of the words' },
] as const;

const written = (value: unknown) => (typeof value === 'string' ? value : '');

function sourcesRow({ block, write }: BlockSettingsContext): HTMLElement {
  const field = buildElement('textarea', {
    class: 'cmp-input news-feeds',
    rows: 4,
    placeholder: 'One feed address per line',
    'aria-label': 'Sources',
    spellcheck: 'false',
    value: written(block.config.feeds),
    onChange: () => write({ feeds: field.value }),
  });
  const add = (address: string) => {
    if (address) write((config) => ({ feeds: [...new Set([...newsFeeds(config), address])].join('\n') }));
  };
  const groups = newsSources.map(({ label, feeds }) => ({
    label,
    choices: feeds.map((feed) => ({ id: feed.address, label: feed.label })),
  }));
  const adder = selectControl('Add a source', '', [{ id: '', label: 'Add a source…' }], add, groups);
  return settingsRow('Sources', [field, adder], { wide: true });
}

function keywordRows({ block, write }: BlockSettingsContext): HTMLElement[] {
  const { keywords, matchAll, searchKeywords } = block.config;
  const field = textInput('e.g. AI, stocks, Utah', written(keywords));
  field.ariaLabel = 'Keywords';
  field.addEventListener('change', () => write({ keywords: field.value }));
  const row = settingsRow('Keywords', field);
  if (newsKeywords(block.config).length === 0) return [row];
  return [
    row,
    selectRow('Match', matchAll === true ? 'all' : 'any', matches, (match) =>
      write({ matchAll: match === 'all' }),
    ),
    switchRow({
      label: 'Search all news too',
      on: searchKeywords === true,
      flip: () => write({ searchKeywords: searchKeywords !== true }),
    }),
  ];
}

/** The settings for the feeds of a news block, which headlines it shows, and how many. */
export function newsSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { block, write } = context;
  const limit = buildElement('input', {
    class: 'cmp-input set-number',
    type: 'number',
    min: 1,
    max: 50,
    value: String(newsLimit(block.config.limit)),
    'aria-label': 'Limit',
    onChange: () => write({ limit: newsLimit(limit.value === '' ? undefined : Number(limit.value)) }),
  });
  return {
    content: [
      configSectionHead('Sources'),
      sourcesRow(context),
      configSectionHead('Keywords'),
      keywordRows(context),
      configSectionHead('Layout'),
      selectRow('Show items from', newsWindow(block.config), newsWindows, (hours) =>
        write({ within: Number(hours) }),
      ),
      settingsRow('Limit', limit),
    ],
  };
}
