import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';

/** Comments begun and not sent, by the item that they are about, its kind first: `event:ID`. */
const key = 'orvane.comments.begun';

const begunComments = (): Record<string, string> => readStoredJson(key) ?? {};

/** What was typed of a comment on an item and not sent. */
export function begunComment(item: string): string {
  return begunComments()[item] ?? '';
}

/** Keeps what is typed for the next drawing, and for the next visit when the page is closed before it is sent. */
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

/** Has the comment begun on an event be there for the one that took its place, and still for the first: Undo brings it back. */
export function passOnBegunComment(from: string, to: string): void {
  const text = begunComment(`event:${from}`);
  if (text && !begunComment(`event:${to}`)) keepBegun(`event:${to}`, text);
}
