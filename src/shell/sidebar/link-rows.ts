import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';
import { linkIcons } from '#plan/navigation/link-icons.ts';
import { linkNavKey } from '#plan/navigation/nav-order.ts';
import { openShortcut } from '#shell/find/open-shortcut.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { shortcutIconPath } from '#shell/tables/icons.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderLinkEditor } from './link-editor.ts';
import { movableRow } from './movable-row.ts';
import { navRow } from './nav-row.ts';

/** The menu that chooses the icon of a link. */
export function renderLinkIconSelect(store: PlanStore, link: Shortcut): HTMLSelectElement {
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': `Icon of ${store.shortcutTarget(link).name}`,
      title: 'Give this link its own icon. “Icon…” puts back the default for its kind.',
      onChange: () => store.setShortcutIcon(link.id, select.value || null),
    },
    buildElement('option', { value: '' }, 'Icon…'),
    [...linkIcons].map(([name, label]) => buildElement('option', { value: name }, label)),
  );
  select.value = link.icon ?? '';
  return select;
}

/** Replaces the row of a link by its editor. */
export function editLink(link: Shortcut): void {
  cells.editingLinkId = link.id;
}

/** Removes a link, and offers Undo, because its address may not be written anywhere else. */
export function removeLink(store: PlanStore, link: Shortcut): void {
  const says = `Removed the link ${store.shortcutTarget(link).name}`;
  changeWithUndo(store, says, () => store.batch('Removed a link', () => store.removeShortcut(link.id)));
}

/** The row of a link, or its editor while it is open. */
export function renderLinkRow(shell: ShellCore, link: Shortcut): HTMLElement {
  const { store, current } = shell;
  if (cells.editingLinkId === link.id) return renderLinkEditor(store, link);

  const { name, missing } = store.shortcutTarget(link);
  const open = navRow({
    className: missing ? 'nav-pin missing' : 'nav-pin',
    mark: buildIcon(shortcutIconPath(link), 16),
    label: name,
    title: missing ? 'What this pointed at is gone.' : `${link.targetType} · a link in your sidebar`,
    on: link.targetType === 'view' && link.targetId === current,
    onClick: () => {
      if (!missing) openShortcut(shell, link);
    },
  });
  const edit = makeButton('side-act', () => editLink(link), '✎');
  edit.title = 'Edit';
  edit.ariaLabel = `Edit ${name}`;
  const remove = removeButton(`Remove the link ${name}`, () => removeLink(store, link), {
    className: 'side-act',
    title: 'Remove the link. What it points at is untouched.',
  });
  // The menu is transparent and covers an icon, because its text wouldn't fit into a narrow row.
  const icon = makeSpan(
    'side-act side-pick',
    buildIcon(iconPaths.spark, 14),
    renderLinkIconSelect(store, link),
  );

  const row = makeDiv('nav-row nav-drag', open, icon, edit, remove);
  const key = linkNavKey(link.id);
  row.dataset.navKey = key;
  return movableRow(row, key, 'nav');
}
