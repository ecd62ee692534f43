import './links.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';
import { linkNavKey } from '#plan/navigation/nav-order.ts';
import { cells } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Calls a function when Enter is pressed in an element, and another one for Escape. */
export function onEnterOrEscape(element: HTMLElement, onEnter: () => void, onEscape: () => void): void {
  element.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // Enter on a button must press the button.
    if (event.key === 'Enter' && event.target instanceof HTMLButtonElement) return;
    event.preventDefault();
    if (event.key === 'Enter') onEnter();
    else onEscape();
  });
}

/** Goes to the first field of a panel for a link once it is shown, and scrolls until all of the panel is in sight. */
export function enterPanel(panel: HTMLElement, field: HTMLElement): void {
  queueMicrotask(() => {
    field.focus();
    panel.scrollIntoView({ block: 'nearest' });
  });
}

/** The record name of a link's row, by which the focus finds it again. */
export const linkRecord = ({ id }: Shortcut): string => `nav:${linkNavKey(id)}`;

/** The open editor. Its element is kept through redraws, with everything typed in it. */
let shown: { linkId: string; element: HTMLElement } | undefined;

/** The editor for the name of a link. For a web link, the address can be changed too. */
export function renderLinkEditor(store: PlanStore, link: Shortcut): HTMLElement {
  if (shown?.linkId === link.id) return shown.element;
  const isWeb = link.targetType === 'link';
  const ownName = store.shortcutTarget({ ...link, label: null }).name;
  const begun = link.label ?? (isWeb ? '' : ownName);
  const name = textInput('Name', begun);
  name.ariaLabel = 'Link name';
  const address = isWeb ? textInput('https://…', link.targetId) : undefined;
  if (address) address.ariaLabel = 'Link address';

  const close = () => {
    shown = undefined;
    cells.editingLinkId = undefined;
  };
  const save = () => {
    const typed = address?.value.trim();
    if (address && typed !== link.targetId && !store.setShortcutUrl(link.id, typed ?? '')) {
      showFieldError(address, 'That doesn’t look like a web address.');
      return;
    }
    // A link without its own name always has the current name of its target.
    const label = name.value.trim();
    if (label !== begun) store.renameShortcut(link.id, label === ownName ? null : label);
    close();
  };
  const editor = buildElement(
    'div',
    {
      class: 'link-panel',
      role: 'group',
      'aria-label': 'Edit the link',
      // The editor has the record name of the row that it replaces, so that the row gets the focus afterwards.
      dataset: { record: linkRecord(link) },
    },
    name,
    address,
    makeDiv(
      'link-panel-foot',
      makeButton('mini-btn', close, 'Cancel'),
      makeButton('mini-btn is-main', save, 'Save'),
    ),
  );
  onEnterOrEscape(editor, save, close);
  shown = { linkId: link.id, element: editor };
  enterPanel(editor, name);
  return editor;
}
