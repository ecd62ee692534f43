import type { Child } from '#foundation/ui/element.ts';
import { emptyPlace, late } from '#foundation/ui/late.ts';
import type { Block, BlockConfig, Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { type BlockCatalogEntry, blockCatalog } from '#plan/pages/block-catalog.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Changes the given settings of a block and leaves the others. If the patch is a function, it is called with the
 * settings as they are stored now, which may be newer than those that the block was drawn from.
 */
export type ConfigWriter = (patch: BlockConfig | ((stored: BlockConfig) => BlockConfig)) => void;

/** What a person can do with a block on a page. Previews have none of these. */
export interface BlockActions {
  openSettings?: (() => void) | undefined;
  /** Opens the settings at what the block shows. */
  openFilters?: (() => void) | undefined;
  /** The settings as they are stored now, which may be newer than those that the block was drawn from. */
  configNow?: (() => BlockConfig | undefined) | undefined;
  /** Saves settings as one step to undo. */
  saveConfig?: ConfigWriter | undefined;
  /** Saves what the block remembers while it is used, without a step to undo. */
  keepConfig?: ConfigWriter | undefined;
}

/** Where a block is drawn. */
export interface BlockPlace {
  readonly store: PlanStore;
  /** The page that the block is on. */
  readonly host: ViewHost | undefined;
}

/** What the body of a block is drawn from. */
export interface BlockContext extends BlockPlace, BlockActions {
  /** The block. Its own lens (`config.lens`) is already narrowed to the subject and the filter of the page. */
  readonly block: Block;
  /** The lens of the page itself, for blocks that have no lens of their own. */
  readonly pageLens: TaskLens | undefined;
  /** Draws the body of a block that is nested in this one. */
  drawInner(block: Block): HTMLElement | undefined;
}

/** What the settings of a block are built from. */
export interface BlockSettingsContext {
  readonly store: PlanStore;
  readonly layout: Dashboard;
  readonly block: Block;
  readonly host: ViewHost | undefined;
  configNow(): BlockConfig | undefined;
  write: ConfigWriter;
  /** Saves a setting that its control already shows. The window isn't redrawn, so that the person can go on typing. */
  saveConfig: ConfigWriter;
  /** The same for unfinished text, without a step to undo. */
  keepConfig: ConfigWriter;
  /** Opens the settings of another block of the layout, such as one inside tabs. */
  openSettingsFor(blockId: string): void;
}

/** The rows that a kind of block adds to the panes of its settings. */
export interface BlockSettingsRows {
  content?: Child;
  display?: Child;
  filters?: Child;
  cards?: Child;
}

/** One of several lists that a block shows side by side. */
export interface BlockPart {
  label: string;
  element: HTMLElement;
}

/** How pages draw a kind of block. Its name and its initial settings are in the catalog. */
export interface BlockKind {
  /**
   * Draws the body. If this returns undefined, the block is left out entirely. An empty element keeps its heading and
   * place.
   */
  draw(context: BlockContext): HTMLElement | undefined;
  /** The name of a block that the person hasn't named. Without this, it is the name of the kind in the catalog. */
  title?(block: Block, place: BlockPlace): string;
  /** Makes the title of the block a link to what it shows, or a button that opens it. */
  titleLink?(block: Block, place: BlockPlace): { href?: string; open?: () => void } | undefined;
  /** The block has no heading. */
  isBare?: boolean;
  /** The block has no card around it, unless its settings ask for one. */
  isPlain?: boolean;
  /** The block shows items as cards, whose look can be set. */
  holdsCards?: boolean;
  /** On the page of a goal, project or list, the block shows only what belongs there. */
  followsBoard?: boolean;
  /** Whether a block shows nothing yet because something has to be chosen for it first. */
  needsSetup?(block: Block): boolean;
  /** Finds the lists that the block shows side by side in its drawn frame. A phone shows one of them at a time. */
  partsOf?(frame: HTMLElement): BlockPart[];
  settings?(context: BlockSettingsContext): BlockSettingsRows;
}

/** The part of a kind of block whose code can load later. */
export type LateBlockKind = Pick<BlockKind, 'draw' | 'needsSetup' | 'settings'>;

/** A kind of block whose code loads later. Until then its blocks show an empty place, at least `leastHeight` high. */
export function lateBlockKind(load: () => Promise<LateBlockKind>, leastHeight?: string): LateBlockKind {
  const loaded = late(load);
  return {
    draw(context) {
      const kind = loaded();
      return kind ? kind.draw(context) : emptyPlace(leastHeight);
    },
    needsSetup: (block) => loaded()?.needsSetup?.(block) ?? false,
    settings: (context) => loaded()?.settings?.(context) ?? {},
  };
}

const kinds = new Map<string, BlockKind>();

/** Registers kinds of blocks. Blocks of a kind that isn't registered are neither drawn nor offered. */
export function registerBlockKinds(added: Readonly<Record<string, BlockKind>>): void {
  for (const [kind, entry] of Object.entries(added)) kinds.set(kind, entry);
}

/** The entry of a kind of block, if it is registered. */
export function blockKind(kind: string): BlockKind | undefined {
  return kinds.get(kind);
}

/** The kinds of which new blocks can be made on pages, as the catalog says. */
export function offeredBlocks(plan: PlanDocument): [kind: string, entry: BlockCatalogEntry][] {
  const withTests = experimentalOn(plan);
  return [...blockCatalog].filter(
    ([kind, { onPages }]) => kinds.has(kind) && (!onPages || (onPages === 'testing' && withTests)),
  );
}
