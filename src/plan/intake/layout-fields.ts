import type {
  Block,
  BlockTab,
  Dashboard,
  DashboardColumn,
  DashboardRow,
  FrameLook,
  SavedFilter,
  Shortcut,
  ShortcutFolder,
} from '#plan/document/layout-types.ts';
import type { DayRange, RuleGroup, TaskLens } from '#plan/document/rule-types.ts';
import {
  all,
  day,
  either,
  type FieldsAtTimes,
  filledLater,
  flag,
  id,
  type Kind,
  listOf,
  number,
  oneOf,
  orNull,
  record,
  shallow,
  text,
  vital,
  words,
} from './field-kinds.ts';
import { ruleGroup } from './shared-fields.ts';

// The kinds of all fields of pages and of the navigation.

const onScreens = oneOf('both', 'desktop', 'phone');

/** A block inside a tab. It may contain tabs itself. */
const blockInside: Kind<Block> = { read: (value) => anyBlock.read(value) };

const tab = record<BlockTab>({ id, name: words, block: orNull(blockInside) }, {});

/** The settings of a block that the rules of the plan read. All others are checked by the code that draws the block. */
interface ReadConfig {
  tabs?: BlockTab[];
  feed?: { rules?: RuleGroup; cols?: { filter?: RuleGroup }[] };
}

const config = record<ReadConfig>(
  {},
  {
    tabs: listOf(tab),
    feed: record<NonNullable<ReadConfig['feed']>>(
      {},
      { rules: ruleGroup, cols: listOf(record<{ filter?: RuleGroup }>({}, { filter: ruleGroup })) },
    ),
  },
);

const anyBlock: Kind<Block> = record<Block>(
  { id, kind: vital(text), config: config as Kind<object> as Kind<Block['config']> },
  {
    ...all(words, 'title', 'phoneName'),
    ...all(onScreens, 'show', 'fold'),
    height: number,
    twin: text,
  },
);

const block: Kind<Block> = { ...anyBlock, read: (value) => anyBlock.read(shallow.read(value)) };

const frame: FieldsAtTimes<FrameLook> = { title: words, showTitle: flag, card: either(flag, text) };

const column = record<DashboardColumn>(
  { id, blocks: listOf(block) },
  { ...frame, span: number, sized: flag },
);

const row = record<DashboardRow>(
  { id, height: number, columns: filledLater(listOf(column)) },
  {
    ...frame,
    part: oneOf('title', 'header', 'body', 'footer'),
    ...all(flag, 'hidden', 'folded'),
    show: onScreens,
  },
);

const lens = record<TaskLens>(
  {},
  {
    ...all(listOf(text), 'pillars', 'goals', 'projects', 'lists', 'tags', 'statuses', 'kinds', 'contexts'),
    ...all(listOf(text), 'roles', 'quadrants', 'sizes', 'priorities', 'except'),
    due: either(record<DayRange>({}, all(orNull(day), 'from', 'to')), text),
    ...all(flag, 'shortlisted', 'repeating', 'fromCoach'),
    text: words,
  },
);

const look = record<FrameLook>({}, frame);

export const dashboard = record<Dashboard & { columns?: DashboardColumn[] }>(
  { id, name: words, order: number, rows: filledLater(listOf(row)) },
  {
    target: text,
    ...all(flag, 'isDefault', 'mobile'),
    folderId: orNull(text),
    dates: text,
    width: oneOf('fit', 'reading', 'wide'),
    height: oneOf('page', 'screen'),
    side: oneOf('do', 'plan', 'both'),
    phoneCols: oneOf('stack', 'tabs'),
    lens,
    parts: record<NonNullable<Dashboard['parts']>>({}, all(look, 'title', 'header', 'body', 'footer')),
    // The first layouts had no rows.
    columns: listOf(column),
  },
);

export const savedFilter = record<SavedFilter>(
  { id, ...all(words, 'name', 'query'), order: number, createdAt: day },
  {},
);

export const shortcut = record<Shortcut>(
  {
    id,
    targetType: vital(text),
    targetId: vital(text),
    label: orNull(words),
    ...all(orNull(text), 'icon', 'folderId'),
    order: number,
  },
  {},
);

export const shortcutFolder = record<ShortcutFolder>({ id, name: words, collapsed: flag, order: number }, {});
