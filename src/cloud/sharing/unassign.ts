import { recordById } from '#foundation/records.ts';
import { customAssigneeRef, isCustomAssigneeRef } from '#plan/document/assignees.ts';
import type { Share } from '#plan/sharing/share-state.ts';
import type { SharesOnDevice } from './shares-on-device.ts';

/** Unassigns the tasks of a share from the people for whom `isMeant` returns true. */
function unassign(book: SharesOnDevice, share: Share, isMeant: (assignee: string) => boolean): void {
  const { store } = book;
  for (const id of book.localRecords(share).keys()) {
    const assignee = recordById(store.data.tasks, id)?.assignee;
    if (assignee && isMeant(assignee)) store.updateTask(id, { assignee: null });
  }
}

/** Unassigns tasks from people who no longer take part in any of the person's shares. */
export function unassignGone(book: SharesOnDevice): void {
  const owned = book.owned();
  if (!book.planReady || owned.length === 0) return;
  const people = new Set([book.me, ...owned.flatMap(({ id }) => book.people(id).map((person) => person.id))]);
  for (const share of owned) {
    unassign(book, share, (assignee) => !isCustomAssigneeRef(assignee) && !people.has(assignee));
  }
}

/**
 * Unassigns tasks from custom assignees who were removed from a share. Assignees who were never on the share are the
 * owner's own, and stay.
 */
export function unassignOffList(book: SharesOnDevice, shareId: string): void {
  const share = book.share(shareId);
  if (!book.planReady || !share) return;
  const { st } = book;
  const known = book.assigneesOf(shareId).map(({ id }) => id);
  const gone = (st.assigneesBase?.[shareId] ?? []).filter((id) => !known.includes(id)).map(customAssigneeRef);
  st.assigneesBase = { ...st.assigneesBase, [shareId]: known };
  if (gone.length > 0) unassign(book, share, (assignee) => gone.includes(assignee));
}

/** Unassigns tasks from everybody whom the person only knew from this share. */
export function unassignOthers(book: SharesOnDevice, share: Share): void {
  const own = new Set(book.store.data.settings.assignees?.map(({ id }) => customAssigneeRef(id)));
  unassign(book, share, (assignee) => assignee !== book.me && !own.has(assignee));
}
