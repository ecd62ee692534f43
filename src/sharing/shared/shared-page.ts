/*
 * Draws what the address names under Shared: without an id, the list of everything shared with the
 * person, and with one, the page that suits the item's state and kind. Loading this module also
 * registers the function with which the shell adds something to the shared item on display. A task
 * from a notice is opened here as well, if need be after waiting for it to arrive. All of this
 * reads from the current share engine, which can be absent, so each entry point checks for it
 * before use.
 */
import './shared-page.css';
import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { renderRichView } from '#notes/rich-view.ts';
import { laneRuleOf } from '#plan/boards/column-rules.ts';
import type { RowPart } from '#plan/document/layout-types.ts';
import { sharedBoardLanes } from '#plan/sharing/board-task.ts';
import type { Share } from '#plan/sharing/share-state.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { renderAssignedToMe } from './assigned-to-me.ts';
import { sharedBoardFlags } from './board-flags.ts';
import { openNewSharedTask } from './new-shared-task.ts';
import { type SharedPageHooks, sharedPageHooks } from './page-hooks.ts';
import { leaveShare, sharedHeaderPieces } from './share-settings.ts';
import { renderSharedBoard } from './shared-board.ts';
import { sharedGroupSortControl, sharedShapeSwitch } from './shared-look.ts';
import { renderSharedNotebook } from './shared-notebook.ts';
import { openSharedTaskWindow } from './shared-task-window.ts';
import { renderSharedView } from './shared-view.ts';

type Go = ShellHooks['go'];

/** How long a task may take to arrive after the notice about it. */
const patienceMs = 20_000;

const pageTitle = (text: string) => buildElement('h1', { class: 'page-title' }, text);

/** The button that leads back to the list of all shared items. */
function backButton(go: Go): HTMLElement {
  const button = makeButton('icon-btn bbar-back', () => go('shared'), '←');
  // The arrow alone tells a screen reader little, so the label is set along with the tooltip.
  button.title = button.ariaLabel = 'Back to Shared';
  return button;
}

/** The list of everything that others share with the person, with the tasks assigned to them. */
function overview(engine: ShareEngine, go: Go): HTMLElement {
  // Without assigned tasks both headings are left out, since 'Lists' is only needed to set the
  // shares apart from the tasks above them.
  const assigned = renderAssignedToMe(engine, go);
  const shares = engine.incoming();
  const row = ({ id, name, owner_email: owner }: Share) =>
    buildElement(
      'li',
      null,
      makeButton(
        'shared-link wrap-row',
        () => go('shared', id),
        buildIcon(iconPaths.people, 16),
        makeSpan('shared-link-name', name || 'Untitled list'),
        owner && makeSpan('shared-link-owner', owner),
      ),
    );
  return makeDiv(
    'view shared-page',
    makeDiv('shared-kicker', 'Do'),
    pageTitle('Shared'),
    assigned && [
      buildElement('h2', { class: 'shared-part' }, 'Assigned to me'),
      assigned,
      buildElement('h2', { class: 'shared-part' }, 'Lists'),
    ],
    shares.length > 0
      ? buildElement('ul', { class: 'shared-links' }, shares.map(row))
      : emptyText('Nothing has been shared with you yet.'),
  );
}

/** Shown instead of an item that its owner has deleted. */
function gonePage(
  engine: ShareEngine,
  { id, name, owner_email: owner, board_kind: kind }: Share,
  go: Go,
): HTMLElement {
  // Every other kind is called a list here. A view without a name is thus titled 'Shared view',
  // and a goal 'Shared list'.
  const noun = kind === 'notebook' || kind === 'view' ? kind : 'list';
  return makeDiv(
    'view shared-page',
    pageTitle(name || `Shared ${noun}`),
    emptyText(`${owner || 'The owner'} deleted this ${noun}. If they restore it, it comes back here.`),
    engine.myMembership(id) &&
      confirmButton({
        label: `Leave this ${noun}`,
        confirm: 'Yes, leave',
        title: 'Removes it from your Shared.',
        key: `leave:${id}`,
        onConfirm: () => void leaveShare(engine, id, () => go('shared')),
      }),
  );
}

/** The page of a shared list, goal or project. */
function listPage(
  engine: ShareEngine,
  { id, name, meta }: Share,
  go: Go,
  hooks: SharedPageHooks,
): HTMLElement {
  const flags = sharedBoardFlags(engine, id, hooks);
  const copy = () => {
    // Without an id for the copy, the person stays on this page.
    const listId = engine.copyToMine(id);
    if (listId) go('list', listId);
  };
  // The header pieces come as a pair because they are placed apart: the first beside the title,
  // the second at the end of the tools.
  const [pill, gear] = sharedHeaderPieces(engine, id, {
    noun: 'list',
    place: 'lists',
    places: hooks,
    copy: engine.can(id, 'copy') ? copy : undefined,
    left: () => go('shared'),
  });
  const { glyph, texts = [] } = meta ?? {};
  // The texts of one part of the page, in their stored order. Those of the header go above the
  // board, those of the body and footer below it.
  const textsOf = (part: RowPart): Child =>
    texts.filter((text) => text.part === part).map(({ html }) => renderRichView(html, 'shared-text'));
  return makeDiv(
    'view shared-page is-wide',
    makeDiv(
      'shared-bar wrap-row',
      backButton(go),
      glyph ? renderGlyph(glyph, null, 17) : buildElement('span', { class: 'bbar-dot shared-dot' }),
      pageTitle(name || 'Untitled list'),
      pill,
      makeDiv(
        'bbar-tools',
        flags.coowner && [sharedGroupSortControl(engine, id), sharedShapeSwitch(engine, id)],
        gear,
      ),
    ),
    textsOf('header'),
    renderSharedBoard(engine, id, flags, hooks.width(id)),
    textsOf('body'),
    textsOf('footer'),
    !flags.canDone && !flags.canAdd && configNote('You can view this list. The owner can change that.'),
  );
}

