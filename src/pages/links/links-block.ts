/*
 * Draws a block of link tiles and, where its config can be saved, the controls to add and edit
 * them. Links are read from the config with `linksOfBlock`, and changes go back as functions that
 * turn the stored list into a new one. Which form is open is not part of the config: two signals
 * shared by all these blocks hold it, so opening one form closes the one before. After a change of
 * these signals, the focus is moved by hand, because the control that had it may be gone. Blocks
 * that show sidebar pins are passed on to `renderPinsBlock`.
 */
import './links.css';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockContext, ConfigWriter, LateBlockKind } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import { linksOfBlock, type PageLink } from '#plan/pages/page-links.ts';
import { openScreen } from '#shell/openers.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderLinkAddForm } from './link-add-form.ts';
import { type LinksWriter, renderLinkEditRow } from './link-edit-row.ts';
import { linkTileInfo } from './link-tile-info.ts';
import { pinsSettingsRows, renderPinsBlock } from './pins.ts';

// The id of the block whose form for new links is open, and the id of the link that is being edited.
const linkAddOpenFor = new Signal<string | undefined>(undefined);
const linkEditOpenId = new Signal<string | undefined>(undefined);

// The signals outlive the page, so without this a form that was left open would still be open on
// return.
onLeavePage(() => {
  linkAddOpenFor.value = undefined;
  linkEditOpenId.value = undefined;
});

const styles = [
  { id: 'tiles', label: 'Tiles' },
  { id: 'big', label: 'Big tiles' },
  { id: 'list', label: 'List' },
] as const;

/**
 * The stored style can be anything. A missing or unknown one, such as `huge`, becomes `tiles`, so
 * the class name built from it is one of the three known ones.
 */
const styleOf = (style: unknown) => styles.find(({ id }) => id === style)?.id ?? 'tiles';

/** Sets the page at which the notebook will open. */
function presetPage(store: PlanStore, pageId: string): void {
  // If the page is no longer found, nothing is preset and the click just follows the address of
  // the tile.
  const place = store.findPage(pageId);
  if (place) openScreen('presetNotebookPage', place.pad.id, place.section.id, pageId);
}

function renderTile(store: PlanStore, link: PageLink): HTMLElement {
  const { name, missing, colour, glyph, href } = linkTileInfo(store, link);
  // A web link with an invalid address counts as missing, so it gets neither the arrow nor a new
  // tab.
  const isWebsite = link.type === 'link' && !missing;
  return buildElement(
    'a',
    {
      class: missing ? 'launch-open is-gone' : 'launch-open',
      href,
      title: missing ? 'What this pointed at is gone.' : isWebsite ? href : name,
      'aria-disabled': missing && 'true',
      target: isWebsite && '_blank',
      rel: isWebsite && 'noopener noreferrer',
      style: { '--item': colour },
      onClick: link.type === 'page' && (() => presetPage(store, link.target)),
    },
    makeSpan('launch-glyph', glyph),
    makeSpan('launch-name one-line', name),
    isWebsite && buildElement('span', { class: 'launch-out', 'aria-hidden': 'true' }, '↗'),
  );
}

/** Moves the focus to a control that has just been added to a block. */
function focusWithin(blockId: string, control: string): void {
  // The control exists only once the changed signal has been drawn. Without drawing now, the query
  // would find nothing and the focus would silently stay where it was.
  drawNow();
  document.querySelector<HTMLElement>(`[data-block-id="${CSS.escape(blockId)}"] ${control}`)?.focus();
}

function writerOf(saveConfig: ConfigWriter): LinksWriter {
  // The change is applied to the config that `saveConfig` passes in, not to the links read while
  // drawing, so a form drawn earlier does not write back an outdated list.
  return (change) => saveConfig((stored) => ({ links: change(linksOfBlock(stored)) }));
}

/**
 * Returns the tile alone, or the tile followed by its edit row, so that the row comes right after
 * the link it belongs to.
 */
function editableTile({ store, block }: BlockContext, link: PageLink, write: LinksWriter): HTMLElement[] {
  const isOpen = linkEditOpenId.value === link.id;
  // Closing brings the focus back to the edit button of this link, which is found by its
  // `data-link`.
  const show = (id: string | undefined) => {
    linkEditOpenId.value = id;
    if (!id) focusWithin(block.id, `[data-link="${CSS.escape(link.id)}"]`);
  };
  const { name } = linkTileInfo(store, link);
  const edit = makeButton('icon-btn launch-edit', () => show(isOpen ? undefined : link.id), '⋯');
  edit.title = 'Rename, recolor or remove';
  edit.ariaLabel = `Rename, recolor or remove ${name}`;
  edit.ariaExpanded = String(isOpen);
  edit.dataset.link = link.id;
  const tile = makeDiv(isOpen ? 'launch-tile is-open' : 'launch-tile', renderTile(store, link), edit);
  return isOpen ? [tile, renderLinkEditRow(store, link, write, () => show(undefined))] : [tile];
}

/** A block with links of its own: tiles that open their targets. */
function renderLinksBlock(context: BlockContext): HTMLElement {
  const { store, block, saveConfig } = context;
  const links = linksOfBlock(block.config);
  const className = `launch is-${styleOf(block.config.style)}`;
  // Without `saveConfig` the block is read-only and needs a text when it is empty. Otherwise the
  // button for adding fills that role.
  if (!saveConfig) {
    if (links.length === 0) return quietText('No links yet.');
    return makeDiv(
      className,
      links.map((link) => makeDiv('launch-tile', renderTile(store, link))),
    );
  }
  const write = writerOf(saveConfig);
  const isAdding = linkAddOpenFor.value === block.id;
  const showForm = (isOpen: boolean) => {
    linkAddOpenFor.value = isOpen ? block.id : undefined;
    focusWithin(block.id, isOpen ? '.launch-panel > select' : '.launch-add');
  };
  return makeDiv(
    '',
    makeDiv(
      className,
      links.map((link) => editableTile(context, link, write)),
      !isAdding && makeButton('launch-add', () => showForm(true), '+ Add link'),
    ),
    isAdding &&
      renderLinkAddForm(store, {
        blockId: block.id,
        add(link) {
          // The form is closed and the link written before the focus moves, because `.launch-add`
          // is drawn only while the form is closed.
          linkAddOpenFor.value = undefined;
          write((stored) => [...stored, link]);
          focusWithin(block.id, '.launch-add');
        },
        close: () => showForm(false),
      }),
  );
}

/** Shows links of its own, or the links that are pinned in the sidebar. */
export const linksBlock: LateBlockKind = {
  // Any source other than `own`, including none at all, shows the pins. The settings below use the
  // same test.
  draw: (context) =>
    context.block.config.source === 'own' ? renderLinksBlock(context) : renderPinsBlock(context),
  settings(context) {
    const { block, write } = context;
    const { source, links, style } = block.config;
    const isOwn = source === 'own';
    const sources = [
      { id: 'own', label: 'Its own links' },
      { id: 'pins', label: 'Sidebar pins' },
    ] as const;
    // Choosing the pins writes only the source, and choosing `own` adds an empty list only if none
    // is stored. So a block that is switched to pins and back keeps its links.
    return {
      content: [
        selectRow('Show', isOwn ? 'own' : 'pins', sources, (picked) =>
          write(
            picked === 'own' && !Array.isArray(links) ? { source: picked, links: [] } : { source: picked },
          ),
        ),
        isOwn
          ? selectRow('Style', styleOf(style), styles, (picked) => write({ style: picked }))
          : pinsSettingsRows(context),
      ],
    };
  },
};
