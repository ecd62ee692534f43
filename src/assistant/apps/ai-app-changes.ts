import type { AccountSync } from '#cloud/engines.ts';
import { Remembered } from '#foundation/reads.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { type AiAppChange, changeAge, type SharedChangeUndo } from '#plan/assistant/connected-ai-apps.ts';
import { changedByPeople, withoutAppChange } from '#plan/assistant/without-app-change.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { agentChanges, mostChanges } from './ai-app-lists.ts';

/** The id of the change that is being undone. */
const undoing = new Remembered<string | undefined>(undefined);

/** What was changed in a record after an AI app's change, if anything, stays when that is undone. */
type Undone = 'whole' | 'in part' | undefined;

/**
 * Restores a shared record as it was, except for what people have changed since, or deletes it if the AI app has added
 * it. Resolves to undefined if the server doesn't allow that.
 */
async function undoShared(
  sync: AccountSync,
  { share_id, record_id, before }: SharedChangeUndo,
): Promise<Undone> {
  const path = `shared_records?share_id=eq.${encodeURIComponent(share_id)}&record_id=eq.${encodeURIComponent(record_id)}`;
  try {
    const [current] = before ? ((await sync.rest('GET', path)) as Pick<SharedRecord, 'data'>[]) : [];
    const data = before && current ? withoutAppChange(before, current.data) : before;
    const body = data ? { data } : { deleted_at: new Date().toISOString() };
    const rows = await sync.rest('PATCH', path, body, 'return=representation');
    if (!Array.isArray(rows) || rows.length === 0) return undefined;
    return current && changedByPeople(before ?? {}, current.data).size > 0 ? 'in part' : 'whole';
  } catch {
    return undefined;
  }
}

async function undo(store: PlanStore, sync: AccountSync, change: AiAppChange): Promise<void> {
  const { id, undo: record } = change;
  if (!record || undoing.value) return;
  undoing.value = id;
  let undone: Undone;
  try {
    if ('shared' in record) {
      undone = await undoShared(sync, record.shared);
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
      undone = store.restoreAgentChange(record) ? 'in part' : 'whole';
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
