import type { ScreenKind } from '#foundation/basic-types.ts';
import { reactive, SignalSet } from '#foundation/signals.ts';
import { forcedScreen, forceScreen } from '#foundation/ui/screen-mode.ts';
import type { Block, BlockConfig, Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { BlockPlace } from './block-kinds.ts';

/** What pages of blocks remember between redraws. It is reset when the page is left. */
export interface PageState {
  /** The id of the layout that is being arranged. */
  arrangingLayoutId: string | undefined;
  /**
   * A copy of the layout from the start of arranging, and whether phones had its rows as tabs. Discard restores both.
   */
  arrangeSnapshot: { store: PlanStore; layout: Dashboard; rowsAsTabs: boolean } | undefined;
  /** Rows and blocks that are collapsed by their settings, but that the person has opened. */
  readonly opened: SignalSet<string>;
}

/** The only instance. */
export const pageState: PageState = reactive<PageState>({
  arrangingLayoutId: undefined,
  arrangeSnapshot: undefined,
  opened: new SignalSet(),
});

/** Ends arranging. Changes made so far stay. */
export function stopArranging(): void {
  pageState.arrangingLayoutId = undefined;
  pageState.arrangeSnapshot = undefined;
}

onLeavePage(stopArranging);

let isPreview = false;

/** Whether a preview is being drawn, not the page itself. */
export function isDrawingPreview(): boolean {
  return isPreview;
}

/** Whether a page is being arranged. Always false while a preview is drawn. */
export function isArranging(): boolean {
  return pageState.arrangingLayoutId !== undefined && !isPreview;
}

/** Whether a layout is the one being arranged. */
export function isArrangingLayout({ id }: Pick<Dashboard, 'id'>): boolean {
  return isArranging() && pageState.arrangingLayoutId === id;
}

function drawAs<T>(asPreview: boolean, screen: ScreenKind | undefined, draw: () => T): T {
  const outer = { isPreview, screen: forcedScreen() };
  isPreview = asPreview;
  forceScreen(screen);
  try {
    return draw();
  } finally {
    isPreview = outer.isPreview;
    forceScreen(outer.screen);
  }
}

/** Draws something as a page shows it, even while a page is being arranged. It can also be drawn for another screen. */
export function drawPreview<T>(draw: () => T, screen: ScreenKind | undefined = forcedScreen()): T {
  return drawAs(true, screen, draw);
}

/**
 * Wraps a function that draws a part of a page and may run again later. It then draws under the same conditions as now:
 * as a preview or not, and for the same kind of screen.
 */
export function drawnAsNow<Given extends unknown[], T>(draw: (...given: Given) => T): (...given: Given) => T {
  const [wasPreview, screen] = [isPreview, forcedScreen()];
  return (...given) => drawAs(wasPreview, screen, () => draw(...given));
}

/** What the editor of a layout needs from the page that is being arranged. */
export interface ArrangeHooks {
  /** The settings for the page as a whole. */
  top: HTMLElement | undefined;
  /** The button that adds a block. `onPick` gets the chosen kind and its initial settings. */
  addButton(onPick: (kind: string, config: BlockConfig) => void): HTMLElement | undefined;
  /** The body of a block as the page shows it. */
  drawBlock(block: Block): HTMLElement | undefined;
  openSettings(blockId: string): void;
  openRow(rowId: string, columnId?: string): void;
  /** A preview of the page on a phone. */
  drawPhone(): HTMLElement;
  /** Whether rows with several columns become tabs on a phone. */
  rowsAsTabs: boolean;
  setRowsAsTabs(on: boolean): void;
}

/**
 * Screens that a page opens or contains, and that draw pages themselves. `rooms.ts` registers them, because importing
 * them directly would be a circular import.
 */
export interface PageTools {
  renderArrangeEditor(store: PlanStore, layout: Dashboard, hooks: ArrangeHooks): HTMLElement;
  renderArrangeTopControls(store: PlanStore, layout: Dashboard): HTMLElement;
  openRowSettings(store: PlanStore, layoutId: string, rowId: string, columnId: string | undefined): void;
  /** Lets the columns and the height of a row be resized by dragging. */
  attachResizeHandles(grid: HTMLElement, page: BlockPlace & { layout: Dashboard }, row: DashboardRow): void;
  /** The button that adds a block. `onPick` gets the chosen kind and its initial settings. */
  renderPaletteButton(
    store: PlanStore,
    layout: Dashboard,
    host: ViewHost | undefined,
    onPick: (kind: string, config: BlockConfig) => void,
  ): HTMLElement;
  openBlockSettings(
    store: PlanStore,
    layout: Dashboard,
    blockId: string,
    host: ViewHost | undefined,
    pane?: string,
  ): void;
}

/** The registered tools. */
export const pageTools = {} as PageTools;

export function registerPageTools(added: Partial<PageTools>): void {
  Object.assign(pageTools, added);
}
