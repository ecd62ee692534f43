/*
 * Checks the tables behind the pages through the functions that read them: default layouts, the
 * block catalog with its groups and recommended kinds, and the shapes of Item Boxes. The layout
 * tests make real layouts with `build` and compare their rows, or the flat list of their blocks.
 */
import { expect, test } from 'vitest';
import { defaultFeedSpec, type FeedSpec, repairFeedSpec } from '#plan/feeds/feed-spec.ts';
import { blockCatalog, blockGroups, recommendedKindsFor } from './block-catalog.ts';
import { buildDefaultLayout, defaultLayouts } from './default-layouts.ts';
import { dividerWord, itemBoxShapeOf } from './item-box-shapes.ts';
import { allLayoutBlocks } from './layout-model.ts';

/**
 * The counter runs on through the whole file, so no two builds get the same made id; an id found
 * in two layouts must come from a default.
 */
let made = 0;
const makeId = (prefix: string) => `${prefix}-${++made}`;
const build = (key: string) => buildDefaultLayout(makeId, key, 'Default Preset');
/**
 * Gives one string per column with its kinds joined by spaces, so an empty column, as in
 * `emptyRow`, shows up as ''.
 */
const kindsOf = (key: string) =>
  build(key).rows.map(({ columns }) => columns.map(({ blocks }) => blocks.map(({ kind }) => kind).join(' ')));

test('a page without a default is drawn whole in one block', () => {
  for (const key of ['projects', 'constructor']) {
    const { rows, ...layout } = build(key);
    expect(layout).toMatchObject({ name: 'Default Preset', target: key, order: 0 });
    expect(rows).toMatchObject([
      {
        height: 0,
        columns: [{ span: 1, blocks: [{ kind: 'view', title: '', config: { view: key, height: 0 } }] }],
      },
    ]);
  }
});

test('a title row goes first unless the default has its own or wants none', () => {
  expect(kindsOf('dashboard')).toEqual([['header'], ['capacity', 'habits'], ['tasks', 'goals'], ['tasks']]);
  expect(kindsOf('goal:g-1')).toEqual([['header'], [''], ['items'], ['']]);
  expect(kindsOf('today')).toEqual([['assigned'], ['coach', 'notepad', 'tabs'], ['agenda', 'feed'], ['']]);
  expect(build('goal:g-1')).toMatchObject({ target: 'goal:g-1', rows: [{ part: 'title' }, {}, {}, {}] });
});

test('layouts built from one default share nothing but the ids inside tabs', () => {
  const [one, other] = [build('today'), build('today')];
  const feed = allLayoutBlocks(one).find(({ kind }) => kind === 'feed')?.config.feed;
  // `Object.assign` returns the feed itself, so both the object and its `kinds` array are changed
  // in place. Without the `structuredClone` in `buildBlock`, this would reach the default and the
  // other layouts built from it.
  Object.assign(feed as FeedSpec, { group: 'changed' }).kinds.push('note');
  // The quotes around note keep the kind `notepad`, which this page has, from matching.
  expect(JSON.stringify([other, build('today')])).not.toMatch(/changed|"note"/);
  const others = new Set(allLayoutBlocks(other).map(({ id }) => id));
  const shared = allLayoutBlocks(one).filter(({ id }) => others.has(id));
  expect(shared.map(({ id }) => id)).toEqual(['today-tab-start', 'today-tab-play', 'today-tab-more']);
});

test('every default and preset is made of known kinds, and its Feed Boxes need no repair', () => {
  const built = [...defaultLayouts.keys()].flatMap((key) => allLayoutBlocks(build(key)));
  expect(built.filter(({ kind }) => !blockCatalog.has(kind))).toEqual([]);
  // Each kind is tried with its starting config alone, and once more for each preset laid over it.
  const started = [...blockCatalog].flatMap(([kind, { config, presets = [] }]) =>
    [{}, ...presets.map((preset) => preset.config)].map((preset) => ({
      kind,
      config: { ...config, ...preset },
    })),
  );
  const feeds = [...built, ...started].filter(({ kind }) => kind === 'feed');
  // Without this, a filter that finds no feeds would leave `repairs` empty and the test would
  // still pass.
  expect(feeds.length).toBeGreaterThan(10);
  const repairs = feeds.flatMap(
    ({ config }) => repairFeedSpec({ ...defaultFeedSpec(), ...(config.feed as Partial<FeedSpec>) }).changed,
  );
  expect(repairs).toEqual([]);
});

test('every kind but the whole page is in a group of the palette', () => {
  const groups: string[] = blockGroups.map(({ id }) => id);
  expect([...blockCatalog].filter(([, { group }]) => !groups.includes(group)).map(([kind]) => kind)).toEqual([
    'view',
  ]);
});

test('pages without kinds of their own recommend those of a view', () => {
  expect(recommendedKindsFor('week')).toEqual(['feed', 'quadrant']);
  expect(recommendedKindsFor('goal:g-1')).toEqual(recommendedKindsFor('dashboard'));
  expect(recommendedKindsFor(null)).toEqual(recommendedKindsFor('dashboard'));
});

test('the shape of an Item Box is read from new and old settings', () => {
  const shapes = [
    { shape: 'list' },
    { shape: 'swimlanes' },
    { axis: 'row' },
    { shape: 'round', axis: 'row' },
    {},
  ];
  // Both `swimlanes` and empty settings read as kanban, while `axis: 'row'` gives a strip, even
  // next to `round`.
  expect(shapes.map((config) => itemBoxShapeOf(config).id)).toEqual([
    'list',
    'kanban',
    'strip',
    'strip',
    'kanban',
  ]);
  const kanban = itemBoxShapeOf({});
  expect([
    dividerWord(kanban),
    dividerWord(kanban, 'band'),
    dividerWord(itemBoxShapeOf({ axis: 'row' })),
  ]).toEqual(['Column', 'Divider', 'Divider']);
});
