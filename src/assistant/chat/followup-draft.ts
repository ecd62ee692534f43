import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanStore } from '#store/plan-store.ts';

const parameter = 'followup';

/**
 * Returns the id of the task in the address of a reminder, and removes it from the address. So the reminder applies
 * only once.
 */
function takeAskedTask(): string | undefined {
  const [page = '', ...rest] = location.hash.slice(1).split('?');
  const query = new URLSearchParams(rest.join('?'));
  const id = query.get(parameter);
  if (page !== 'chat' || id === null) return undefined;
  query.delete(parameter);
  history.replaceState(history.state, '', `#${page}${query.size > 0 ? `?${query}` : ''}`);
  return id;
}

/** If a reminder has opened the conversation, starts a message about its task. An existing draft is kept. */
export function applyFollowupDraft(store: PlanStore): void {
  const id = takeAskedTask();
  if (id === undefined || assistantChat.draft.trim()) return;
  const task = recordById(store.data.tasks, id);
  assistantChat.draft = task
    ? `I asked you to follow up with me on this: “${task.title}”. Where should I take it?`
    : 'I asked you to follow up with me on something — it is no longer on my list, though.';
}
