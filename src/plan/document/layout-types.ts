import type { DayKey, ScreenKind } from '#foundation/basic-types.ts';
import type { TaskLens } from './rule-types.ts';

export type ScreenChoice = 'both' | ScreenKind;

/** One block of a page; `config` belongs to its kind. */
export interface Block {
  id: string;
  kind: string;
  title?: string;
  config: BlockConfig;
  show?: ScreenChoice;
  fold?: ScreenChoice;
  phoneName?: string;
  height?: number;
  /** An id that copies of the same block in different layouts have in common. */
  twin?: string;
}

/** One tab of a tabs block, which keeps them in its `config.tabs`; its id is unique in that block. */
export interface BlockTab {
  id: string;
  name: string;
  block: Block | null;
}

/** Settings of a block; each kind reads the keys it knows and checks what it finds. */
export interface BlockConfig {
  [key: string]: unknown;
}

/** How a part of a page, a row or a column is framed. */
export interface FrameLook {
  title?: string;
  showTitle?: boolean;
  card?: string | boolean;
}

/** A column of a layout row. */
export interface DashboardColumn extends FrameLook {
  id: string;
  /** Relative width; missing, 0 or less counts as 1. */
  span?: number;
  sized?: boolean;
  blocks: Block[];
}

export type RowPart = 'title' | 'header' | 'body' | 'footer';

/** A row of a layout. */
export interface DashboardRow extends FrameLook {
  id: string;
  part?: RowPart;
  /** Whole pixels; 0 is as tall as its contents. */
  height: number;
  hidden?: boolean;
  folded?: boolean;
  show?: ScreenChoice;
  columns: DashboardColumn[];
}

/** The layout of a page or board, or one of the person's own views. */
export interface Dashboard {
  id: string;
  name: string;
  /** The page or board it lays out; absent on an own view. */
  target?: string;
  isDefault?: boolean;
  order: number;
  folderId?: string | null;
  dates?: string;
  width?: 'reading' | 'fit' | 'wide';
  height?: 'page' | 'screen';
  side?: 'do' | 'plan' | 'both';
  phoneCols?: 'stack' | 'tabs';
  lens?: TaskLens;
  parts?: Partial<Record<RowPart, FrameLook>>;
  rows: DashboardRow[];
  mobile?: boolean;
}

/** A saved search for tasks. */
export interface SavedFilter {
  id: string;
  name: string;
  query: string;
  order: number;
  createdAt: DayKey;
}

/** A link in the sidebar. */
export interface Shortcut {
  id: string;
  targetType: string;
  targetId: string;
  label: string | null;
  icon: string | null;
  folderId: string | null;
  order: number;
}

/** A folder of sidebar links. */
export interface ShortcutFolder {
  id: string;
  name: string;
  collapsed: boolean;
  order: number;
}
