import './links.css';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { normalizeWebAddress } from '#foundation/web-addresses.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { pageTable } from '#shell/tables/pages.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { enterPanel, onEnterOrEscape } from './link-editor.ts';

export interface LinkablePage {
  readonly id: string;
  readonly label: string;
}

/** The pages to which a link can lead, from all modes. */
export function linkablePages(shell: Pick<ShellCore, 'store' | 'allowed'>): LinkablePage[] {
  const { store } = shell;
  return pageTable
    .filter(({ id }) => id !== 'settings' && !store.isViewHidden(id) && shell.allowed(id))
    .map(({ id, label }) => ({ id, label: store.viewName(id, label) }));
}

interface LinkChoice {
  readonly type: string;
  readonly id: string;
  readonly label: string;
}

function linkChoices(store: PlanStore, pages: readonly LinkablePage[]): LinkChoice[] {
  const { pillars } = store.data;
  const named = (type: string, word: string) => (record: { id: string; name: string }) => ({
    type,
    id: record.id,
    label: `${word} · ${record.name}`,
  });
  return [
    ...pages.map(({ id, label }) => ({ type: 'view', id, label })),
    ...store.boards().map((board) => named(board.kind, 'List')(board)),
    ...store.data.notepads.map(named('notepad', 'Notebook')),
    ...pillars.filter(({ system }) => system !== 'unassigned').map(named('pillar', 'Pillar')),
    ...store.data.filters.map(named('filter', 'Filter')),
    ...store.layouts(ownViewKey).map(named('dashboard', 'View')),
  ];
}

/**
 * The panel that adds a link to an item of the plan or to a web address. `close` is called after that, or if the person
 * cancels.
 */
function renderAddLinkPanel(
  store: PlanStore,
  pages: readonly LinkablePage[],
  close: () => void,
): HTMLElement {
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'What the link points at',
      onChange: () => {
        const [, type, id] = /^(.+?):(.+)$/.exec(select.value) ?? [];
        if (!type || !id) return;
        store.addShortcut(type, id);
        close();
      },
    },
    buildElement('option', { value: '' }, 'Pick a list, notebook, pillar, page or view…'),
    linkChoices(store, pages).map(({ type, id, label }) =>
      buildElement('option', { value: `${type}:${id}` }, label),
    ),
  );

  const address = textInput('Or paste a web address');
  const name = textInput('Name it (optional)');
  address.ariaLabel = 'Web address';
  name.ariaLabel = 'Link name';
  const addAddress = () => {
    const url = normalizeWebAddress(address.value);
    if (!url) {
      const refusal = 'That is not a web address I can open. Try something like example.com.';
      showFieldError(address, address.value.trim() ? refusal : 'Paste an address first.');
      return;
    }
    store.addShortcut('link', url, { label: name.value.trim() || null });
    close();
  };
  for (const field of [address, name]) onEnterOrEscape(field, addAddress, close);
  const panel = buildElement(
    'div',
    { class: 'link-panel', role: 'group', 'aria-label': 'A new link' },
    select,
    address,
    name,
    makeDiv(
      'link-panel-foot',
      makeButton('mini-btn is-main', addAddress, 'Add link'),
      makeButton('mini-btn', close, 'Cancel'),
    ),
  );
  takeEscape(panel, () => {
    close();
    return true;
  });
  enterPanel(panel, select);
  return panel;
}

const isAdding = new Signal(false);
/** The open panel. Its element is kept through redraws, with everything typed in it. */
let shown: HTMLElement | undefined;
/** The element from which the panel was opened. It gets the focus back. */
let opener: ReturnType<typeof noteOpener>;

/** Whether the panel in the sidebar is open. */
export function isAddingLink(): boolean {
  return isAdding.value;
}

/** Opens the panel for a new link in the sidebar. */
export function openAddLinkPanel(): void {
  isAdding.value = true;
  opener = noteOpener();
}

function closeAddLinkPanel(): void {
  isAdding.value = false;
  shown = undefined;
  opener = undefined;
}

onLeavePage(closeAddLinkPanel);

/** The panel for a new link, if it is open. */
export function addLinkPanelIfOpen(
  store: PlanStore,
  pages: readonly LinkablePage[],
): HTMLElement | undefined {
  if (!isAddingLink()) return undefined;
  shown ??= renderAddLinkPanel(store, pages, () => {
    const openedFrom = opener;
    closeAddLinkPanel();
    drawNow();
    giveFocusBack(openedFrom);
  });
  return shown;
}

/** Opens the panel for a new link in the sidebar. If the sidebar shows no links, it opens in a sheet. */
export function startNewLink(shell: ShellCore): void {
  openAddLinkPanel();
  drawNow();
  if (shown?.checkVisibility()) return;
  closeAddLinkPanel();
  const panel = renderAddLinkPanel(shell.store, linkablePages(shell), () => close());
  const close = openSheet({
    kind: 'new-link-back',
    head: buildElement('h2', null, 'New link'),
    body: panel,
  });
}
