import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { Signal } from '#foundation/signals.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { tabStrip } from '#foundation/ui/tab-strip.ts';
import { type BlockPart, blockKind } from '#pages/block-kinds.ts';
import type { Block, DashboardColumn, DashboardRow } from '#plan/document/layout-types.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { blockTitle, kindLabel } from './block-title.ts';
import { renderLayoutColumn, shownBlocks } from './column.ts';
import type { DrawnPage } from './drawn-page.ts';

const picksKey = 'orvane.rowPick';

// The tab that was last chosen in each row, by "<layout>:<row>". It is read from storage only once, because the person
// may choose other tabs in another browser tab.
let picks: Signal<Readonly<Record<string, string>>> | undefined;

function rowPicks(): Signal<Readonly<Record<string, string>>> {
  picks ??= new Signal({ ...readStoredJson<Record<string, string>>(picksKey) });
  return picks;
}

/**
 * The block that had the focus when the device was turned and columns became tabs. Its tab is open, until the person
 * chooses another one or leaves the page: somebody who writes there wants to go on.
 */
const focusedWhenTurned = new Signal<string | undefined>(undefined);

// The window tells of its new size before the page is drawn again for it.
addEventListener('resize', () => {
  const focused =
    isPhoneWidth() && document.activeElement?.closest<HTMLElement>('.dash-grid [data-block-id]');
  if (focused) focusedWhenTurned.value = focused.dataset.blockId;
});
onLeavePage(() => {
  focusedWhenTurned.value = undefined;
});

/** The position of the tab that is open. */
function openTab(tabs: readonly RowTab[], picked: number): number {
  const blockId = focusedWhenTurned.value;
  const shows = (tab: RowTab | undefined) =>
    blockId !== undefined && tab?.column.querySelector(`[data-block-id="${CSS.escape(blockId)}"]`);
  // The lists of one column have a tab each.
  const at = shows(tabs[picked]) ? picked : tabs.findIndex(shows);
  return Math.max(0, at < 0 ? picked : at);
}

interface RowTab {
  name: string;
  column: HTMLElement;
  /** If the column shows several lists side by side, these lists, and the one that belongs to this tab. */
  parts?: readonly BlockPart[];
  part?: BlockPart;
}

// Kinds whose tabs are named after their content. For other kinds, the tab has the name of the kind.
const namedByContents: readonly string[] = ['notepad', 'board'];

function blockTabName(block: Block, page: DrawnPage): string {
  if (block.title) return block.title;
  return (namedByContents.includes(block.kind) && blockTitle(block, page)) || kindLabel(block);
}

function columnTabName(column: DashboardColumn, index: number, page: DrawnPage): string {
  const hasName = (block: Block) => block.title || block.kind !== 'header';
  const block = shownBlocks(column).find(({ kind }) => kind !== 'header') ?? column.blocks.find(hasName);
  return block ? block.phoneName?.trim() || blockTabName(block, page) : `Column ${index + 1}`;
}

/**
 * The lists that the only block of a column shows side by side. Empty if there are fewer than two, or if the column has
 * other blocks: each of the tabs would repeat these, and none would have their name.
 */
function partsOfColumn(column: DashboardColumn, element: HTMLElement): BlockPart[] {
  const [block, ...others] = shownBlocks(column);
  if (!block || others.length > 0) return [];
  const frame = element.querySelector<HTMLElement>(`[data-block-id="${CSS.escape(block.id)}"]`);
  const parts = (frame && blockKind(block.kind)?.partsOf?.(frame)) || [];
  return parts.length > 1 ? parts : [];
}

/** The columns of a row as tabs, which a phone shows one at a time. */
function rowTabs(page: DrawnPage, row: DashboardRow): RowTab[] {
  return row.columns.flatMap((column, index): RowTab | RowTab[] => {
    const isShown = column.blocks.length === 0 || shownBlocks(column).length > 0;
    const element = isShown && renderLayoutColumn(page, column);
    if (!element) return [];
    const name = columnTabName(column, index, page);
    const parts = partsOfColumn(column, element);
    if (parts.length === 0) return { name, column: element };
    return parts.map((part, at) => ({
      name: part.label || `${name} ${at + 1}`,
      column: element,
      parts,
      part,
    }));
  });
}

/**
 * The keys by which chosen tabs are remembered: their names, with a number added if an earlier tab has the same name.
 */
function tabKeys(tabs: readonly RowTab[]): string[] {
  const seen = new Map<string, number>();
  return tabs.map(({ name }) => {
    const count = (seen.get(name) ?? 0) + 1;
    seen.set(name, count);
    return count === 1 ? name : `${name}\t${count}`;
  });
}

/** A row on a phone: a tab for each column, and the chosen column. Undefined if the row is empty. */
export function renderRowTabs(page: DrawnPage, row: DashboardRow): HTMLElement | undefined {
  const tabs = rowTabs(page, row);
  const keys = tabKeys(tabs);
  // Not by their ids: these change when a page is stored that nobody has arranged yet.
  const rowKey = `${page.layout.target ?? page.layout.id}:${page.layout.rows.findIndex(({ id }) => id === row.id)}`;
  const at = openTab(tabs, keys.indexOf(rowPicks().value[rowKey] ?? ''));
  const chosen = tabs[at];
  if (!chosen) return undefined;
  const { column, parts, part } = chosen;
  if (part) {
    column.classList.add('is-split');
    for (const each of parts ?? []) each.element.hidden = each !== part;
  }
  const panel = makeDiv('dash-tab-panel', column);
  panel.role = 'tabpanel';
  panel.ariaLabel = chosen.name;
  if (tabs.length === 1) return panel;
  const strip = tabStrip(
    tabs.map(({ name }, index) => ({
      name,
      isOn: index === at,
      choose() {
        focusedWhenTurned.value = undefined;
        const all = { ...rowPicks().value, [rowKey]: keys[index] ?? name };
        rowPicks().value = all;
        writeStoredJson(picksKey, all);
      },
    })),
  );
  return makeDiv('dash-tabs', strip, panel);
}
