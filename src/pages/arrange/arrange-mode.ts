import './arrange-mode.css';
import type { ScreenKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { flushAllRichSaves } from '#notes/editor/drafts.ts';
import { setRowsAsTabs, showsRowsAsTabs } from '#pages/engine/rows-as-tabs.ts';
import { pageState, stopArranging } from '#pages/page-state.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { layoutHeightChoices, layoutWidthChoices } from '#plan/pages/layout-choices.ts';
import { layoutWidth } from '#plan/pages/layout-model.ts';
import { mergeLayouts } from '#plan/sync/merge-layouts.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { arrangeState, setArrangeScreen } from './arrange-state.ts';

/** Whether a page is being arranged. */
export function isArrangeOpen(): boolean {
  return pageState.arrangingLayoutId !== undefined;
}

/**
 * Adds to the snapshot what another device or tab has changed in the layout meanwhile. Discard only takes back what was
 * arranged here.
 */
function keepInSnapshot(store: PlanStore, { dashboards, settings }: PlanDocument): void {
  const snapshot = pageState.arrangeSnapshot;
  if (snapshot?.store !== store) return;
  const now = recordById(store.data.dashboards, snapshot.layout.id);
  const next = recordById(dashboards, snapshot.layout.id);
  if (!now || !next) return;
  const [layout] = mergeLayouts([now], [snapshot.layout], [next]);
  const asTabs = showsRowsAsTabs(settings, next);
  const rowsAsTabs = asTabs === showsRowsAsTabs(store.data.settings, now) ? snapshot.rowsAsTabs : asTabs;
  if (layout) pageState.arrangeSnapshot = { store, layout: structuredClone(layout), rowsAsTabs };
}

/** Starts arranging a layout. */
export function openArrange(store: PlanStore, layoutId: string): void {
  // Text typed before arranging is saved now, so that it is part of the snapshot that Discard restores.
  flushAllRichSaves();
  const layout = recordById(store.data.dashboards, layoutId);
  pageState.arrangeSnapshot = layout && {
    store,
    layout: structuredClone(layout),
    rowsAsTabs: showsRowsAsTabs(store.data.settings, layout),
  };
  pageState.arrangingLayoutId = layoutId;
  store.onTakeOver = (plan) => keepInSnapshot(store, plan);
  setArrangeScreen('desktop');
  trackEvent('arrange_opened');
  sayAloud(() => 'Arranging this page');
}

/** Restores a layout from the snapshot, and removes fields that it has gained since. */
function restoreLayout({ store, layout, rowsAsTabs }: NonNullable<typeof pageState.arrangeSnapshot>): void {
  const isSame = sameJson(recordById(store.data.dashboards, layout.id), layout);
  const isSameOnPhones = showsRowsAsTabs(store.data.settings, layout) === rowsAsTabs;
  if (isSame && isSameOnPhones) return;
  store.batch('Put the layout back', () => {
    if (!isSameOnPhones) setRowsAsTabs(store, layout, rowsAsTabs);
    store.editDashboard(layout.id, (stored) => {
      const emptied = Object.fromEntries(Object.keys(stored).map((field) => [field, undefined]));
      assignChanges(stored, { ...emptied, ...structuredClone(layout) });
    });
  });
  undoToast(store, 'Discarded');
}

/**
 * Ends arranging. Changes are already stored, so this only has to restore the old layout if they are not to be kept.
 */
export function closeArrange(keep: boolean): void {
  if (!keep && pageState.arrangeSnapshot) restoreLayout(pageState.arrangeSnapshot);
  stopArranging();
  arrangeState.paletteQuery = '';
  sayAloud(() => (keep ? 'The page stays as arranged' : 'The layout is as it was'));
}

const screens: readonly { id: ScreenKind; label: string }[] = [
  { id: 'desktop', label: 'Desktop' },
  { id: 'phone', label: 'Phone' },
];

function screenButtons(): HTMLElement {
  const buttons = screens.map(({ id, label }) => {
    const isOn = id === arrangeState.arrangeScreen.value;
    const button = makeButton(isOn ? 'seg-b on' : 'seg-b', () => setArrangeScreen(id), label);
    button.ariaPressed = String(isOn);
    return button;
  });
  const group = makeDiv('seg-toggle', buttons);
  group.role = 'group';
  group.ariaLabel = 'Arrange for';
  return makeDiv('arr-for', makeSpan('arr-for-name', 'Arrange for'), group);
}

function endButton(label: string, title: string, keep: boolean): HTMLButtonElement {
  const end = () => {
    closeArrange(keep);
  };
  const button = makeButton(keep ? 'mini-btn is-main' : 'mini-btn', end, label);
  button.title = title;
  return button;
}

/** The bar above a page that is being arranged: its name, and the buttons that end arranging. */
export function renderArrangeRibbon(pageName: string): HTMLElement {
  return makeDiv(
    'arr-ribbon',
    buildElement(
      'h1',
      { class: 'arr-note' },
      buildIcon(iconPaths.noteEdit, 16),
      makeSpan('', 'Arranging'),
      makeSpan('arr-page one-line', pageName),
    ),
    !isPhoneWidth() && screenButtons(),
    makeDiv(
      'arr-ends',
      endButton('Discard', 'Put the layout back the way it was', false),
      endButton('Save', 'Keep these changes', true),
    ),
  );
}

/** The settings for the page as a whole, beside the button that adds blocks to it. */
export function renderArrangeTopControls(store: PlanStore, layout: Dashboard): HTMLElement {
  const choice = (label: string, select: HTMLSelectElement) => {
    select.dataset.keepSelect = '';
    return makeDiv('arr-choice', makeSpan('', label), select);
  };
  if (layout.mobile) {
    const columns = selectControl(
      'Columns',
      layout.phoneCols ?? 'stack',
      [
        { id: 'stack', label: 'One column' },
        { id: 'tabs', label: 'Tabs' },
      ],
      (phoneCols) => store.updateDashboard(layout.id, { phoneCols }),
    );
    columns.title = 'How rows with several columns show on a phone';
    return makeDiv('arr-choices', choice('Columns', columns));
  }
  const width = selectControl('Page width', layoutWidth(layout), layoutWidthChoices, (id) =>
    store.setLayoutWidth(layout.id, id),
  );
  const height = selectControl('Page height', layout.height ?? 'page', layoutHeightChoices, (id) =>
    store.setLayoutHeight(layout.id, id),
  );
  return makeDiv('arr-choices', choice('Page width', width), choice('Page height', height));
}

onLeavePage(() => {
  arrangeState.paletteQuery = '';
});
