import type { ScreenKind } from '#foundation/basic-types.ts';
import { RememberedSet, remembered } from '#foundation/reads.ts';
import { forcedScreen, forceScreen } from '#foundation/ui/screen-mode.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import type { Block, BlockConfig, Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import { onLeavePage } from '#shell/cells.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { BlockPlace } from './block-kinds.ts';

/** What pages of blocks remember from one drawing to the next; it ends with the page. */
export interface PageState {
  /** The layout that is being arranged. */
  arrangingLayoutId: string | undefined;
  /** The layout as it was when arranging began, for going back to it. */
  arrangeSnapshot: { store: PlanStore; layout: Dashboard } | undefined;
  /** Rows and blocks that the person opened although they are kept collapsed. */
  readonly opened: RememberedSet<string>;
}

/** The one state of them. */
export const pageState: PageState = remembered<PageState>({
  arrangingLayoutId: undefined,
  arrangeSnapshot: undefined,
  opened: new RememberedSet(),
});

/** Ends arranging; what was changed so far stays. */
export function stopArranging(): void {
  pageState.arrangingLayoutId = undefined;
  pageState.arrangeSnapshot = undefined;
}

onLeavePage(() => {
  closeSideWindow();
  stopArranging();
});

let isPreview = false;

/** Whether what is being drawn is a preview, beside or in place of the page itself. */
export function isDrawingPreview(): boolean {
  return isPreview;
}

/** Whether a page is being arranged; what is drawn as a preview never is. */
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

/** Draws something as a page shows it, even while one is being arranged; for another screen if wanted. */
export function drawPreview<T>(draw: () => T, screen: ScreenKind | undefined = forcedScreen()): T {
  return drawAs(true, screen, draw);
}

/**
 * Makes of what draws a part of a page what does so later, too, as it is drawn now: in a preview or not, and for the same
 * screen.
 */
export function drawnAsNow<Given extends unknown[], T>(draw: (...given: Given) => T): (...given: Given) => T {
  const [wasPreview, screen] = [isPreview, forcedScreen()];
  return (...given) => drawAs(wasPreview, screen, () => draw(...given));
}

/** What the editor of a layout needs from the page that it arranges. */
export interface ArrangeHooks {
  /** The choices for the page as a whole. */
  top: HTMLElement | undefined;
  /** The button that offers blocks; the kind picked there is handed over with what it starts with. */
  addButton(onPick: (kind: string, config: BlockConfig) => void): HTMLElement | undefined;
  /** The body of a block, as the page shows it. */
  drawBlock(block: Block): HTMLElement | undefined;
  openSettings(blockId: string): void;
  openRow(rowId: string, columnId?: string): void;
  /** The page as a phone shows it. */
  drawPhone(): HTMLElement;
  /** Whether rows with several columns become tabs on a phone. */
  rowsAsTabs: boolean;
  setRowsAsTabs(on: boolean): void;
}

/**
 * Screens that a page opens or is drawn with, and that themselves draw pages. Their files register them, so that
 * neither side imports the other; a page does without those that there are not.
 */
export interface PageTools {
  renderArrangeEditor(store: PlanStore, layout: Dashboard, hooks: ArrangeHooks): HTMLElement;
  renderArrangeTopControls(store: PlanStore, layout: Dashboard): HTMLElement;
  openRowSettings(store: PlanStore, layoutId: string, rowId: string, columnId: string | undefined): void;
  /** Lets the widths of a row's columns, and its height, be dragged. */
  attachResizeHandles(grid: HTMLElement, page: BlockPlace & { layout: Dashboard }, row: DashboardRow): void;
  /** The button that offers kinds of blocks, and hands over the one that was picked. */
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

/** The tools there are. */
export const pageTools: Partial<PageTools> = {};

/** Registers tools of pages. */
export function registerPageTools(added: Partial<PageTools>): void {
  Object.assign(pageTools, added);
}
