import type { Child } from '#foundation/ui/element.ts';
import { emptyPlace, late } from '#foundation/ui/late.ts';
import type { Block, BlockConfig, Dashboard } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Changes settings of a block; settings that are not named stay. A function is given the settings as they are stored by
 * now, which may be newer than those the block was drawn from.
 */
export type ConfigWriter = (patch: BlockConfig | ((stored: BlockConfig) => BlockConfig)) => void;

/** What can be done with a block on a page beyond seeing it; a preview goes without. */
export interface BlockActions {
  openSettings?: (() => void) | undefined;
  /** Opens them at what the block shows. */
  openFilters?: (() => void) | undefined;
  /** One step to undo. */
  saveConfig?: ConfigWriter | undefined;
  /** The same for what the block only remembers while it is used: no step to undo. */
  keepConfig?: ConfigWriter | undefined;
}

/** Where a block is drawn. */
export interface BlockPlace {
  readonly store: PlanStore;
  /** The page that it stands on. */
  readonly host: ViewHost | undefined;
}

/** What the body of a block is drawn from. */
export interface BlockContext extends BlockPlace, BlockActions {
  /** The block; its own lens (`config.lens`) is narrowed to what the page is about already. */
  readonly block: Block;
  /** What the page is about, for blocks that keep no lens of their own. */
  readonly pageLens: TaskLens | undefined;
  /** Draws the body of a block that lies inside this one. */
  drawInner(block: Block): HTMLElement | undefined;
}

/** What the rows of a block's settings are built from. */
export interface BlockSettingsContext {
  readonly store: PlanStore;
  readonly layout: Dashboard;
  readonly block: Block;
  readonly host: ViewHost | undefined;
  write: ConfigWriter;
  /** For what the window shows already: it stays as it is, so that the person can go on typing. */
  saveConfig: ConfigWriter;
  /** The same for a text half written: no step to undo. */
  keepConfig: ConfigWriter;
  /** Opens the settings of another block of the layout, as those inside tabs are. */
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

/** A kind of block as pages draw it; what it is called and starts with is in the catalog. */
export interface BlockKind {
  /** The body. Nothing: the block is not there at all, whereas an empty body leaves its heading and its place. */
  draw(context: BlockContext): HTMLElement | undefined;
  /** What the block is called while the person has given it no name; absent: as in the catalog. */
  title?(block: Block, place: BlockPlace): string;
  /** Makes the title of the block a way to what it shows: to an address, or by what it opens. */
  titleLink?(block: Block, place: BlockPlace): { href?: string; open?: () => void } | undefined;
  /** It stands on the page without a head of its own. */
  isBare?: boolean;
  /** It stands on the page without a card around it, unless its settings ask for one. */
  isPlain?: boolean;
  /** It holds the cards of items, whose look its settings choose. */
  holdsCards?: boolean;
  /** On the page of a goal, project or list it shows what belongs there. */
  followsBoard?: boolean;
  /** Whether a block shows nothing yet because something has to be chosen for it first. */
  needsSetup?(block: Block): boolean;
  /** False: pages that hold one show it, but no new ones are made. */
  isOffered?: boolean;
  /** The lists that it shows side by side, found in its drawn frame: a phone shows one of them at a time. */
  partsOf?(frame: HTMLElement): BlockPart[];
  settings?(context: BlockSettingsContext): BlockSettingsRows;
}

/** What there is to a kind that the first page does without. */
export type LateBlockKind = Pick<BlockKind, 'draw' | 'needsSetup' | 'settings'>;

/** A kind whose code comes later. Until it is there, its blocks keep their place; `leastHeight` is what they take at least. */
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

/** Registers kinds of blocks. One without an entry is neither drawn nor offered. */
export function registerBlockKinds(added: Readonly<Record<string, BlockKind>>): void {
  for (const [kind, entry] of Object.entries(added)) kinds.set(kind, entry);
}

/** How a kind of block is drawn and set up, when there is one. */
export function blockKind(kind: string): BlockKind | undefined {
  return kinds.get(kind);
}

/** Whether new blocks of a kind can be made. */
export function isBlockOffered(kind: string): boolean {
  const entry = kinds.get(kind);
  return entry !== undefined && entry.isOffered !== false;
}
