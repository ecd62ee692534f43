import type { AccountSync } from '#cloud/engines.ts';
import { Signal } from '#foundation/signals.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { type AiAppChange, changeAge, type SharedChangeUndo } from '#plan/assistant/connected-ai-apps.ts';
import { withoutAppChange } from '#plan/assistant/without-app-change.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { agentChanges, mostChanges } from './ai-app-lists.ts';

/** The id of the change that is being undone. */
const undoing = new Signal<string | undefined>(undefined);

/** How often a shared record is written at most, if others keep changing it. */
const mostTries = 3;

/** What was changed in a record after an AI app's change, if anything, stays when that is undone. */
type Undone = 'whole' | 'in part' | undefined;

/** The latest changes by AI apps, the oldest first. One of them that is no longer among the latest can be given. */
async function loadChanges(sync: AccountSync, older: AiAppChange): Promise<AiAppChange[]> {
  await agentChanges.load(sync);
  const latest = (agentChanges.items(sync) ?? []).toReversed();
  return latest.some(({ id }) => id === older.id) ? latest : [older, ...latest];
}

/** The changes of a shared record. */
function editsOf(changes: readonly AiAppChange[], { share_id, record_id }: SharedChangeUndo) {
  return changes.flatMap(({ id, undo, undone_at }) => {
    const shared = undo && 'shared' in undo ? undo.shared : undefined;
    const isSame = shared?.share_id === share_id && shared.record_id === record_id;
    return isSame && shared.before ? { id, before: shared.before, isUndone: Boolean(undone_at) } : [];
  });
}

/**
 * Restores a shared record as it was, except for what was changed since, or deletes it if the AI app has added it.
 * Resolves to undefined if the server doesn't allow that.
 */
async function undoShared(
  sync: AccountSync,
  id: string,
  shared: SharedChangeUndo,
  changes: readonly AiAppChange[],
): Promise<Undone> {
  const { share_id, record_id, before } = shared;
  const path = `shared_records?share_id=eq.${encodeURIComponent(share_id)}&record_id=eq.${encodeURIComponent(record_id)}`;
  const edits = editsOf(changes, shared);
  const at = edits.findIndex((edit) => edit.id === id);
  try {
    // If somebody changes the record at the same moment, nothing is written, and it is read again.
    for (let tries = 0; tries < mostTries; tries++) {
      const [current] = before
        ? ((await sync.rest('GET', path)) as Pick<SharedRecord, 'data' | 'rev'>[])
        : [];
      const back = current && withoutAppChange(edits, at, current.data);
      const data = back?.record ?? before;
      const body = data ? { data } : { deleted_at: new Date().toISOString() };
      const asRead = current ? `${path}&rev=eq.${current.rev}` : path;
      const rows = await sync.rest('PATCH', asRead, body, 'return=representation');
      if (Array.isArray(rows) && rows.length > 0) return back?.isWhole === false ? 'in part' : 'whole';
    }
    return undefined;
  } catch {
    return undefined;
  }
}

async function undo(store: PlanStore, sync: AccountSync, pressed: AiAppChange): Promise<void> {
  const { id } = pressed;
  if (undoing.value) return;
  undoing.value = id;
  let undone: Undone;
  try {
    // The app may have changed more since the list was loaded. That is to stay.
    const changes = await loadChanges(sync, pressed);
    const { undo: record, undone_at } = changes.find((change) => change.id === id) ?? pressed;
    // It may also have been undone in another tab.
    if (!record || undone_at) return;
    if ('shared' in record) {
      undone = await undoShared(sync, id, record.shared, changes);
      if (!undone) {
        showLightToast(
          record.shared.before
            ? 'Couldn’t undo that on the shared list. Change it back on the list.'
            : 'Couldn’t remove that task: your role on the shared list can’t delete. Ask the owner, or mark it done.',
          6_000,
        );
        return;
      }
    } else {
      // The app's change may not have reached this device yet. Without a sync first, it would come back from the
      // account.
      await sync.run();
      const inPlan = changes.flatMap(({ undo, undone_at }) =>
        undo && !('shared' in undo) ? { undo, isUndone: Boolean(undone_at) } : [],
      );
      undone = store.restoreAgentChange(record, inPlan, pressed.at) ? 'whole' : 'in part';
    }
    const isNoted = await sync.rest('POST', 'rpc/agent_activity_undone', { p_id: id }).catch(() => false);
    agentChanges.change(sync, id, { undone_at: new Date().toISOString() });
    if (undone === 'in part') showLightToast('Undone, except for what was changed since', 6_000);
    else
      showLightToast(isNoted === true ? 'Undone' : 'Undone here; it will show as undone after the next sync');
  } finally {
    undoing.value = undefined;
  }
}

/** The latest changes by AI apps, each with an Undo if it can be undone. */
export function renderAgentChanges(store: PlanStore, sync: AccountSync): Child {
  agentChanges.need(sync);
  const changes = agentChanges.items(sync) ?? [];
  if (changes.length === 0) return null;
  const actionFor = (change: AiAppChange): Child => {
    if (change.undone_at) return makeSpan('ai-app-undone', 'Undone');
    if (!change.undo) return null;
    const button = makeButton('mini-btn', () => void undo(store, sync, change), 'Undo');
    button.disabled = undoing.value !== undefined;
    return button;
  };
  return makeDiv(
    'ai-app-changes',
    makeDiv(
      'ai-app-changes-head',
      buildElement('h3', null, 'Recent changes'),
      makeButton('mini-btn', () => void agentChanges.load(sync), 'Refresh'),
    ),
    changes.slice(0, mostChanges).map((change) =>
      connectionRow({
        name: change.summary,
        hint: `${change.client_name} · ${changeAge(change.at)}`,
        actions: actionFor(change),
      }),
    ),
  );
}
