import { type IdMaker, stableId } from '#plan/document/ids.ts';
import type { Block, BlockConfig, Dashboard, RowPart } from '#plan/document/layout-types.ts';
import { allOf } from '#plan/feeds/ready-feeds.ts';
import { layoutKeyKind } from './layout-keys.ts';

/** A block of a default layout. */
export interface BlockTemplate {
  kind: string;
  config: BlockConfig;
  title?: string;
  phoneName?: string;
}

/** A row of a default layout; its height is Auto and its columns are equally wide unless it says otherwise. */
export interface DefaultRow {
  part?: RowPart;
  height?: number;
  columns: readonly { span?: number; blocks: readonly BlockTemplate[] }[];
}

/** What a page looks like until the person arranges it. */
export interface DefaultLayout {
  rows: readonly DefaultRow[];
  /** The page goes without a row for its title. */
  noTitleRow?: true;
}

const column = (...blocks: BlockTemplate[]) => ({ blocks });
const wideColumn = (span: number, ...blocks: BlockTemplate[]) => ({ span, blocks });
const emptyRow = (part: RowPart): DefaultRow => ({ part, columns: [column()] });

const titleRow = (view: string): DefaultRow => ({
  part: 'title',
  columns: [column({ kind: 'header', config: { view, showBlurb: true } })],
});

const schedule: BlockTemplate = {
  kind: 'agenda',
  config: {
    range: 'view',
    shape: 'grid',
    sources: null,
    withTasks: true,
    limit: 8,
    startHour: 6,
    endHour: 22,
    weekends: true,
  },
};

const tabsHelpText =
  'To change these tabs, press Arrange this page at the top right, then this box’s Block Settings. Rename a tab, pick the block it shows, move it up with ↑, add one with + Add tab, or remove one with ×.';

const todayTabs: BlockTemplate = {
  kind: 'tabs',
  config: {
    side: 'top',
    active: 't1',
    showName: false,
    tabs: [
      {
        id: 't1',
        name: 'Get started',
        block: {
          id: 'today-tab-start',
          kind: 'image',
          title: '',
          config: { url: '/start/getting-started-video.svg', fit: 'cover', height: -1, showName: false },
        },
      },
      {
        id: 't2',
        name: 'Fun',
        block: {
          id: 'today-tab-play',
          kind: 'skyline',
          title: '',
          config: { theme: 'auto', by: 'board', period: 'week' },
        },
      },
      {
        id: 't3',
        name: 'More',
        block: { id: 'today-tab-more', kind: 'text', title: '', config: { body: tabsHelpText } },
      },
    ],
  },
};

const today: DefaultLayout = {
  noTitleRow: true,
  rows: [
    {
      part: 'header',
      columns: [column({ kind: 'assigned', config: { when: 'today', limit: 5 }, title: 'Assigned to me' })],
    },
    {
      part: 'body',
      height: 300,
      columns: [
        column({ kind: 'coach', config: {}, phoneName: 'Assistant' }),
        column({
          kind: 'notepad',
          config: { notepadId: 'np-default', pageId: 'pg-today-notes' },
          title: 'Quick note',
        }),
        column(todayTabs),
      ],
    },
    {
      part: 'body',
      columns: [
        column(schedule),
        wideColumn(2, {
          kind: 'feed',
          title: 'Tasks',
          config: {
            card: false,
            showName: false,
            feed: {
              kinds: ['task', 'habit'],
              rules: allOf({ id: 'c1', field: 'day', op: 'within', value: 'view' }),
              group: 'type',
              sort: 'starred',
              limit: 0,
            },
          },
        }),
      ],
    },
    emptyRow('footer'),
  ],
};

const week: DefaultLayout = {
  noTitleRow: true,
  rows: [
    {
      part: 'body',
      columns: [
        column({ kind: 'notepad', config: { notepadId: 'np-default', pageId: 'pg-week-notes' } }),
        column({
          kind: 'feed',
          title: 'Overdue',
          config: {
            feed: {
              kinds: ['task'],
              rules: allOf({ id: 'c1', field: 'day', op: 'within', value: 'past' }),
              group: 'none',
              sort: 'day',
              limit: 0,
            },
          },
        }),
      ],
    },
    {
      part: 'body',
      columns: [
        wideColumn(3, schedule),
        column({
          kind: 'feed',
          title: 'Due this week',
          config: {
            card: false,
            feed: {
              kinds: ['task'],
              rules: allOf(
                { id: 'c1', field: 'day', op: 'within', value: 'view' },
                { id: 'c2', field: 'day', op: 'after', value: 'past' },
              ),
              group: 'none',
              sort: 'day',
              limit: 0,
            },
          },
        }),
      ],
    },
    emptyRow('footer'),
  ],
};

