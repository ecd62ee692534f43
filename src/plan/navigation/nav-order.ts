import type { Shortcut } from '#plan/document/layout-types.ts';
import { dropIndex, moveInList } from '#plan/pages/reorder.ts';

/**
 * The new order of the navigation after the visible keys were rearranged. Saved keys that were not visible stay
 * directly after the key that they were saved after.
 */
export function mergeNavOrder(saved: readonly string[] | undefined, keys: readonly string[]): string[] {
  const merged = [...keys];
  saved?.forEach((key, index) => {
    if (merged.includes(key)) return;
    const previous = index > 0 ? merged.indexOf(saved[index - 1] ?? '') : -1;
    merged.splice(previous + 1, 0, key);
  });
  return merged;
}

/** A row of the sidebar whose place the person can choose: a page or one of their links. */
export type NavEntry =
  | { readonly key: string; readonly kind: 'view'; readonly viewId: string }
  | { readonly key: string; readonly kind: 'shortcut'; readonly shortcut: Shortcut };

/** The key of a page in the saved order of the navigation. */
export function viewNavKey(page: string): string {
  return `v:${page}`;
}

/** The key of a link in the saved order of the navigation. */
export function linkNavKey(linkId: string): string {
  return `s:${linkId}`;
}

/** The rows of pages and links in their default order: the pages, then the links. */
export function navEntriesOf(pages: readonly string[], links: readonly Shortcut[]): NavEntry[] {
  return [
    ...pages.map((viewId) => ({ key: viewNavKey(viewId), kind: 'view', viewId }) as const),
    ...links
      .toSorted((a, b) => a.order - b.order)
      .map((shortcut) => ({ key: linkNavKey(shortcut.id), kind: 'shortcut', shortcut }) as const),
  ];
}

/** The rows in the person's order. A row that they have not placed yet comes after those that precede it by default. */
export function applyNavOrder(
  entries: readonly NavEntry[],
  saved: readonly string[] | undefined,
): NavEntry[] {
  const byKey = new Map(entries.map((entry) => [entry.key, entry]));
  const placed = [...new Set(saved)].flatMap((key) => byKey.get(key) ?? []);
  entries.forEach((entry, index) => {
    if (placed.includes(entry)) return;
    const before = new Set(entries.slice(0, index));
    placed.splice(placed.findLastIndex((other) => before.has(other)) + 1, 0, entry);
  });
  return placed;
}

/** The keys of the rows with one of them moved before the row at `index`. */
export function moveNavKey(entries: readonly NavEntry[], key: string, index: number): readonly string[] {
  const keys = entries.map((entry) => entry.key);
  return moveInList(keys, key, dropIndex(keys.indexOf(key), index));
}
