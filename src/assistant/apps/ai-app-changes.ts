import type { AccountSync } from '#cloud/engines.ts';
import { Remembered } from '#foundation/reads.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { type AiAppChange, changeAge, type SharedChangeUndo } from '#plan/assistant/connected-ai-apps.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { agentChanges, mostChanges } from './ai-app-lists.ts';

/** The id of the change that is being undone. */
const undoing = new Remembered<string | undefined>(undefined);

/**
 * Restores a shared record as it was, or deletes it if the AI app has added it. Resolves to whether the server allowed
 * that.
 */
async function undoShared(
  sync: AccountSync,
  { share_id, record_id, before }: SharedChangeUndo,
): Promise<boolean> {
  const path = `shared_records?share_id=eq.${encodeURIComponent(share_id)}&record_id=eq.${encodeURIComponent(record_id)}`;
  const body = before ? { data: before } : { deleted_at: new Date().toISOString() };
  const rows = await sync.rest('PATCH', path, body, 'return=representation').catch(() => undefined);
  return Array.isArray(rows) && rows.length > 0;
}

async function undo(store: PlanStore, sync: AccountSync, change: AiAppChange): Promise<void> {
  const { id, undo: record } = change;
  if (!record || undoing.value) return;
  undoing.value = id;
  try {
    if ('shared' in record) {
      if (!(await undoShared(sync, record.shared))) {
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
      store.restoreAgentChange(record);
    }
    const isNoted = await sync.rest('POST', 'rpc/agent_activity_undone', { p_id: id }).catch(() => false);
    agentChanges.change(sync, id, { undone_at: new Date().toISOString() });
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
