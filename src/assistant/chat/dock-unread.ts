import { Remembered } from '#foundation/reads.ts';

const isUnread = new Remembered(false);

/** Whether the Assistant has answered while nobody was looking. */
export function dockUnread(): boolean {
  return isUnread.value;
}

export function markDockUnread(unread: boolean): void {
  isUnread.value = unread;
}
