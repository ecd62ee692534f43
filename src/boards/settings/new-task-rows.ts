import { recordById } from '#foundation/records.ts';
import { editableLinkChips } from '#foundation/ui/link-chips.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { doNotScheduleZone, zonesOf } from '#plan/calendar/zones.ts';
import type { BoardFields } from '#plan/document/board-types.ts';
import { defaultListOfGoal } from '#plan/links/record-links.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import { ownNotify, taskNotificationsDefault } from '#plan/lists/board-reads.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardKeywordsField } from './board-keywords.ts';
import { taskDefaultsPicker } from './task-defaults.ts';

type Rows = SidePane['body'];

function notifyRow(store: PlanStore, board: BoardIdentity, redraw: () => void): HTMLElement {
  const usual = taskNotificationsDefault(store.data) ? 'Yes' : 'No';
  const choices = [
    { id: '', label: `Default (${usual})` },
    { id: 'yes', label: 'Yes' },
    { id: 'no', label: 'No' },
  ];
  const own = ownNotify(store.data, board);
  const current = own === undefined ? '' : own ? 'yes' : 'no';
  return selectRow('Notify tasks with a time', current, choices, (picked) => {
    store.setBoardNotify(board.kind, board.id, picked === '' ? null : picked === 'yes');
    redraw();
  });
}

/** The dedicated zones in which the tasks of a board are scheduled first. */
function zonesRow(store: PlanStore, zoneKey: string, redraw: () => void): HTMLElement {
  const noSchedule = doNotScheduleZone(store.data);
  const zones = zonesOf(store.data).filter((zone) => zone !== noSchedule);
  const isLinked = (boardIds: readonly string[] | undefined) => boardIds?.includes(zoneKey) === true;
  const entry = ({ id, name }: (typeof zones)[number]) => ({ key: id, label: name });
  const setLinked = (zoneId: string, on: boolean) => {
    const others = (recordById(zones, zoneId)?.boardIds ?? []).filter((id) => id !== zoneKey);
    store.updateTimeBlock(zoneId, { boardIds: on ? [...others, zoneKey] : others });
    redraw();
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

function outsideZonesRow(
  store: PlanStore,
  board: BoardIdentity,
  on: boolean,
  redraw: () => void,
): HTMLElement {
  const flip = () => {
    store.setOutsideZones(board.kind, board.id, !on);
    redraw();
  };
  return switchRow({
    label: 'Where its tasks go',
    on,
    flip,
    onWord: 'Anytime',
    offWord: 'Its zones only',
    title: 'Anytime: its zones first, then open time and zones linked to nothing.',
  });
}

/** What new tasks of a board start with, what files them there, and when they are scheduled. */
export function newTaskRows(
  store: PlanStore,
  board: BoardIdentity,
  record: BoardFields,
  redraw: () => void,
): Rows {
  const { kind, id } = board;
  const list = kind === 'list' ? recordById(store.data.lists, id) : undefined;
  // Zones know the tasks of a goal by the list that holds them.
  const zoneKey = list ? id : defaultListOfGoal(store.data, id)?.id;
  return [
    settingsRow('Smart add keywords', boardKeywordsField(store, board, redraw), {
      blurb:
        'A new task that mentions one of these words is filed on this list. Each word belongs to one list.',
    }),
    notifyRow(store, board, redraw),
    list &&
      settingsRow(
        'New tasks start as',
        taskDefaultsPicker(store.data, list.taskDefaults ?? {}, (changes) => {
          store.setTaskDefaults(id, changes);
          redraw();
        }),
        { wide: true },
      ),
    zoneKey !== undefined && zonesRow(store, zoneKey, redraw),
    zoneKey !== undefined && outsideZonesRow(store, board, record.outsideZones !== false, redraw),
  ];
}
