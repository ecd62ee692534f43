import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { setShareMembersProvider } from '#tasks/window/item-thread.ts';

// A comment on a task can mention everybody with whom its list is shared.
setShareMembersProvider(({ data }, kind, id) => {
  const engine = getShareEngine();
  const listId = kind === 'task' && recordById(data.tasks, id)?.listId;
  const share = listId && engine?.shareOf('list', listId);
  if (!engine || !share) return [];
  return engine.addressesOn(share.id).map((email) => ({ name: email.split('@', 1)[0] ?? '', email }));
});
