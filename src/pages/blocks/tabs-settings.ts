import './tabs-settings.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { blockCatalog } from '#pages/model/block-catalog.ts';
import { tabsOfBlock } from '#pages/model/layout-model.ts';
import { selectControl, selectRow } from '#pages/settings/setting-rows.ts';
import type { BlockTab } from '#store/model/layout-types.ts';
import { newTabBlock, tabBlockKinds } from './tab-block-picker.ts';

/** Where the strip of a tabs block can stand. */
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

/** One tab of the list: its name, its block, its place among the others. */
function tabLine(context: BlockSettingsContext, tabs: readonly BlockTab[], at: number): HTMLElement {
  const { store, block, write, openSettingsFor } = context;
  const tab = tabs[at];
  if (!tab) return makeDiv('');
  const { id, name, block: inner } = tab;
  const change = (changes: Partial<BlockTab>) => write({ tabs: tabs.with(at, { ...tab, ...changes }) });
  const swapWith = (other: number) => () => {
    const moved = [...tabs];
    moved.splice(other, 0, ...moved.splice(at, 1));
    write({ tabs: moved });
  };
  const remove = () => {
    const others = tabs.toSpliced(at, 1);
    write({ tabs: others, ...(block.config.active === id && { active: others[0]?.id }) });
  };

  const nameField = textInput('Tab name', name);
  nameField.ariaLabel = `Name of tab ${at + 1}`;
  nameField.addEventListener('change', () => change({ name: nameField.value.trim() || name }));
  const kinds = tabBlockKinds(store.data).flatMap((group) => group.kinds);
  const kindSelect = selectControl(
    `Block of tab ${at + 1}`,
    inner?.kind ?? '',
    [
      { id: '', label: 'Pick a block…' },
      ...kinds.map((kind) => ({ id: kind, label: blockCatalog.get(kind)?.label ?? kind })),
    ],
    (kind) => change({ block: kind ? newTabBlock(store, kind) : null }),
  );
  return makeDiv(
    'tab-line',
    nameField,
    kindSelect,
    makeDiv(
      'tab-line-acts',
      iconButton('Move up', '↑', at > 0 && swapWith(at - 1)),
      iconButton('Move down', '↓', at < tabs.length - 1 && swapWith(at + 1)),
      inner && iconButton('Block Settings', buildIcon(iconPaths.gear, 14), () => openSettingsFor(inner.id)),
      tabs.length > 1 && iconButton('Remove this tab', '×', remove),
    ),
  );
}

/** The tabs of a tabs block, and where their strip stands. */
export function tabsSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const tabs = tabsOfBlock(block);
  const add = () =>
    write({ tabs: [...tabs, { id: store.id('t'), name: `Tab ${tabs.length + 1}`, block: null }] });
  const side = tabSides.find(({ id }) => id === block.config.side)?.id ?? 'top';
  return {
    content: [
      settingsRow(
        'Tabs',
        buildElement(
          'div',
          { class: 'tab-lines' },
          tabs.map((_tab, at) => tabLine(context, tabs, at)),
          makeButton('mini-btn', add, '+ Add tab'),
        ),
        { wide: true },
      ),
      selectRow('Tabs on', side, tabSides, (id) => write({ side: id })),
    ],
  };
}
