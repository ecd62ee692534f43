import './tabs-settings.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { orderArrows } from '#foundation/ui/order-arrows.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { selectControl, selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import type { BlockTab } from '#plan/document/layout-types.ts';
import { swapWithNeighbour } from '#plan/document/neighbours.ts';
import { blockCatalog } from '#plan/pages/block-catalog.ts';
import { tabsOfBlock } from '#plan/pages/layout-model.ts';
import { newTabBlock, tabBlockKinds } from './tab-block-picker.ts';

/** The sides of a tabs block where its strip can be. */
export const tabSides = [
  { id: 'top', label: 'Top' },
  { id: 'bottom', label: 'Bottom' },
  { id: 'left', label: 'Left' },
  { id: 'right', label: 'Right' },
] as const;

function iconButton(title: string, face: string | Node, run: (() => void) | false): HTMLButtonElement {
  const button = makeButton('icon-btn', run || null, face);
  button.title = title;
  button.ariaLabel = title;
  button.disabled = !run;
  return button;
}

type TabsEdit = (tabs: readonly BlockTab[]) => BlockTab[];

/** Changes the tabs as they are stored now. */
function editTabs({ write }: BlockSettingsContext, edit: TabsEdit): void {
  write((stored) => {
    const tabs = edit(tabsOfBlock({ config: stored }));
    const isActiveThere = tabs.some(({ id }) => id === stored.active);
    return isActiveThere ? { tabs } : { tabs, active: tabs[0]?.id };
  });
}

/** The settings of one tab: its name, its block and its position. */
function tabLine(context: BlockSettingsContext, tab: BlockTab, at: number, count: number): HTMLElement {
  const { store, openSettingsFor } = context;
  const { id, name, block: inner } = tab;
  const change = (changes: Partial<BlockTab>) =>
    editTabs(context, (tabs) => tabs.map((each) => (each.id === id ? { ...each, ...changes } : each)));
  const move = (step: number) => editTabs(context, (tabs) => swapWithNeighbour(tabs, id, step) ?? [...tabs]);
  // At least one has to stay, also when several are removed quickly.
  const remove = () =>
    changeWithUndo(store, 'Removed the tab', () =>
      editTabs(context, (tabs) => (tabs.length > 1 ? tabs.filter((each) => each.id !== id) : [...tabs])),
    );
  const fill = (kind: string) => {
    const put = () => change({ block: kind ? newTabBlock(store, kind) : null });
    if (inner) changeWithUndo(store, 'Replaced the block', put);
    else put();
  };

  const nameField = textInput('Tab name', name);
  nameField.ariaLabel = `Name of tab ${at + 1}`;
  nameField.addEventListener('change', () => change({ name: nameField.value.trim() || name }));
  const offered = tabBlockKinds(store.data).flatMap((group) => group.kinds);
  // The menu includes the kind of the current block, even if it is no longer offered.
  const kinds = !inner || offered.includes(inner.kind) ? offered : [inner.kind, ...offered];
  const kindSelect = selectControl(
    `Block of tab ${at + 1}`,
    inner?.kind ?? '',
    [
      { id: '', label: 'Pick a block…' },
      ...kinds.map((kind) => ({ id: kind, label: blockCatalog.get(kind)?.label ?? kind })),
    ],
    fill,
  );
  return makeDiv(
    'tab-line',
    nameField,
    kindSelect,
    makeDiv(
      'tab-line-acts',
      orderArrows(name, at, count, move),
      inner && iconButton('Block Settings', buildIcon(iconPaths.gear, 14), () => openSettingsFor(inner.id)),
      count > 1 && removeButton('Remove this tab', remove, { title: 'Remove this tab' }),
    ),
  );
}

/** The settings of a tabs block: its tabs, and the side where the strip is. */
export function tabsSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const tabs = tabsOfBlock(block);
  const add = () =>
    editTabs(context, (stored) => [
      ...stored,
      { id: store.id('t'), name: `Tab ${stored.length + 1}`, block: null },
    ]);
  const side = tabSides.find(({ id }) => id === block.config.side)?.id ?? 'top';
  return {
    content: [
      settingsRow(
        'Tabs',
        buildElement(
          'div',
          { class: 'tab-lines' },
          tabs.map((tab, at) => tabLine(context, tab, at, tabs.length)),
          makeButton('mini-btn', add, '+ Add tab'),
        ),
        { wide: true },
      ),
      selectRow('Tabs on', side, tabSides, (id) => write({ side: id })),
    ],
  };
}
