import { recordById } from '#foundation/records.ts';
import { editableLinkChips } from '#foundation/ui/link-chips.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { zonesOf } from '#plan/calendar/zones.ts';
import type { BoardFields } from '#plan/document/board-types.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The setting for the dedicated zones in which the tasks of a board are scheduled first. */
function zonesRow(store: PlanStore, boardId: string): HTMLElement {
  const zones = zonesOf(store.data).filter(({ dns }) => !dns);
  const isLinked = (boardIds: readonly string[] | undefined) => boardIds?.includes(boardId) === true;
  const entry = ({ id, name }: (typeof zones)[number]) => ({ key: id, label: name });
  const setLinked = (zoneId: string, on: boolean) => {
    const others = (recordById(store.data.timeBlocks, zoneId)?.boardIds ?? []).filter((id) => id !== boardId);
    store.updateTimeBlock(zoneId, { boardIds: on ? [...others, boardId] : others });
  };
  const chips = editableLinkChips({
    chips: zones
      .filter(({ boardIds }) => isLinked(boardIds))
      .map((zone) => ({ ...entry(zone), kind: 'Zone' })),
    kinds: [{ kind: 'Zone', options: zones.filter(({ boardIds }) => !isLinked(boardIds)).map(entry) }],
    title: 'Link a dedicated zone',
    add: (zoneId) => setLinked(zoneId, true),
    remove: (zoneId) => setLinked(zoneId, false),
  });
  return settingsRow('Dedicated zones', chips, { blurb: 'The zones its tasks are scheduled in first.' });
}

function outsideZonesRow(store: PlanStore, board: BoardIdentity, on: boolean): HTMLElement {
  const flip = () => store.setOutsideZones(board.kind, board.id, !on);
  return switchRow({
    label: 'Where its tasks go',
    on,
    flip,
    onWord: 'Anytime',
    offWord: 'Its zones only',
    title: 'Anytime: its zones first, then open time and zones linked to nothing.',
  });
}

/** The settings for when tasks of a board are scheduled on the calendar. */
export function schedulingRows(
  store: PlanStore,
  board: BoardIdentity,
  record: BoardFields,
): SidePane['body'] {
  if (board.kind === 'project') return [];
  return [zonesRow(store, board.id), outsideZonesRow(store, board, record.outsideZones !== false)];
}
