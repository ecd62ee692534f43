import './block-frame.css';
import './block-scroll.ts';
import { latest } from '#foundation/records.ts';
import { computed } from '#foundation/signals.ts';
import { cutText } from '#foundation/text.ts';
import {
  appendChildren,
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
} from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { currentScreen } from '#foundation/ui/screen-mode.ts';
import { type BlockActions, blockKind, type ConfigWriter } from '#pages/block-kinds.ts';
import { renderBlock } from '#pages/draw-block.ts';
import { drawnAsNow, pageState, pageTools } from '#pages/page-state.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { findLayoutBlock, isFoldedOn, maxPhoneName } from '#plan/pages/layout-model.ts';
import { pageDateScope, withViewScope } from '#plan/pages/page-dates.ts';
import { applyNoteLookClasses, blockOnCard, showsBlockName, whenEmpty } from './block-look.ts';
import { renameInHead } from './block-rename.ts';
import { blockDisplayName, blockTitle, shownPhoneName } from './block-title.ts';
import { type DrawnPage, toggleOpened } from './drawn-page.ts';
import { editableBlockTarget } from './editable-target.ts';

// Finds items in a drawn block. The cards of a column with many items may load a moment later (`is-undrawn`), which
// counts too.
const itemSelector = '[data-task], [data-habit], [data-note], [data-feed-item], .is-undrawn';

/** Opens the settings of a block. If nobody has arranged the page yet, the page is stored first. */
export function openSettingsOf(page: DrawnPage, blockId: string, pane?: string): void {
  const { store, host } = page;
  const target = editableBlockTarget(page, blockId);
  if (target.layout !== page.layout) {
    drawNow();
    // Storing the page gave the block another id. The focus moves to the gear of the stored block, so that its settings
    // can return the focus there when they close.
    const stored = document.querySelector(`.dash [data-block-id="${CSS.escape(target.blockId)}"]`);
    stored?.querySelector<HTMLElement>('.dash-gear')?.focus({ preventScroll: true });
  }
  pageTools.openBlockSettings(store, target.layout, target.blockId, host, pane);
}

function actionsOf(page: DrawnPage, blockId: string): BlockActions {
  const { store } = page;
  const writer =
    (write: (layoutId: string, blockId: string, config: BlockConfig) => void): ConfigWriter =>
    (patch) => {
      const { layout, blockId: storedId } = editableBlockTarget(page, blockId);
      const stored = findLayoutBlock(latest(store.data.dashboards, layout), storedId);
      write(layout.id, storedId, typeof patch === 'function' ? patch(stored?.config ?? {}) : patch);
    };
  return {
    openSettings: () => openSettingsOf(page, blockId),
    openFilters: () => openSettingsOf(page, blockId, 'filters'),
    configNow: () => findLayoutBlock(latest(store.data.dashboards, page.layout), blockId)?.config,
    saveConfig: writer((layoutId, id, config) => store.updateBlock(layoutId, id, { config })),
    keepConfig: writer((layoutId, id, config) => store.keepBlockConfig(layoutId, id, config)),
  };
}

/**
 * The body of a block as its page shows it, with the page's date range and filter applied. It is also redrawn while the
 * page around it stays, so the layout is read again.
 */
export function drawBlockBody(page: DrawnPage, { id }: Block): HTMLElement | undefined {
  const { store, host } = page;
  const { block, lens, scope } = computed(() => {
    const layout = latest(store.data.dashboards, page.layout);
    const scope = pageDateScope(store.data.settings, layout);
    return { block: findLayoutBlock(layout, id), lens: layout.lens, scope };
  });
  const actions = (blockId: string) => actionsOf(page, blockId);
  return withViewScope(scope, () => block && renderBlock(block, { store, host, lens, actionsOf: actions }));
}

function bodyOrFailure(page: DrawnPage, block: Block): HTMLElement | undefined {
  try {
    return drawBlockBody(page, block);
  } catch (error) {
    console.error('[orvane] block failed', block.kind, error);
    return makeDiv(
      'dash-quiet',
      'This block could not draw itself. Arrange the view and check Block Settings.',
    );
  }
}

/** What the frame of a block depends on in its body. */
function looksOf(body: HTMLElement) {
  return {
    isEmpty: !body.querySelector(itemSelector),
    isRows: body.matches('.task-rows, :has(> .task-rows)'),
    isVoid: body.matches('.dash-list:empty'),
    hasBar: body.querySelector(':scope > .feed-bar') !== null,
  };
}

/** What the page depends on in the body of a block. When this changes, the page is drawn again. */
function outlineOf(body: HTMLElement): unknown[] {
  const columns = [...body.querySelectorAll('.is-kanban > .strip-box > .bcol')];
  // A phone shows columns one at a time, and hides a title that only repeats the one above the page.
  const parts = currentScreen() === 'phone' ? [...columns, body.querySelector('.page-title')] : [];
  return [looksOf(body), columns.length, parts];
}

/** The frame is a group with the name of its block, because controls in different blocks often have the same names. */
function frameOf({ id, kind }: Block, name: string, className: string): HTMLElement {
  const dataset = { kind, blockId: id, record: `block:${id}` };
  return buildElement('section', {
    class: `dash-block ${className}`,
    role: 'group',
    'aria-label': name,
    dataset,
  });
}

