import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { setShareMembersProvider } from '#tasks/window/item-thread.ts';
import { taskShare } from './people/assignee-options.ts';

// A comment on a task can mention everybody who sees the task on a share.
setShareMembersProvider(({ data }, kind, id) => {
  const engine = getShareEngine();
  const task = kind === 'task' && recordById(data.tasks, id);
  const share = task && taskShare(data, task);
  if (!engine || !share) return [];
  return engine.addressesOn(share.id).map((email) => ({ name: email.split('@', 1)[0] ?? '', email }));
});
