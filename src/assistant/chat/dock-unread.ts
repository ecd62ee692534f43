import { Signal } from '#foundation/signals.ts';

const isUnread = new Signal(false);

/** Whether there is an answer that the person hasn't seen yet. */
export function dockUnread(): boolean {
  return isUnread.value;
}

export function markDockUnread(unread: boolean): void {
  isUnread.value = unread;
}