/** The bar that replaces a collapsed row or block, or is above it while it is open. */
export function foldBar(
  name: string,
  isOpen: boolean,
  toggle: () => void,
  title?: string,
): HTMLButtonElement {
  const bar = makeButton(
    'text-btn dash-fold',
    toggle,
    buildIcon(iconPaths.chevron, 12),
    name && makeSpan('', name),
  );
  bar.ariaExpanded = String(isOpen);
  bar.title = title ?? (isOpen ? 'Collapse it again.' : 'Collapsed. Press to open it.');
  if (!name) bar.ariaLabel = bar.title;
  return bar;
}

function collapsedFrame(page: DrawnPage, block: Block, note = '', title?: string): HTMLElement {
  const name = blockTitle(block, page) || blockDisplayName(block);
  const frame = frameOf(block, name, 'is-folded is-plain');
  frame.append(foldBar(name + note, false, () => toggleOpened(block.id), title));
  return frame;
}

function settingsButton(page: DrawnPage, block: Block): HTMLElement | undefined {
  const { view, query } = page.host?.page ?? {};
  if (view === 'notes' && !query) return undefined;
  const button = makeButton(
    'icon-btn dash-gear',
    (event) => {
      event.stopPropagation();
      openSettingsOf(page, block.id);
    },
    buildIcon(iconPaths.gear, 13),
  );
  button.title = 'Block Settings';
  button.ariaLabel = 'Block Settings';
  return button;
}

/** The title of a block. It links to what the block shows, if that has a page or a window. */
function titleOf(page: DrawnPage, block: Block, title: string): Child {
  const link = blockKind(block.kind)?.titleLink?.(block, page);
  if (link?.href) {
    return buildElement(
      'a',
      { class: 'dash-title-link', href: link.href, title: 'Open it in Notebooks' },
      title,
    );
  }
  if (!link?.open) return title;
  const button = makeButton('dash-title-link', link.open, title);
  button.title = 'Pop it open';
  return button;
}

function blockHead(page: DrawnPage, block: Block, title: string): HTMLElement {
  const head = buildElement(
    'header',
    { class: 'dash-head', title: 'Double-click to rename this column.' },
    buildElement('h2', { class: 'dash-title' }, titleOf(page, block, title)),
  );
  head.addEventListener('dblclick', ({ target }) => {
    if (target instanceof Element && target.closest('button')) return;
    renameInHead(head, title, (name) => {
      const target = editableBlockTarget(page, block.id);
      // The name that was shown is the one to change: on phones, a block can have a name of its own.
      const changes = shownPhoneName(block)
        ? { phoneName: cutText(name, maxPhoneName) || undefined }
        : { title: name };
      page.store.updateBlock(target.layout.id, target.blockId, changes);
    });
  });
  return head;
}

/** A block in its frame: the heading, and the body on a card. Undefined if the block has nothing to show. */
export function renderBlockFrame(page: DrawnPage, block: Block): HTMLElement | undefined {
  const kind = blockKind(block.kind);
  if (!kind) return undefined;
  const screen = currentScreen();
  const isFolded = isFoldedOn(block, screen);
  const isOpened = pageState.opened.has(block.id);
  if (isFolded && !isOpened) return collapsedFrame(page, block);

  const ifEmpty = kind.holdsCards ? whenEmpty(block, screen) : 'show';
  const body = part(
    block.id,
    drawnAsNow(() => bodyOrFailure(page, block)),
    drawnAsNow(outlineOf),
  );
  if (!body) return undefined;
  const looks = looksOf(body);
  if (ifEmpty !== 'show' && looks.isEmpty) {
    if (ifEmpty === 'hide') return undefined;
    if (!isOpened) return collapsedFrame(page, block, ' · empty', 'Nothing in it. Press to open it.');
  }

  const frame = frameOf(
    block,
    blockTitle(block, page) || blockDisplayName(block),
    blockOnCard(block) ? 'is-card' : 'is-plain',
  );
  if (kind.isBare) frame.classList.add('is-bare');
  if (looks.isRows) frame.classList.add('is-rows');
  if (kind.holdsCards) applyNoteLookClasses(frame, block);
  if (block.height && block.height > 0) {
    frame.classList.add('is-sized');
    frame.style.height = `${block.height}px`;
  }
  const title = kind.isBare || !showsBlockName(block) ? '' : blockTitle(block, page);
  const head = title ? blockHead(page, block, title) : undefined;
  const gear = settingsButton(page, block);
  if (!head) {
    if (gear) frame.classList.add('is-geared');
    if (looks.isVoid) frame.classList.add('is-void');
  } else if (looks.hasBar) frame.classList.add('has-bar');
  const bar = isFolded && foldBar(head ? '' : blockDisplayName(block), true, () => toggleOpened(block.id));
  if (head) {
    if (bar) head.prepend(bar);
    appendChildren(head, [gear]);
  }
  appendChildren(frame, [head ?? [bar, gear], makeDiv('dash-body', body)]);
  return frame;
}
