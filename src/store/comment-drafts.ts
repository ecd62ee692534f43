import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';

/**
 * Comments that were begun but not sent. A key names the item that the comment is about, with its kind first:
 * `event:ID`. For a sent comment that is being changed, it is `change:ID`.
 */
const key = 'orvane.comments.begun';

const begunComments = (): Record<string, string> => readStoredJson(key) ?? {};

/** The unsent text of a comment on an item. */
export function begunComment(item: string): string {
  return begunComments()[item] ?? '';
}

/** Whether there is an unsent new comment. One that is being changed stays in the account as it was sent. */
export const hasBegunComment = (): boolean =>
  Object.entries(begunComments()).some(([item, text]) => !item.startsWith('change:') && text.trim());

/**
 * Keeps a comment while it is typed. It survives a redraw and, if the page is closed before it is sent, is there on the
 * next visit.
 */
export function keepBegun(item: string, text: string): void {
  const { [item]: _, ...others } = begunComments();
  writeStoredJson(key, text ? { ...others, [item]: text } : others);
}

/** The ids of all events with a begun comment. */
export function eventsWithBegunComment(): string[] {
  return Object.keys(begunComments()).flatMap((item) =>
    item.startsWith('event:') ? item.slice('event:'.length) : [],
  );
}

/**
 * Copies the comment begun on an event to the event that replaced it. The old event keeps it too, because Undo can
 * bring that event back.
 */
export function passOnBegunComment(from: string, to: string): void {
  const text = begunComment(`event:${from}`);
  if (text && !begunComment(`event:${to}`)) keepBegun(`event:${to}`, text);
}