registerFramePieces({
  // Returns the function that adds something to the shared item, or undefined if nothing can be
  // added. In a notebook that is a page, elsewhere a task.
  adderOnShared(store, shareId) {
    const engine = getShareEngine();
    const share = engine?.share(shareId);
    if (!engine || !share || share.meta?.gone) return undefined;
    if (engine.isBook(share)) {
      // This relies on the notebook being drawn already. With several sections the first field in
      // the document is taken, so the page goes to the first section that has one.
      const field = document.querySelector<HTMLElement>('.shared-note-add');
      return field ? () => field.focus() : undefined;
    }
    const flags = sharedBoardFlags(engine, shareId, sharedPageHooks(store));
    if (!flags.canAdd) return undefined;
    // On a view, the task goes to the first board.
    const columns = share.meta?.view?.rows.flatMap((row) => row.columns) ?? [];
    // The blocks are searched row by row and column by column. If the first row holds only text
    // and the second a list, that list is taken. A share that isn't a view has no rows here, so
    // `box` stays undefined and the share's own lanes are used.
    const box = columns.flatMap(({ blocks }) => blocks).find((block) => block.kind === 'list');
    // A view without a list has no place for a task.
    if (engine.isView(share) && !box) return undefined;
    const lanes = sharedBoardLanes(box ? box.lanes : share.meta?.lanes);
    // Lanes with a rule are passed over. If no other lane is left, the task is begun with null as
    // its lane.
    const lane = lanes.find((each) => laneRuleOf(each) === null);
    return () => openNewSharedTask(engine, shareId, lane?.id ?? null, box?.board, flags);
  },
});

/**
 * Opens a task that a notice is about, or says that it is no longer there. On a page that was opened for this, the task
 * may still be loading. Nothing happens if the person has moved on.
 */
export function openSharedTask(shareId: string, taskId: string): void {
  const engine = getShareEngine();
  if (!engine) return;
  // Returns true once the matter is settled, either because the task was there to open or because
  // its deletion was told. False means that neither is known yet, so waiting makes sense.
  const open = () => {
    const isThere = engine.recordsOf(shareId).some(({ record_id: id }) => id === taskId);
    if (isThere) openSharedTaskWindow(engine, shareId, taskId);
    const deletion = engine.deletionOf(shareId, taskId);
    if (deletion) showPlainToast(deletion);
    return isThere || deletion !== undefined;
  };
  if (open()) return;
  // The address is remembered so that a later change can tell whether the person is still on the
  // same page.
  const { hash } = location;
  const stop = engine.onChange(() => {
    // The order matters: `open` comes last, so it isn't tried after the person has gone to another
    // page or while a dialog is open. In both cases the waiting ends for good, so the task can't
    // suddenly appear over something else.
    if (location.hash !== hash || document.querySelector('[role="dialog"]') || open()) stop();
  });
  // This also runs if the waiting has already ended, so `stop` has to bear a second call.
  setTimeout(stop, patienceMs);
}

/** The page with all shared items, or with the one in the address. It is redrawn whenever a share has changed. */
export function renderSharedPage({ store, query, go }: PageContext): HTMLElement {
  const hooks = sharedPageHooks(store);
  const engine = getShareEngine();
  // Without an engine there is nothing to read from, so only the empty frame of the page is drawn.
  if (!engine) return makeDiv('view shared-page');
  if (!query) return overview(engine, go);
  // An invited person can't see the item before they have joined.
  const share = engine.can(query, 'see') ? engine.share(query) : undefined;
  // A missing right and an unknown share end up here alike, which is why the text names both
  // possibilities.
  if (!share) {
    return makeDiv(
      'view shared-page',
      pageTitle('Shared list'),
      emptyText('This list isn’t shared with you, or it’s still loading.'),
    );
  }
  // This has to come before the checks for the kind. Otherwise a deleted notebook or view would be
  // drawn as if it were still there.
  if (share.meta?.gone) return gonePage(engine, share, go);
  if (engine.isBook(share)) return renderSharedNotebook(engine, share, go, hooks);
  if (engine.isView(share)) return renderSharedView(engine, share, go, hooks);
  // Whatever is neither a notebook nor a view is drawn as a list.
  return listPage(engine, share, go, hooks);
}
