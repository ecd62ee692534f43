import { expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { mergeFromBase } from './merge-from-base.ts';
import { mergeLayouts } from './merge-layouts.ts';

/** A page with a column for each text; a block is written "name" or "name=content". */
const page = (...columns: string[]): Dashboard[] => [
  {
    id: 'db-1',
    name: 'Cockpit',
    order: 0,
    rows: [
      {
        id: 'dr-1',
        height: 0,
        columns: columns.map((blocks, index) => ({
          id: `dc-${index}`,
          blocks: blocks
            .split(' ')
            .filter(Boolean)
            .map((text) => {
              const [id = '', label = ''] = text.split('=');
              return { id, kind: 'countdown', config: { label } };
            }),
        })),
      },
    ],
  },
];

const shown = (layouts: readonly Dashboard[]) =>
  layouts[0]?.rows.flatMap(({ columns }) =>
    columns.map(({ blocks }) =>
      blocks.map(({ id, config }) => (config.label ? `${id}=${config.label}` : id)).join(' '),
    ),
  );

test.each([
  [
    'moved here, changed there',
    ['trip ski', 'tea'],
    ['ski', 'tea trip'],
    ['trip=Oslo ski', 'tea'],
    ['ski', 'tea trip=Oslo'],
  ],
  [
    'moved to different columns',
    ['trip', '', ''],
    ['', 'trip', ''],
    ['', '', 'trip=Oslo'],
    ['', 'trip=Oslo', ''],
  ],
  [
    'moved here, its column filled there',
    ['trip', 'tea'],
    ['', 'tea trip'],
    ['trip ski', 'tea'],
    ['ski', 'tea trip'],
  ],
  [
    'deleted here, another one changed there',
    ['trip tea', ''],
    ['tea', ''],
    ['trip tea=green', ''],
    ['tea=green', ''],
  ],
])('a block that is %s is on the page once', (_, base, mine, theirs, merged) => {
  const [was, here, there] = [page(...base), page(...mine), page(...theirs)];
  expect(shown(mergeLayouts(was, here, there))).toEqual(merged);
});

test('a block that older plans have twice stays in both places, with what was changed in each', () => {
  const [was, here, there] = [
    page('trip=Oslo', 'trip'),
    page('trip=Oslo tea', 'trip'),
    page('trip=Oslo', 'trip ski'),
  ];
  expect(shown(mergeLayouts(was, here, there))).toEqual(['trip=Oslo tea', 'trip ski']);
});

test('a page that two devices began to arrange before they synced has the changes of both', () => {
  const base = makePlan();
  const [mine, theirs] = [makeStore(), makeStore()];
  const kindsOn = (layout: Dashboard) =>
    layout.rows.flatMap(({ columns }) => columns.flatMap(({ blocks }) => blocks.map(({ kind }) => kind)));

  const usual = kindsOn(mine.editableDefault('today'));
  const { id, rows } = theirs.editableDefault('today');
  mine.addBlock(id, rows[1]?.columns[0]?.id ?? '', 'clock', -1);
  theirs.editDashboard(id, (layout) => {
    for (const column of layout.rows.flatMap(({ columns }) => columns)) {
      column.blocks = column.blocks.filter(({ kind }) => kind !== 'agenda');
    }
  });

  const { dashboards = [] } = mergeFromBase(base, mine.data, theirs.data);
  expect(dashboards).toHaveLength(1);
  expect(dashboards.flatMap(kindsOn).toSorted()).toEqual(
    [...usual.filter((kind) => kind !== 'agenda'), 'clock'].toSorted(),
  );
});

test('two devices that make a page from different blocks before they have synced keep all of them', () => {
  const listPage = (blocks: string): Dashboard[] =>
    page(blocks).map((layout) => ({ ...layout, target: 'list', isDefault: true }));
  const [mine, theirs] = ['trip=Oslo', 'ski=Lech'].map((blocks) => {
    const store = makeStore({ dashboards: listPage(blocks) });
    store.editableDefault('list:l-1');
    return store.data.dashboards.filter(({ target }) => target === 'list:l-1');
  });
  const merged = mergeLayouts([], mine ?? [], theirs ?? []);
  const contents = merged.flatMap((layout) => shown([layout]) ?? []).map((block) => block.split('=')[1]);
  expect(contents.toSorted()).toEqual(['Lech', 'Oslo']);
});

test('what two devices write in the same block stays, also inside tabs, and its other settings are chosen', () => {
  const text = (...lines: string[]) => ({
    html: lines.map((line) => `<p>${line}</p>`).join(''),
    body: lines.join('\n'),
  });
  const blocks = (words: object, lines: string, every: string): Block[] => [
    { id: 'text', kind: 'text', config: { ...words } },
    { id: 'quotes', kind: 'quotes', config: { lines, every } },
    { id: 'box', kind: 'notebox', config: { lines: every } },
  ];
  const pageOf = (...contents: Parameters<typeof blocks>): Dashboard[] => {
    const [layout] = page('', '');
    const tabs = blocks(...contents).map((block) => ({ id: `in-${block.id}`, name: '', block }));
    layout?.rows[0]?.columns[0]?.blocks.push(...blocks(...contents));
    layout?.rows[0]?.columns[1]?.blocks.push({ id: 'tabs', kind: 'tabs', config: { tabs } });
    return layout ? [layout] : [];
  };
  // The block was stored as plain text before somebody wrote there.
  const base = pageOf({ body: 'Passport' }, 'Be kind', '0');
  const mine = pageOf(text('Passport', 'Charger'), 'Be kind\nBe brave', '20');
  const theirs = pageOf(text('Passport', 'Tickets'), 'Be kind\nBe calm', '60');
  const both = (every: string) =>
    pageOf(text('Passport', 'Charger', 'Tickets'), 'Be kind\nBe brave\nBe calm', every);
  expect(mergeLayouts(base, mine, theirs)).toEqual(both('20'));
  expect(mergeLayouts(base, theirs, mine)).toEqual(both('60'));
});
