import { recordById } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';
import { cells } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addLinkPanelIfOpen, type LinkablePage, openAddLinkPanel } from './add-link-panel.ts';
import { linkRecord, renderLinkEditor } from './link-editor.ts';
import { editLink, removeLink, renderLinkIconSelect } from './link-rows.ts';

/** The card with the person's links in Global Settings. */
export function renderLinksSettingsCard(store: PlanStore, pages: readonly LinkablePage[]): HTMLElement {
  const row = (link: Shortcut) => {
    if (cells.editingLinkId === link.id) return renderLinkEditor(store, link);
    const { name, missing } = store.shortcutTarget(link);
    const remove = () => removeLink(store, link);
    const element = makeDiv(
      'link-set-row wrap-row',
      makeDiv(
        'link-set-name',
        name,
        buildElement('small', null, missing ? 'What this pointed at is gone.' : link.targetType),
      ),
      renderLinkIconSelect(store, link),
      makeButton('mini-btn', () => editLink(link), 'Edit'),
      removeButton(`Remove the link ${name}`, remove, { className: 'mini-btn', face: 'Remove' }),
    );
    element.dataset.record = linkRecord(link);
    return element;
  };
  return makeDiv(
    'link-set',
    store.data.shortcuts.map(row),
    addLinkPanelIfOpen(store, pages) ?? makeButton('mini-btn', openAddLinkPanel, '+ Add a link'),
  );
}

function linkTo(store: PlanStore, targetType: string, targetId: string): Shortcut | undefined {
  return store.data.shortcuts.find((link) => link.targetType === targetType && link.targetId === targetId);
}

/** The button that adds a link to the sidebar, or removes it again. */
export function renderSidebarPinAction(
  store: PlanStore,
  targetType: string,
  targetId: string,
): HTMLButtonElement {
  const link = linkTo(store, targetType, targetId);
  const flip = () => {
    if (link) store.removeShortcut(link.id);
    else store.addShortcut(targetType, targetId);
  };
  const button = makeButton(
    link ? 'mini-btn on' : 'mini-btn',
    flip,
    link ? 'In the sidebar ✓' : '+ Add to the sidebar',
  );
  const folder =
    link?.folderId && (recordById(store.data.shortcutFolders, link.folderId)?.name ?? 'a folder');
  button.title = link
    ? `In ${folder || 'the sidebar'}. Click to remove the link — the ${targetType} itself stays.`
    : 'Put a link to this in the sidebar, or in one of your folders.';
  return button;
}

/** The menu that chooses whether a board has a link in the sidebar. */
export function renderPinSelect(store: PlanStore, targetType: string, targetId: string): HTMLSelectElement {
  const link = linkTo(store, targetType, targetId);
  return buildSwitchSelect({
    label: 'Pin in Links',
    on: link !== undefined,
    flip: () => {
      if (link) store.removeShortcut(link.id);
      else store.addShortcut(targetType, targetId);
    },
  });
}
