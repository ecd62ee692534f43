/*
 * Builds the rows for what happens to new tasks of a board: keywords that file them there, whether
 * timed tasks notify, and, for lists only, the defaults they start with. The rows read the current
 * values from the store's data, and each choice is written straight back through the store.
 */
import { recordById } from '#foundation/records.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import { ownNotify, taskNotificationsDefault } from '#plan/tasks/start-notifications.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardKeywordsField } from './board-keywords.ts';
import { taskDefaultsPicker } from './task-defaults.ts';

/**
 * An entry may be undefined, which lets a row be left out in place.
 */
type Rows = SidePane['body'];

function notifyRow(store: PlanStore, board: BoardIdentity): HTMLElement {
  const usual = taskNotificationsDefault(store.data) ? 'Yes' : 'No';
  const choices = [
    { id: '', label: `Default (${usual})` },
    { id: 'yes', label: 'Yes' },
    { id: 'no', label: 'No' },
  ];
  const own = ownNotify(store.data, board);
  // Three states, not two: no choice of its own gives '', while an explicit false gives 'no'.
  const current = own === undefined ? '' : own ? 'yes' : 'no';
  // The way back mirrors this: '' is passed on as null and 'no' as false, so following the default
  // stays distinct from refusing.
  return selectRow('Notify tasks with a time', current, choices, (picked) =>
    store.setBoardNotify(board.kind, board.id, picked === '' ? null : picked === 'yes'),
  );
}

/** The settings for new tasks of a board: their defaults, and the keywords that file tasks there. */
export function newTaskRows(store: PlanStore, board: BoardIdentity): Rows {
  const { kind, id } = board;
  // Stays undefined for a goal, which drops the last row below.
  const list = kind === 'list' ? recordById(store.data.lists, id) : undefined;
  return [
    settingsRow('Smart add keywords', boardKeywordsField(store, board), {
      blurb:
        'A new task that mentions one of these words is filed on this list. Each word belongs to one list.',
    }),
    notifyRow(store, board),
    list &&
      settingsRow(
        'New tasks start as',
        taskDefaultsPicker(store.data, list.taskDefaults ?? {}, (changes) =>
          store.setTaskDefaults(id, changes),
        ),
        { wide: true },
      ),
  ];
}
