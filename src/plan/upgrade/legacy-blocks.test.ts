import { expect, test } from 'vitest';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { convertLegacyListBlock } from './legacy-blocks.ts';

const old = (kind: string, config: BlockConfig, fields: Partial<Block> = {}): Block => ({
  id: 'b',
  kind,
  title: '',
  config,
  ...fields,
});

test.each<[BlockConfig, string, { field: string; op: string; value?: unknown }]>([
  [{}, 'Today', { field: 'day', op: 'within', value: 'today' }],
  [{ scope: 'week' }, 'This week', { field: 'day', op: 'within', value: 'thisWeek' }],
  [{ scope: 'unscheduled' }, 'No date', { field: 'day', op: 'undated' }],
  [{ scope: 'inbox' }, '', { field: 'board', op: 'is', value: ['l-inbox'] }],
  [{ scope: 'pillar', pillarId: 'p-1' }, '', { field: 'pillar', op: 'is', value: ['p-1'] }],
])('a task block of %o becomes a Feed Box', (config, title, condition) => {
  const converted = convertLegacyListBlock(old('tasks', { ...config, limit: '8', card: false }), 'l-inbox');
  expect(converted).toMatchObject({
    id: 'b',
    kind: 'feed',
    title,
    config: { card: false, feed: { kinds: ['task'], group: 'none', sort: 'manual', limit: 8 } },
  });
  expect(converted?.config.feed).toMatchObject({ rules: { match: 'all', rules: [condition] } });
});

test('a habit block keeps its name, screens and look', () => {
  const block = old('habits', { showName: false, other: 1 }, { title: 'Mine', show: 'phone' });
  const converted = convertLegacyListBlock(block, null);
  expect(converted).toMatchObject({ id: 'b', kind: 'feed', title: 'Mine', show: 'phone' });
  expect(Object.keys(converted?.config ?? {}).sort()).toEqual(['feed', 'showName']);
  expect(converted?.config.feed).toMatchObject({ kinds: ['habit'] });
});

test('a block that no Feed Box can stand for is left alone', () => {
  const left = [
    old('tasks', { scope: 'inbox' }),
    old('tasks', { scope: 'pillar' }),
    old('tasks', { scope: 'stalled' }),
    old('tasks', { scope: 'constructor' }),
    old('goals', {}),
  ];
  expect(left.map((block) => convertLegacyListBlock(block, null))).toEqual(left.map(() => undefined));
});