const vision: DefaultLayout = {
  noTitleRow: true,
  rows: [
    emptyRow('header'),
    {
      part: 'body',
      columns: [
        column({
          kind: 'feed',
          config: {
            card: false,
            feed: {
              kinds: ['vision'],
              rules: allOf(),
              all: true,
              group: 'visionStage',
              sort: 'pillar',
              shape: 'gallery',
              limit: 0,
            },
          },
        }),
      ],
    },
    emptyRow('footer'),
  ],
};

/** A page with every item of a kind. */
function allItemsLayout(kind: 'task' | 'note' | 'habit', sort: string, shape?: string): DefaultLayout {
  const feed = {
    kinds: [kind],
    rules: allOf(),
    all: true,
    group: 'board',
    sort,
    limit: 0,
    ...(shape && { shape }),
  };
  return {
    noTitleRow: true,
    rows: [{ part: 'body', columns: [column({ kind: 'feed', config: { feed } })] }],
  };
}

const itemRows = (config: BlockConfig): readonly DefaultRow[] => [
  emptyRow('header'),
  { part: 'body', columns: [column({ kind: 'items', config: { slot: 'main', ...config } })] },
  emptyRow('footer'),
];
const boardRows = itemRows({ shape: 'kanban' });

const ownView: DefaultLayout = {
  rows: [
    { columns: [column({ kind: 'capacity', config: {} }), column({ kind: 'habits', config: {} })] },
    {
      columns: [
        wideColumn(2, { kind: 'tasks', config: { scope: 'today', limit: 8, pillarId: null } }),
        column({ kind: 'goals', config: { limit: 6 } }),
      ],
    },
    { columns: [column({ kind: 'tasks', config: { scope: 'stalled', limit: 6, pillarId: null } })] },
  ],
};

/** The default layouts, by the kind of page. A page without one is drawn as a single block. */
export const defaultLayouts: ReadonlyMap<string, DefaultLayout> = new Map([
  ['dashboard', ownView],
  ['today', today],
  ['vision', vision],
  ['week', week],
  ['tasks', allItemsLayout('task', 'day')],
  ['notes', allItemsLayout('note', 'added', 'wall')],
  ['habits', allItemsLayout('habit', 'title')],
  ['goal', { rows: [titleRow('goal'), ...boardRows] }],
  ['project', { rows: [titleRow('project'), ...boardRows] }],
  // Until somebody chooses a shape for a list, its columns decide.
  ['list', { rows: itemRows({}), noTitleRow: true }],
]);

/** Whether the page of a layout key has a default layout of blocks. */
export function hasDefaultLayout(key: string): boolean {
  return defaultLayouts.has(layoutKeyKind(key));
}

function hasHeaderBlock(layout: DefaultLayout): boolean {
  return layout.rows.some((row) =>
    row.columns.some(({ blocks }) => blocks.some(({ kind }) => kind === 'header')),
  );
}

function defaultRowsOf(kind: string): readonly DefaultRow[] {
  const layout = defaultLayouts.get(kind);
  if (!layout) return [{ columns: [column({ kind: 'view', config: { view: kind, height: 0 } })] }];
  return layout.noTitleRow || hasHeaderBlock(layout) ? layout.rows : [titleRow(kind), ...layout.rows];
}

function buildBlock(makeId: IdMaker, { kind, title = '', phoneName, config }: BlockTemplate): Block {
  return {
    id: makeId('bl'),
    kind,
    title,
    ...(phoneName && { phoneName }),
    config: structuredClone(config),
  };
}

/**
 * A new layout for a key, made from the default of its page. It shares nothing with the default or with another
 * layout; only blocks inside tabs keep the ids that the default gives them.
 */
export function buildDefaultLayout(makeId: IdMaker, key: string, name: string): Dashboard {
  const rows = defaultRowsOf(layoutKeyKind(key)).map(({ part, height = 0, columns }) => ({
    id: makeId('dr'),
    ...(part && { part }),
    height,
    columns: columns.map(({ span = 1, blocks }) => ({
      id: makeId('dc'),
      span,
      blocks: blocks.map((block) => buildBlock(makeId, block)),
    })),
  }));
  return { id: makeId('db'), name, target: key, order: 0, rows };
}

/**
 * Makes the ids for the default layout of a page. They are the same on every device: otherwise, two devices that begin
 * to arrange the page before they have synced would each have a layout of their own, and the page could show only one.
 */
export function defaultLayoutIds(key: string): IdMaker {
  let made = 0;
  return (prefix) => stableId(prefix, `${key} ${++made}`);
}
