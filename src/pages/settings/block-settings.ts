/*
 * Opens a side window with the settings of one block, grouped into panes, next to a preview of
 * that block. Each draw looks the block up in the store and gathers the reading and writing
 * functions into one context, which the row builders here and the block's kind share. A changed
 * row writes to the store through that context or through `updateBlock`. The writers look the
 * block up again when they run, so they don't depend on the copy from the draw. Removal closes the
 * window first and then edits the page.
 */
import './block-settings.css';
import type { ScreenKind } from '#foundation/basic-types.ts';
import { latest } from '#foundation/records.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { appendChildren, type Child, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { part, storingShown } from '#foundation/ui/parts.ts';
import { configNote, configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { type BlockSettingsContext, blockKind, type ConfigWriter } from '#pages/block-kinds.ts';
import { renderBlockFrame } from '#pages/engine/block-frame.ts';
import { blockOnCard, showsBlockName, whenEmpty } from '#pages/engine/block-look.ts';
import { blockDisplayName } from '#pages/engine/block-title.ts';
import type { DrawnPage } from '#pages/engine/drawn-page.ts';
import { drawPreview } from '#pages/page-state.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { blockVisibility, visibilityChoices, withVisibility } from '#plan/pages/block-visibility.ts';
import { removeLayoutBlock } from '#plan/pages/layout-edits.ts';
import { allLayoutBlocks, findLayoutBlock, locateBlock, tabsOfBlock } from '#plan/pages/layout-model.ts';
import { isEmptyFilter } from '#plan/rules/task-filter.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * The field saves on `change`, so once when the person leaves it or presses Enter, not at each
 * keystroke.
 */
function nameRows({ store, layout, block, write }: BlockSettingsContext): HTMLElement[] {
  const field = textInput(blockDisplayName(block), block.title);
  field.ariaLabel = 'Name';
  field.addEventListener('change', () => {
    // The title is trimmed, so a name of only spaces is stored as an empty string.
    store.updateBlock(layout.id, block.id, { title: field.value.trim() });
  });
  // Read once for this draw: `flip` writes the opposite of what the switch showed, not of what is
  // stored by then.
  const showsName = showsBlockName(block);
  return [
    settingsRow('Name', field),
    switchRow({ label: 'Show name', on: showsName, flip: () => write({ showName: !showsName }) }),
  ];
}

/**
 * `visibilityRow` looks up each id from `visibilityChoices` here, so an id without an entry would
 * have no label.
 */
const visibilityLabels = { visible: 'Visible', collapsed: 'Collapsed', hidden: 'Hidden' } as const;

/**
 * The ids are stored in the block's config as they stand, so renaming one would cut off the
 * choices already saved.
 */
const emptyChoices = [
  { id: 'show', label: 'Show' },
  { id: 'shrink', label: 'Shrink to title' },
  { id: 'hide', label: 'Hide' },
] as const;

/**
 * Ties each screen to the config key of its "When empty" choice: picking "Hide" under Phone writes
 * `{ emptyPhone: 'hide' }` and doesn't mention `emptyDesktop`.
 */
const screens = [
  { screen: 'desktop', label: 'Desktop', emptyKey: 'emptyDesktop' },
  { screen: 'phone', label: 'Phone', emptyKey: 'emptyPhone' },
] as const;

/**
 * `withVisibility` makes a patch for the block itself, so this row calls `updateBlock`; `write`
 * would put the patch inside `config`.
 */
function visibilityRow({ store, layout, block }: BlockSettingsContext, screen: ScreenKind): HTMLElement {
  const choices = visibilityChoices(block, screen).map((id) => ({ id, label: visibilityLabels[id] }));
  return selectRow('Visibility', blockVisibility(block, screen), choices, (picked) => {
    store.updateBlock(layout.id, block.id, withVisibility(block, screen, picked));
  });
}

/** The settings for each kind of screen. A block inside tabs has no visibility of its own. */
function screenRows(context: BlockSettingsContext): Child {
  const { layout, block, write } = context;
  const isInColumn = locateBlock(layout, block.id) !== undefined;
  const holdsCards = blockKind(block.kind)?.holdsCards;
  // Without this, a block in a tab that holds no cards would get two headings with no rows below
  // them.
  if (!isInColumn && !holdsCards) return undefined;
  return screens.map(({ screen, label, emptyKey }) => [
    configSectionHead(label),
    isInColumn && visibilityRow(context, screen),
    holdsCards &&
      selectRow('When empty', whenEmpty(block, screen), emptyChoices, (picked) =>
        write({ [emptyKey]: picked }),
      ),
  ]);
}

function pageFilterRow({ layout, block, write }: BlockSettingsContext): HTMLElement | undefined {
  // With an empty filter on the page there is nothing to follow or ignore, so the row is left out.
  if (isEmptyFilter(layout.lens)) return undefined;
  // A block that never stored `followsPreset` follows the filter; just an explicit `false` makes
  // it ignore it.
  const follows = block.config.followsPreset !== false;
  return switchRow({
    label: 'Page filter',
    on: follows,
    onWord: 'Follows',
    offWord: 'Ignores',
    title: 'Whether the filter in the page’s Settings narrows this block.',
    flip: () => write({ followsPreset: !follows }),
  });
}

/**
 * Rows arrive as nested lists, with `undefined` or `false` for those that don't apply. Appending
 * them to a fragment flattens them. The children are then copied into an array, because `children`
 * is live and would shrink as the rows move into the window.
 */
function paneOf(id: string, label: string, ...rows: Child[]): SidePane {
  const flat = document.createDocumentFragment();
  appendChildren(flat, rows);
  return { id, label, body: [...flat.children].filter((row) => row instanceof HTMLElement) };
}

/** The panes of a block's settings. */
function blockSettingsPanes(context: BlockSettingsContext): SidePane[] {
  const { block, write } = context;
  const kind = blockKind(block.kind);
  // A kind that is unknown or has no settings gives `{}`, so its four groups are undefined and the
  // shared rows remain.
  const { content, display, filters, cards } = kind?.settings?.(context) ?? {};
  const onCard = blockOnCard(block);
  // A bare kind gets no name rows, while an unknown kind does, since `!undefined` is true. A pane
  // without rows is still returned, with an empty body.
  return [
    paneOf('box', 'Content', !kind?.isBare && nameRows(context), content),
    paneOf(
      'display',
      'Display',
      configSectionHead('Look'),
      switchRow({
        label: 'Background',
        on: onCard,
        onWord: 'Card',
        offWord: 'None',
        flip: () => write({ card: !onCard }),
      }),
      display,
      screenRows(context),
    ),
    paneOf('filters', 'Filters', pageFilterRow(context), filters),
    paneOf('cards', 'Cards', cards),
  ];
}

/** Removes a block from its page. If it was in a tab, the tab stays and is empty. */
function removeBlock(layout: Dashboard, blockId: string): void {
  // Both paths change the given layout in place, so it has to be the one that `editDashboard`
  // hands out for editing. Returning here skips the search through tabs for a block that stands in
  // a column.
  if (locateBlock(layout, blockId)) {
    removeLayoutBlock(layout, blockId);
    return;
  }
  for (const tab of allLayoutBlocks(layout).flatMap(tabsOfBlock)) {
    if (tab.block?.id === blockId) tab.block = null;
  }
}

function removePane(remove: () => void): SidePane {
  // Used twice: as the title of the button and as the text in the row.
  const note =
    'Only the block goes, with its own words, links and pictures. Tasks, notes and events stay where they are.';
  const button = confirmButton({
    label: 'Delete block',
    confirm: 'Delete it from this page',
    title: note,
    onConfirm: remove,
  });
  return {
    id: 'remove',
    label: 'Remove',
    danger: true,
    body: [
      settingsRow('Remove this block', [configNote(note), button], {
        wide: true,
      }),
    ],
  };
}

/** The block as its page shows it, even while the page is being arranged. */
function previewOf(page: DrawnPage, block: Block | undefined): HTMLElement {
  // `frame` is nullish when the block is gone or its draw gives nothing; the quiet line then takes
  // its place.
  const frame = block && drawPreview(() => renderBlockFrame(page, block));
  const preview = makeDiv('set-preview', frame ?? makeDiv('dash-quiet', 'Nothing to show right now.'));
  // The preview is only for looking at.
  preview.inert = true;
  return preview;
}

/** Opens the settings of a block, which can also be inside tabs. With `pane`, opens them at that pane. */
export function openBlockSettings(
  store: PlanStore,
  layout: Dashboard,
  blockId: string,
  host: ViewHost | undefined,
  pane?: string,
): void {
  // The id goes into a quoted selector, where a quote or backslash would break it without
  // `CSS.escape`. The width is measured here, before the side window opens.
  const drawn = document.querySelector(`.dash [data-block-id="${CSS.escape(blockId)}"]`);
  const previewWidth = drawn?.getBoundingClientRect().width;
  openSideWindow({
    key: `block:${blockId}`,
    pane,
    draw(close) {
      // Both look in the store at each call, because the `layout` passed in may be older than the
      // latest edit.
      const storedLayout = () => latest(store.data.dashboards, layout);
      const storedBlock = () => findLayoutBlock(storedLayout(), blockId);
      const block = storedBlock();
      if (!block) return undefined;
      const preview = part('preview', () =>
        previewOf({ store, layout: storedLayout(), host }, storedBlock()),
      );
      // A function gets the config stored at this moment, so an edit can build on one made since
      // the draw. A plain object is passed on as it is.
      const configOf = (patch: Parameters<ConfigWriter>[0]) =>
        typeof patch === 'function' ? patch(storedBlock()?.config ?? {}) : patch;
      const write: ConfigWriter = (patch) =>
        store.updateBlock(layout.id, blockId, { config: configOf(patch) });
      const context: BlockSettingsContext = {
        store,
        layout: storedLayout(),
        block,
        host,
        // Unlike `block`, which is fixed for this draw, this gives the config as of the call, or
        // undefined once the block is gone.
        configNow: () => storedBlock()?.config,
        write,
        saveConfig: storingShown(write),
        keepConfig: storingShown((patch) => store.keepBlockConfig(layout.id, blockId, configOf(patch))),
        openSettingsFor: (id) => openBlockSettings(store, layout, id, host),
      };
      const remove = () => {
        // Closing comes first, so the window is no longer open when its block leaves the store.
        // The toast comes last, when there is a change to undo.
        close();
        store.batch('Removed a block', () =>
          store.editDashboard(layout.id, (edited) => removeBlock(edited, blockId)),
        );
        undoToast(store, 'Deleted');
      };
      // A width of 0 or undefined spreads to nothing, so `previewWidth` is left out when the block
      // isn't drawn on the page.
      return {
        kind: 'Block',
        name: blockDisplayName(block),
        preview,
        ...(previewWidth && { previewWidth }),
        panes: [...blockSettingsPanes(context), removePane(remove)],
      };
    },
  });
  // The filters are at the end of their pane, but they are what the person wants to see.
  if (pane === 'filters') document.querySelector('.sw .rules-editor')?.scrollIntoView({ block: 'nearest' });
}
