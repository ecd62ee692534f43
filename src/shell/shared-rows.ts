import { computed } from '#foundation/signals.ts';
import './shared-rows.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { openRowMenu, type RowMenuItem } from '#foundation/ui/row-menu.ts';
import { sharedInSpace, shareInSpace } from '#plan/lists/spaces.ts';
import { type ShareArea, shareArea, sharedAppears, withSharedAppear } from '#plan/navigation/shared-areas.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { framePieces, type IncomingShare } from './frame-pieces.ts';
import type { ShellHooks } from './hooks.ts';
import type { ShellCore } from './shell-core.ts';
import { navRow } from './sidebar/nav-row.ts';

const mostForToday = 5;

/** The name of a shared item in lists. */
export function shareName({ name, board_kind }: IncomingShare): string {
  return name || (board_kind === 'view' ? 'Untitled view' : 'Untitled list');
}

/** The lists and views that others share with the person, in the current space. */
export function incomingShares(store: PlanStore): IncomingShare[] {
  const shares = framePieces.sharing?.(store)?.incoming() ?? [];
  return sharedInSpace(store.data, shares).filter((share) => share.board_kind !== 'notebook');
}

/** The shared items that the person wants to see among their own views or lists. */
export function sharesAppearing(store: PlanStore, area: ShareArea): IncomingShare[] {
  return incomingShares(store).filter(
    (share) => shareArea(share.board_kind) === area && sharedAppears(store.data.settings, share.id, area),
  );
}

function sharedMenu({ store, go }: ShellCore, share: IncomingShare, anchor: HTMLElement): void {
  const items: RowMenuItem[] = [{ label: 'Open', run: () => go('shared', share.id) }];
  const area = shareArea(share.board_kind);
  if (area) {
    const on = sharedAppears(store.data.settings, share.id, area);
    items.push({
      label: area === 'views' ? 'Appear in Views' : 'Appear in Lists',
      on,
      run: () => {
        store.updateSettings({ sharedAppear: withSharedAppear(store.data.settings, share.id, area, !on) });
      },
    });
  }
  openRowMenu({ anchor, items });
}

/** The row of a shared list or view. */
function sharedRow(shell: ShellCore, share: IncomingShare): HTMLElement {
  const name = shareName(share);
  const row = navRow({
    mark: buildIcon(iconPaths.people, 14),
    label: name,
    title: `${name} — shared by ${share.owner_email || 'someone'}`,
    on: shell.current === 'shared' && shell.query === share.id,
    onClick: () => shell.go('shared', share.id),
  });
  row.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    sharedMenu(shell, share, row);
  });
  return row;
}

/** The rows of the shared items among the person's own views or lists. */
export function sharedAppearing(shell: ShellCore, area: ShareArea): HTMLElement[] {
  const shares = computed(() => sharesAppearing(shell.store, area));
  return shares.map((share) => part(`share ${share.id}`, () => sharedRow(shell, share)));
}

/** Whether others have assigned any tasks to the person. */
export function hasAssignedTasks(store: PlanStore): boolean {
  return (framePieces.sharing?.(store)?.assignedToMe().length ?? 0) > 0;
}

/** The section with everything that others share with the person. Undefined if there is nothing. */
export function sharedRows(shell: ShellCore): HTMLElement | undefined {
  const { store, current, query, go } = shell;
  const shares = incomingShares(store);
  const isAssigned = hasAssignedTasks(store);
  if (shares.length === 0 && !isAssigned) return undefined;
  return makeDiv(
    'nav-group-block shared-nav',
    isAssigned &&
      navRow({
        mark: buildIcon(iconPaths.check, 16),
        label: 'Assigned to me',
        on: current === 'shared' && !query,
        onClick: () => go('shared'),
      }),
    shares.map((share) => sharedRow(shell, share)),
  );
}

/**
 * The section with the tasks that others have assigned to the person, on what is in the current space. `limit` is the
 * most tasks to show, and `day` the last day.
 */
export function assignedTasks(
  { store, go }: Pick<ShellHooks, 'go'> & { store: PlanStore },
  { limit, day }: { limit: number; day?: DayKey | undefined },
): HTMLElement | undefined {
  const sharing = framePieces.sharing?.(store);
  if (!sharing) return undefined;
  const whose = store.data.settings.sharedTasks ?? {};
  const tasks = framePieces.renderAssignedToMe?.({
    go,
    limit,
    day,
    whose: (shareId) => whose[shareId] ?? 'mine',
    isShown: (shareId) => shareInSpace(store.data, shareId),
  });
  if (!tasks) return undefined;
  const isAll = sharedInSpace(store.data, sharing.incoming()).some(({ id }) => whose[id] === 'all');
  return buildElement(
    'section',
    { class: 'assigned' },
    makeDiv(
      'assigned-h',
      buildElement('h2', null, isAll ? 'From shared lists' : 'Assigned to me'),
      makeButton('mini-btn', () => go('shared'), 'All'),
    ),
    tasks,
  );
}

/** The assigned tasks for a page: for Today those that are due, and for All tasks every one. */
export function assignedToday(
  shell: Pick<ShellHooks, 'go'> & { store: PlanStore },
  scope: 'today' | 'tasks' = 'today',
): HTMLElement | undefined {
  return assignedTasks(
    shell,
    scope === 'today' ? { limit: mostForToday, day: todayKey() } : { limit: Number.POSITIVE_INFINITY },
  );
}
